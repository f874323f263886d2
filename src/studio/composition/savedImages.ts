/*
 * Keeps long embedded pictures out of saved data when a file path can stand in for them, and
 * builds the address again on loading. An empty `url` beside an `assetPath` links the two steps.
 */
import { trimmedText } from '../../../bridge/reading';
import { localMediaUrl } from '../../config/localMedia';
import type { ImageLayer } from './sources';
import { listOf } from './values';

const LONGEST_KEPT_INLINE = 4096;

export const isEmbeddedImage = (url: unknown): url is string =>
  typeof url === 'string' && url.startsWith('data:') && url.length > LONGEST_KEPT_INLINE;

/** A picture that also exists as a file is saved as its path only. */
export const imageLayersForSave = (layers: unknown): ImageLayer[] =>
  (listOf(layers) as ImageLayer[]).map((layer) => {
    const assetPath = trimmedText(layer.assetPath);
    return assetPath && isEmbeddedImage(layer.url) ? { ...layer, url: '', assetPath } : { ...layer };
  });

export const restoreImageLayers = (layers: unknown): ImageLayer[] =>
  (listOf(layers) as ImageLayer[]).map((layer) => {
    const assetPath = trimmedText(layer.assetPath);
    const hasAddress = typeof layer.url === 'string' && layer.url !== '';
    // An address that is present wins over the path, so short inline pictures come back unchanged.
    return assetPath && !hasAddress ? { ...layer, url: localMediaUrl(assetPath) } : { ...layer };
  });
