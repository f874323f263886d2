import {
  type AspectLayouts,
  type CameraSource,
  COMPOSITION_FIELDS,
  type Composition,
  fitToPicture,
  type Orientation,
  orderedLayerIds,
  type RemoteSource,
  recallLayouts,
  turnComposition,
} from '../composition';
import { withConnection } from './cameraSources';

/** A step: the canvas, and the places of its layers in the other orientation. */
export type RecordedCanvas = Composition & { aspectLayouts: AspectLayouts };

export const recordedCanvas = (state: RecordedCanvas): RecordedCanvas =>
  Object.fromEntries(
    [...COMPOSITION_FIELDS, 'aspectLayouts' as const].map((field) => [field, state[field]]),
  ) as RecordedCanvas;

/** Undo restores these completely, including layers that have been removed since. */
const OWNED_FIELDS = [
  'imageLayers',
  'textSources',
  'drawingStrokes',
  'overlayBoxes',
  'cameraBox',
  'imageBox',
  'sourceAssetNames',
] as const satisfies (keyof Composition)[];

/**
 * Undo never starts or stops the captures and pages of these layers. It only changes the layers that are still there.
 */
const LIVE_LISTS = ['cameraSources', 'screenShares', 'remoteSources', 'webSources', 'mediaSources'] as const;
type LiveList = (typeof LIVE_LISTS)[number];
const isLiveList = (field: keyof Composition): field is LiveList => LIVE_LISTS.some((list) => list === field);

/**
 * The state of a capture or a page. Undo does not restore it, because that would switch off a camera that has
 * connected.
 */
type RunningField =
  | 'enabled'
  | 'offStage'
  | 'unresolved'
  | 'waitsForChoice'
  | 'missing'
  | 'error'
  | 'mediaOwnerId'
  | 'deviceId'
  | 'deviceLabel'
  | 'aspect'
  | 'captureKind'
  | 'desktopSourceId'
  | 'desktopSourceName'
  | 'desktopSourceIdHint'
  | 'native'
  | 'awaitingCaptureShape'
  | 'withSound'
  | 'hasAudio'
  | 'audioChannel'
  | 'relayId'
  | 'videoWidth'
  | 'videoHeight'
  | 'videoAspectRatio'
  | 'boxBeforeTurn'
  | 'kind'
  | 'filePath'
  | 'metadata'
  | 'playing'
  | 'positionSec'
  | 'isOver'
  | 'url'
  | 'width'
  | 'height'
  | 'refreshSeconds'
  | 'interactive';
type FieldOf<Each> = Each extends unknown ? Exclude<keyof Each, 'id'> : never;

/** The fields that undo restores. Every field of these layers must be named either here or above. */
const EDITED: Record<Exclude<FieldOf<Composition[LiveList][number]>, RunningField>, true> = {
  name: true,
  x: true,
  y: true,
  w: true,
  h: true,
  rotation: true,
  crop: true,
  visible: true,
  locked: true,
  filters: true,
  settings: true,
  stageHidden: true,
  fillFrame: true,
  fillFrameRestoreBox: true,
  reloadOnSceneActivation: true,
};
const EDITED_FIELDS = Object.keys(EDITED);

type Layer = { id: string } & Record<string, unknown>;
/**
 * The edited fields of a recorded layer, adapted to the layer as it is now: if a guest has turned their phone since,
 * their tile has another shape, and another camera may have another picture.
 */
const editsFor = (layer: Layer, recorded: Layer, orientation: Orientation) => {
  const { videoWidth: width, videoHeight: height } = layer as Partial<RemoteSource>;
  const size = recorded.relayId && width && height ? { width, height } : undefined;
  const { deviceId, aspect } = layer as unknown as CameraSource;
  const seen = aspect ? withConnection(recorded as unknown as CameraSource, { deviceId, aspect }) : recorded;
  const fitted = size ? fitToPicture(recorded as RemoteSource, size, orientation) : seen;
  return Object.fromEntries(EDITED_FIELDS.map((field) => [field, (fitted as Layer)[field]]));
};

/** The state is never changed in place, so most of it is the very same object. A missing field counts as undefined. */
const sameContent = (first: unknown, second: unknown): boolean => {
  if (Object.is(first, second)) return true;
  if (typeof first !== 'object' || typeof second !== 'object' || !first || !second) return false;
  const a = first as Record<string, unknown>;
  const b = second as Record<string, unknown>;
  return [...new Set([...Object.keys(a), ...Object.keys(b)])].every((key) => sameContent(a[key], b[key]));
};

