/*
 * Adds, switches and removes image layers, and keeps the `customImage` source in line with them.
 * Adding a layer puts it in front and turns that source on; removing the last one turns it off and
 * drops its asset name. Each action is a single store update, so the list, the order and the
 * source change together.
 */
import { localMediaUrl } from '../../config/localMedia';
import type { Store } from '../../store';
import type { ImageLayer, SourceFlags } from '../composition';
import type { StudioState } from '../runtime';
import { changeLayer, toggledVisible, withLayerInFront, withoutLayer } from './layerLists';

/**
 * The random part keeps two layers apart that are created in the same millisecond.
 */
const newLayerId = (): string => `layer-${Date.now()}-${Math.random().toString(36).slice(2, 11)}`;

/**
 * Undefined turns the source off; any string, even an empty one, turns it on. `locked` survives
 * both.
 */
const withCustomImage = (state: StudioState, asset: string | undefined): StudioState => {
  const { customImage: _before, ...otherAssets } = state.sourceAssetNames;
  const isOn = asset !== undefined;
  const known: SourceFlags = state.sources.customImage ?? { enabled: false, visible: false, locked: false };
  return {
    ...state,
    sourceAssetNames: isOn ? { ...otherAssets, customImage: asset } : otherAssets,
    sources: { ...state.sources, customImage: { ...known, enabled: isOn, visible: isOn } },
  };
};

/**
 * Each new picture is a little further down and to the right, so that none hides another. Its size is set when it has
 * loaded.
 */
const newImageLayer = (present: number, url: string, name: string, extra: Partial<ImageLayer>): ImageLayer => ({
  x: 120 + present * 24,
  y: 90 + present * 18,
  w: 0,
  h: 0,
  rotation: 0,
  enabled: true,
  visible: true,
  ...extra,
  id: newLayerId(),
  url,
  name: name || extra.name || `Layout ${present + 1}`,
});

export const createImageLayers = (store: Store<StudioState>) => ({
  addImageLayer: (url: string, name = '', extra: Partial<ImageLayer> = {}) =>
    store.update((state) => {
      // With two layers present, the third starts at x 168 and y 126, and is called "Layout 3" if
      // no name is given. `extra` can override the place, but not the id or the url.
      const layer = newImageLayer(state.imageLayers.length, url, name, extra);
      // Keep a path instead of the picture itself, because every scene saves this entry.
      const asset = state.sourceAssetNames.customImage ?? (layer.assetPath ? localMediaUrl(layer.assetPath) : url);
      const added = { ...state, imageLayers: [...state.imageLayers, layer] };
      // An asset name that is already recorded wins, so a second picture does not replace it.
      return withCustomImage(withLayerInFront(added, layer.id), asset);
    }),
  // Turning a layer on also makes it visible, so one that was hidden before does not stay unseen.
  // A missing `enabled` counts as on.
  toggleImageLayer: (id: string) =>
    store.update((state) =>
      changeLayer(state, 'imageLayers', id, (layer) =>
        layer.enabled === false ? { ...layer, enabled: true, visible: true } : { ...layer, enabled: false },
      ),
    ),
  toggleImageLayerVisibility: (id: string) =>
    store.update((state) => changeLayer(state, 'imageLayers', id, toggledVisible)),
  removeImageLayer: (id: string) =>
    store.update((state) => {
      const removed = withoutLayer(state, 'imageLayers', id);
      // The same state means that the id was unknown, and then the source is left alone too.
      return removed === state || removed.imageLayers.length > 0 ? removed : withCustomImage(removed, undefined);
    }),
});
