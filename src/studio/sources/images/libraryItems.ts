/*
 * Turns image layers and saved files into one list of items for a picker, and narrows that list by
 * tab and search text. Layers come first, then saved files, so a saved image that is on stage has
 * two items. Both kinds carry `picture`; a layer's item also has `layerId`, and has a `filePath`
 * if a saved image shares its address.
 */
import { searchable } from '../../../typedText';
import type { ImageLayer } from '../../composition';

/** `picture` is the address of the file, as layers store it. */
export type SavedImage = { name: string; filePath: string; bytes: number; picture: string };

export const IMAGE_TABS = ['All', 'On stage', 'Saved images'] as const;
export type ImageTab = (typeof IMAGE_TABS)[number];

export type ImageItem = {
  id: string;
  name: string;
  detail: string;
  group: Exclude<ImageTab, 'All'>;
  picture: string;
  filePath?: string;
  layerId?: string;
};

const MEGABYTE = 1024 * 1024;

/**
 * Zero, a negative size and NaN all fail `bytes > 0` and give the plain text. 300 bytes round to 0
 * and are raised to "1 KB"; 1,572,864 bytes give "1.5 MB".
 */
export const formatImageBytes = (bytes: number): string => {
  if (!(bytes > 0)) return 'Saved image';
  return bytes < MEGABYTE ? `${Math.max(1, Math.round(bytes / 1024))} KB` : `${(bytes / MEGABYTE).toFixed(1)} MB`;
};

const fileOf = ({ url }: ImageLayer, saved: readonly SavedImage[]): string | undefined =>
  saved.find(({ picture }) => picture === url)?.filePath;

export const listImageItems = (layers: readonly ImageLayer[], saved: readonly SavedImage[]): ImageItem[] => [
  ...layers.map(
    (layer): ImageItem => ({
      id: `session:${layer.id}`,
      name: layer.name || 'Untitled image',
      detail: layer.visible === false || layer.enabled === false ? 'Hidden on stage' : 'On stage',
      group: 'On stage',
      picture: layer.url,
      filePath: fileOf(layer, saved),
      layerId: layer.id,
    }),
  ),
  ...saved.map(
    ({ name, filePath, bytes, picture }): ImageItem => ({
      id: `native:${filePath}`,
      name,
      detail: formatImageBytes(bytes),
      group: 'Saved images',
      picture,
      filePath,
    }),
  ),
];

export const filterImageItems = (items: readonly ImageItem[], tab: ImageTab, search: string): ImageItem[] => {
  const wanted = searchable(search.trim());
  // If `wanted` is empty, every name includes it, so the tab alone decides.
  return items.filter(({ group, name }) => (tab === 'All' || tab === group) && searchable(name).includes(wanted));
};
