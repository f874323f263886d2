import { isSafeAssetPath, type PlannedAsset, type WantedAsset } from '../../../bridge/media/projects';
import { isRecord } from '../../../bridge/reading';
import { localMediaUrl, localPathOf } from '../../config/localMedia';
import { fnv1aHash } from '../../fnv1aHash';
import { type ImageLayer, listOf, type UnknownRecord } from '../composition';
import { filterAsset, normalizeFilterList, type SourceFilter, withFilterFiles } from '../filters';

/** The pictures and filter files of a preset. They lie in the project, and are copied from there to this computer. */

type Plan = (asset: PlannedAsset) => void;
/** The path on this computer of each file of the project. */
export type FilesHere = Readonly<Record<string, string>>;

export const isWebAddress = (url: unknown): url is string => typeof url === 'string' && /^https?:/i.test(url);

/** LUT files have no media type of their own: browsers call them "application" or plain text. */
const TYPE_ENDINGS: Record<string, string> = {
  jpeg: 'jpg',
  jpg: 'jpg',
  gif: 'gif',
  webp: 'webp',
  application: 'cube',
  text: 'cube',
};

const endingOf = (filePath: string, url: string): string => {
  const [, ending] = /\.([a-z0-9]{2,4})$/i.exec(filePath) ?? [];
  const [, type = ''] = /^data:(?:image\/)?([a-z]+)/i.exec(url) ?? [];
  return ending?.toLowerCase() ?? TYPE_ENDINGS[type.toLowerCase()] ?? 'png';
};
const fileNameOf = (id: string): string => id.replace(/[^A-Za-z0-9_-]+/g, '-').slice(0, 60) || 'asset';

/**
 * All presets of a project share one folder, and one layer or filter may have different files in them. So a file is
 * named after its address, and none replaces another.
 */
const projectPathOf = (name: string, address: string, ending: string): string =>
  `assets/${name}-${fnv1aHash(address).toString(36)}.${ending}`;

export const pictureForProject = ({ url, assetPath, ...layer }: ImageLayer, plan: Plan) => {
  if (isWebAddress(url) && !assetPath) return { ...layer, url };
  const filePath = assetPath || localPathOf(url);
  const ending = endingOf(filePath, url);
  const path = projectPathOf(`images/${fileNameOf(layer.id)}`, filePath || url, ending);
  const fileName = layer.name || `${layer.id}.${ending}`;
  plan({ path, fileName, kind: 'image', ...(filePath ? { filePath } : { dataUrl: url }) });
  return { ...layer, assetPath: path };
};

export const pictureFromProject = ({ url, assetPath, ...layer }: UnknownRecord, files: FilesHere) => {
  const file = isSafeAssetPath(assetPath) ? files[assetPath] : undefined;
  if (file) return { ...layer, url: localMediaUrl(file), assetPath: file };
  return { ...layer, url: !assetPath && isWebAddress(url) ? url : '' };
};

export const filtersForProject = (filters: readonly SourceFilter[] = [], plan: Plan): SourceFilter[] =>
  withFilterFiles(filters, (address, filter) => {
    if (isWebAddress(address)) return address;
    const filePath = localPathOf(address);
    const path = projectPathOf(`filters/${filter.kind}`, address, endingOf(filePath, address));
    plan({ path, fileName: filter.name, kind: 'media', ...(filePath ? { filePath } : { dataUrl: address }) });
    return path;
  });

/**
 * Other addresses could show a file of this computer, so they are dropped. The filter then says that its file is
 * missing.
 */
export const filtersFromProject = (filters: unknown, files: FilesHere): SourceFilter[] =>
  withFilterFiles(normalizeFilterList(filters), (address) => {
    const file = isSafeAssetPath(address) ? files[address] : undefined;
    return file ? localMediaUrl(file) : isWebAddress(address) ? address : '';
  });

/** Lists the files that a preset needs from its project, each once. */
export const assetsOfPreset = (workspace: UnknownRecord): WantedAsset[] => {
  const images = listOf(workspace.imageLayers)
    .filter(isRecord)
    .map(({ assetPath, name }) => ({ path: assetPath, name }));
  const filters = [...listOf(workspace.cameraSources), ...listOf(workspace.mediaSources)]
    .filter(isRecord)
    .flatMap((source) => normalizeFilterList(source.filters))
    .map((filter) => ({ path: filterAsset(filter)?.address, name: filter.name }));
  const wanted = [...images, ...filters].flatMap(({ path, name }) =>
    isSafeAssetPath(path) ? { path, fileName: typeof name === 'string' && name ? name : 'image' } : [],
  );
  return [...new Map(wanted.map((asset) => [asset.path, asset])).values()];
};