/** A live layer that has come or gone is not an edit: undo can only change the layers that are there. */
const sameEdits = (first: Composition, second: Composition): boolean => {
  const orders = [first, second].map(orderedLayerIds);
  const inBoth = (id: string) => orders.every((ids) => ids.includes(id));
  return COMPOSITION_FIELDS.every((field) => {
    // Undo leaves these flags alone. A camera that connects changes them, which would be a step without effect.
    if (field === 'sources' || field === 'continuousBackgroundSourceId') return true;
    // After a layer has come and gone, the order names the other layers, but they are in the same order as before.
    if (field === 'layerOrder') return sameContent(orders[0]?.filter(inBoth), orders[1]?.filter(inBoth));
    if (first[field] === second[field] || !isLiveList(field)) return sameContent(first[field], second[field]);
    return (second[field] as Layer[]).every((layer) => {
      const before = (first[field] as Layer[]).find(({ id }) => id === layer.id);
      const { orientation } = second;
      return !before || sameContent(editsFor(layer, before, orientation), editsFor(layer, layer, orientation));
    });
  });
};

/** The changes that turn the live canvas back into a recorded one. */
export const mergeCompositionForHistory = (live: RecordedCanvas, recorded: RecordedCanvas): Partial<RecordedCanvas> => {
  const { composition, aspectLayouts } = turnComposition(recorded, recorded.aspectLayouts, live.orientation);
  const owned = Object.fromEntries(OWNED_FIELDS.map((field) => [field, composition[field]]));
  const running = Object.fromEntries(
    LIVE_LISTS.map((list) => {
      const before = new Map((composition[list] as Layer[]).map((layer) => [layer.id, layer]));
      const restore = (layer: Layer) => {
        const recordedLayer = before.get(layer.id);
        return recordedLayer ? { ...layer, ...editsFor(layer, recordedLayer, live.orientation) } : layer;
      };
      return [list, (live[list] as Layer[]).map(restore)];
    }),
  );
  // Restore this flag with the pictures. Otherwise, the file that `sourceAssetNames` still names would appear instead.
  const { customImage = live.sources.customImage } = composition.sources;
  const sources = customImage ? { ...live.sources, customImage } : live.sources;
  const merged: Partial<Composition> = { ...owned, ...running, sources };
  const present = new Set(
    [...LIVE_LISTS, 'imageLayers' as const, 'textSources' as const].flatMap((list) =>
      (merged[list] ?? []).map(({ id }) => id),
    ),
  );
  const layerOrder = [...new Set([...composition.layerOrder, ...live.layerOrder])].filter((id) => present.has(id));
  const known = orderedLayerIds(recorded);
  const newLayers = orderedLayerIds(live).filter((id) => !known.includes(id));
  return { ...merged, layerOrder, aspectLayouts: recallLayouts(aspectLayouts, live.aspectLayouts, newLayers) };
};

/** The last canvases of a scene, and the current position among them. */
export const createCanvasHistory = (limit = 50) => {
  let entries: RecordedCanvas[] = [];
  let position = -1;

  const moveTo = (next: number): RecordedCanvas | undefined => {
    const entry = entries[next];
    if (entry) position = next;
    return entry;
  };

  return {
    reset: (composition: RecordedCanvas) => {
      entries = [composition];
      position = 0;
    },
    /**
     * A canvas without an edit is not a new step. It replaces the current one, together with the layers that have come
     * since.
     */
    record: (composition: RecordedCanvas) => {
      const current = entries[position];
      if (current && sameEdits(current, composition)) {
        entries = entries.with(position, composition);
        return;
      }
      entries = [...entries.slice(0, position + 1), composition].slice(-limit);
      position = entries.length - 1;
    },
    replaceCurrent: (composition: RecordedCanvas) => {
      entries = entries.with(position, composition);
    },
    /**
     * Changes every step, so that undo does not revert the change. A step that would undo nothing any more is removed.
     */
    changeAll: (change: (canvas: RecordedCanvas) => RecordedCanvas) => {
      const changed = entries.map(change);
      const isStep = changed.map((entry, index) => {
        const before = changed[index - 1];
        return !before || !sameEdits(before, entry);
      });
      entries = changed.filter((_entry, index) => isStep[index]);
      position = isStep.slice(0, position + 1).filter(Boolean).length - 1;
    },
    current: () => entries[position],
    undo: () => moveTo(position - 1),
    redo: () => moveTo(position + 1),
  };
};
