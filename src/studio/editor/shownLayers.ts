/*
 * Turns a composition into one flat list of layers to draw, each with a selection key, its source
 * and a stacking level. Each list of sources passes its own filter, and the levels come from the
 * positions of the ids in one shared order. The single picture of old workspaces and the overlays
 * do not use that order: the picture gets the lowest source level, and the overlays count upwards
 * from 1000.
 */
import {
  type CameraSource,
  type CanvasSource,
  type Composition,
  DEFAULT_OVERLAY_BOXES,
  type DrawnOverlayKey,
  type ImageLayer,
  isBuiltInShown,
  isLayerOn,
  isLayerSeen,
  isNotHidden,
  type LayerList,
  type MediaSource,
  OVERLAY_NAMES,
  orderedLayerIds,
  type RemoteSource,
  type ScreenSource,
  type TextSource,
  type WebSource,
} from '../composition';
import { OVERLAY_KEYS } from '../drawing';
import type { SelectionKey } from '../scenes';

type Sources = {
  screen: ScreenSource;
  camera: CameraSource;
  remote: RemoteSource;
  image: ImageLayer;
  media: MediaSource;
  web: WebSource;
  text: TextSource;
  overlay: CanvasSource & { id: DrawnOverlayKey };
};
export type LayerKind = keyof Sources;

/** A source as the canvas shows it. A higher `level` lies in front. */
export type ShownLayer<Kind extends LayerKind = LayerKind> = {
  /**
   * Mapping over the kinds gives a union with one object type for each kind, so a check of `kind`
   * also narrows `source`.
   */
  [Each in Kind]: { kind: Each; key: SelectionKey; source: Sources[Each]; level: number };
}[Kind];

const LOWEST_SOURCE_LEVEL = 10;
/**
 * Leaves room for 990 ordered sources below the overlays: the one at index 989 gets level 999.
 */
const LOWEST_OVERLAY_LEVEL = 1000;

/** The only picture of old workspaces. Image layers replace it. */
const singleImage = (canvas: Composition): ShownLayer[] => {
  const url = canvas.sourceAssetNames.customImage;
  // One image layer is enough to drop the old picture, even if that layer is off, because the
  // length is taken before any filter.
  if (canvas.imageLayers.length > 0 || !url || !isBuiltInShown(canvas, 'customImage')) return [];
  const source = { ...canvas.imageBox, id: 'legacy-image', name: 'Image', url };
  return [{ kind: 'image', key: 'image', source, level: LOWEST_SOURCE_LEVEL }];
};

const overlays = (canvas: Composition): ShownLayer[] =>
  OVERLAY_KEYS.flatMap((id, index) => {
    if (!isBuiltInShown(canvas, id)) return [];
    // Only the four numbers are taken over, so other fields of a stored box do not reach the
    // layer.
    const { x, y, w, h } = canvas.overlayBoxes[id] ?? DEFAULT_OVERLAY_BOXES[canvas.orientation][id];
    const source = { x, y, w, h, id, name: OVERLAY_NAMES[id] };
    // The index counts overlays that are not shown, too, so hiding one leaves the levels of the
    // others as they are.
    return { kind: 'overlay', key: `overlay:${id}`, source, level: LOWEST_OVERLAY_LEVEL + index };
  });

/**
 * The list is not in stacking order, so that no element moves in the page when a layer comes to the front. A missing
 * camera is included, because it keeps its place.
 */
export const shownLayers = (canvas: Composition): ShownLayer[] => {
  const order = orderedLayerIds(canvas);
  // An id that `order` lacks would get the index -1 and so level 9, behind everything else.
  const layersOf = <Kind extends LayerKind>(kind: Kind, sources: Sources[Kind][]): ShownLayer<Kind>[] =>
    sources.map((source) => ({
      kind,
      key: `${kind}:${source.id}`,
      source,
      level: LOWEST_SOURCE_LEVEL + order.indexOf(source.id),
    }));
  const images = canvas.imageLayers.filter(isNotHidden);
  const films = canvas.mediaSources.filter(
    (source) => isLayerOn(source) && source.kind !== 'audio' && !source.stageHidden,
  );
  // The order of these keys is the order of the result, so it has to stay fixed for elements to
  // keep their place in the page. The type demands an entry for each `LayerList`.
  const shown: Record<LayerList, ShownLayer[]> = {
    screenShares: layersOf('screen', canvas.screenShares.filter(isLayerSeen)),
    imageLayers: [...layersOf('image', images), ...singleImage(canvas)],
    webSources: layersOf('web', canvas.webSources.filter(isLayerOn)),
    mediaSources: layersOf('media', films),
    textSources: layersOf('text', canvas.textSources.filter(isLayerOn)),
    cameraSources: layersOf('camera', canvas.cameraSources.filter(isLayerSeen)),
    remoteSources: layersOf('remote', canvas.remoteSources.filter(isLayerSeen)),
  };
  return [...Object.values(shown).flat(), ...overlays(canvas)];
};
