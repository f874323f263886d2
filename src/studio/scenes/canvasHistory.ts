import {
  type AspectLayouts,
  COMPOSITION_FIELDS,
  type Composition,
  fitToPicture,
  type Orientation,
  orderedLayerIds,
  type RemoteSource,
  recallLayouts,
  turnComposition,
} from '../composition';

/** A step: the canvas, and where its layers stand in the other orientation. */
export type RecordedCanvas = Composition & { aspectLayouts: AspectLayouts };

export const recordedCanvas = (state: RecordedCanvas): RecordedCanvas =>
  Object.fromEntries(
    [...COMPOSITION_FIELDS, 'aspectLayouts' as const].map((field) => [field, state[field]]),
  ) as RecordedCanvas;

/** Undo brings these back as they were, also what has been removed since. */
const OWNED_FIELDS = [
  ...(['imageLayers', 'textSources', 'drawingStrokes', 'overlayBoxes', 'cameraBox', 'imageBox'] as const),
  'sourceAssetNames',
] as const satisfies (keyof Composition)[];

/** Undo neither opens nor ends what runs behind these layers: it moves those that are there. */
const LIVE_LISTS = ['cameraSources', 'screenShares', 'remoteSources', 'webSources', 'mediaSources'] as const;
type LiveList = (typeof LIVE_LISTS)[number];
const isLiveList = (field: keyof Composition): field is LiveList => LIVE_LISTS.some((list) => list === field);

/** They tell how a capture or a page is: an undo that brought them back would switch off a camera that has connected. */
type RunningField =
  | (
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
    )
  | ('captureKind' | 'desktopSourceId' | 'desktopSourceName' | 'desktopSourceIdHint' | 'native')
  | ('awaitingCaptureShape' | 'withSound' | 'hasAudio' | 'audioChannel' | 'relayId')
  | ('videoWidth' | 'videoHeight' | 'videoAspectRatio' | 'boxBeforeTurn')
  | ('kind' | 'filePath' | 'metadata' | 'playing' | 'positionSec')
  | ('url' | 'width' | 'height' | 'refreshSeconds' | 'interactive');
type FieldOf<Each> = Each extends unknown ? Exclude<keyof Each, 'id'> : never;

/** Every field of such a layer is named either here, and undone, or above. */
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
 * What was edited of a recorded layer, for the layer as it is now. A guest who has turned their phone since has a tile of
 * another shape.
 */
const editsFor = (layer: Layer, recorded: Layer, orientation: Orientation) => {
  const { videoWidth: width, videoHeight: height } = layer as Partial<RemoteSource>;
  const size = recorded.relayId && width && height ? { width, height } : undefined;
  const fitted = size ? fitToPicture(recorded as RemoteSource, size, orientation) : recorded;
  return Object.fromEntries(EDITED_FIELDS.map((field) => [field, (fitted as Layer)[field]]));
};

/** The state is never changed in place, so most of it is the very same object. A missing field counts as undefined. */
const sameContent = (first: unknown, second: unknown): boolean => {
  if (Object.is(first, second)) return true;
  if (typeof first !== 'object' || typeof second !== 'object' || !first || !second) return false;
  const [a, b] = [first, second] as Record<string, unknown>[];
  return [...new Set([...Object.keys(first), ...Object.keys(second)])].every((key) => sameContent(a?.[key], b?.[key]));
};

/** Of the layers that run by themselves, undo can only move those that are there: one that comes or goes is no edit. */
const sameEdits = (first: Composition, second: Composition): boolean => {
  const orders = [first, second].map(orderedLayerIds);
  const inBoth = (id: string) => orders.every((ids) => ids.includes(id));
  return COMPOSITION_FIELDS.every((field) => {
    // Undo leaves these flags alone, and a camera that connects changes them: that would be a step without effect.
    if (field === 'sources') return true;
    // A layer that has come and gone leaves the others in a named order, which is the one that they had.
    if (field === 'layerOrder') return sameContent(orders[0]?.filter(inBoth), orders[1]?.filter(inBoth));
    if (first[field] === second[field] || !isLiveList(field)) return sameContent(first[field], second[field]);
    return (second[field] as Layer[]).every((layer) => {
      const before = (first[field] as Layer[]).find(({ id }) => id === layer.id);
      const { orientation } = second;
      return !before || sameContent(editsFor(layer, before, orientation), editsFor(layer, layer, orientation));
    });
  });
};

/** What to lay over the canvas to bring a recorded one back. */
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
  // With the pictures goes whether there is one: else the file that `sourceAssetNames` still names would take their place.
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

/** The last canvases of a scene, with a position to go back and forth from. */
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
    /** A canvas on which nothing has been edited is no step. What has come meanwhile is part of the one before. */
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
    /** In every step, so that none brings back what it was before. One that would undo nothing any more is none. */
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
