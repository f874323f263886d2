import {
  type AspectLayouts,
  allLayers,
  COMPOSITION_FIELDS,
  type Composition,
  LAYER_LISTS,
  type LayerList,
  OVERLAY_NAMES,
  orderedLayerIds,
  recallLayouts,
  type SourceFlags,
} from '../composition';

/** A step: the canvas, and the places of its layers in the other orientation. */
export type RecordedCanvas = Composition & { aspectLayouts: AspectLayouts };

export const recordedCanvas = (state: RecordedCanvas): RecordedCanvas =>
  Object.fromEntries(
    [...COMPOSITION_FIELDS, 'aspectLayouts' as const].map((field) => [field, state[field]]),
  ) as RecordedCanvas;

/**
 * What undo does to each kind of layer. It restores pictures and texts completely, including those that have been removed
 * since. It opens and closes no camera, screen or clip: it changes the layers that are still there, and hides the ones
 * that were added since.
 */
const UNDONE = {
  imageLayers: 'completely',
  textSources: 'completely',
  cameraSources: 'edits',
  screenShares: 'edits',
  remoteSources: 'edits',
  webSources: 'edits',
  mediaSources: 'edits',
} as const satisfies Record<LayerList, 'completely' | 'edits'>;
type LiveList = { [List in LayerList]: (typeof UNDONE)[List] extends 'edits' ? List : never }[LayerList];
const isLiveList = (field: string): field is LiveList => UNDONE[field as LayerList] === 'edits';
const LIVE_LISTS = LAYER_LISTS.filter(isLiveList);

/** Undo restores these completely, too. */
const OWNED_FIELDS: readonly (keyof Composition)[] = [
  ...LAYER_LISTS.filter((list) => !isLiveList(list)),
  'drawingStrokes',
  'overlayBoxes',
  'cameraBox',
  'imageBox',
  'sourceAssetNames',
];

/**
 * The state of a capture or a page. Undo does not restore it, because that would switch off a camera that has
 * connected.
 */
type RunningField =
  | 'enabled'
  | 'offStage'
  | 'unresolved'
  | 'waitsForChoice'
  | 'isStopped'
  | 'missing'
  | 'error'
  | 'deviceId'
  | 'deviceLabel'
  | 'devicePort'
  | 'captureKind'
  | 'desktopSourceId'
  | 'desktopSourceName'
  | 'desktopSourceIdHint'
  | 'native'
  | 'borderCut'
  | 'withSound'
  | 'hasAudio'
  | 'audioChannel'
  | 'relayId'
  | 'videoWidth'
  | 'videoHeight'
  | 'kind'
  | 'metadata'
  | 'playing'
  | 'positionSec'
  | 'playsOnce';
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
  awaits: true,
  isHiddenByHand: true,
  locked: true,
  filters: true,
  settings: true,
  stageHidden: true,
  isSoundOnly: true,
  isOver: true,
  fillFrame: true,
  fillFrameRestoreBox: true,
  mediaOwnerId: true,
  url: true,
  width: true,
  height: true,
  refreshSeconds: true,
  interactive: true,
  reloadOnSceneActivation: true,
  filePath: true,
};
const EDITED_FIELDS = Object.keys(EDITED);

type Layer = { id: string } & Record<string, unknown>;
const editsOf = (layer: Layer) => Object.fromEntries(EDITED_FIELDS.map((field) => [field, layer[field]]));

/** The layer as undo restores it. */
const restored = (layer: Layer, recorded: Layer): Layer => {
  const { name, crop } = layer;
  const { metadata, missing, error } = recorded;
  const isOtherScreen = layer.desktopSourceId !== recorded.desktopSourceId;
  return {
    ...layer,
    ...editsOf(recorded),
    // Viewers read the name that the guest has now.
    ...(layer.relayId !== undefined && { name }),
    ...(isOtherScreen && { name, crop }),
    ...(layer.filePath !== recorded.filePath && { metadata, missing, error }),
  };
};

/** Guests come and go by themselves. Only a further layer of a guest who is there is made by hand. */
const isByHand = ({ relayId }: Layer, { remoteSources }: Composition): boolean =>
  !relayId || remoteSources.some((guest) => guest.relayId === relayId);

const layersOf = (canvas: Composition, list: LiveList) => canvas[list] as Layer[];
const findIn = (canvas: Composition, list: LiveList, { id }: Layer) =>
  layersOf(canvas, list).find((layer) => layer.id === id);

const OFF: SourceFlags = { enabled: false, visible: false, locked: false };
const overlayFlags = ({ sources }: Composition): Composition['sources'] =>
  Object.fromEntries(Object.keys(OVERLAY_NAMES).map((key) => [key, sources[key] ?? OFF]));

/** The state is never changed in place, so most of it is the very same object. A missing field counts as undefined. */
const sameContent = (first: unknown, second: unknown): boolean => {
  if (Object.is(first, second)) return true;
  if (typeof first !== 'object' || typeof second !== 'object' || !first || !second) return false;
  const a = first as Record<string, unknown>;
  const b = second as Record<string, unknown>;
  return [...new Set([...Object.keys(a), ...Object.keys(b)])].every((key) => sameContent(a[key], b[key]));
};

export const sameEdits = (first: Composition, second: Composition): boolean => {
  const orders = [first, second].map(orderedLayerIds);
  const inBoth = (id: string) => orders.every((ids) => ids.includes(id));
  const hasMore = (canvas: Composition, other: Composition, list: LiveList) =>
    layersOf(canvas, list).some((layer) => !findIn(other, list, layer) && isByHand(layer, other));
  return COMPOSITION_FIELDS.every((field) => {
    // The other flags change when a camera connects, which would be a step without effect.
    if (field === 'sources') return sameContent(overlayFlags(first), overlayFlags(second));
    if (field === 'continuousBackgroundSourceId') return true;
    // After a layer has come and gone, the order names the other layers, but they are in the same order as before.
    if (field === 'layerOrder') return sameContent(orders[0]?.filter(inBoth), orders[1]?.filter(inBoth));
    if (first[field] === second[field] || !isLiveList(field)) return sameContent(first[field], second[field]);
    if (hasMore(first, second, field) || hasMore(second, first, field)) return false;
    return layersOf(second, field).every((layer) => {
      const before = findIn(first, field, layer);
      return !before || sameContent(editsOf(before), editsOf(layer));
    });
  });
};

/** The recorded order. Layers that have come since stay directly in front of the one that is behind them now. */
const mergedOrder = (live: readonly string[], recorded: readonly string[]): string[] => {
  const order = [...recorded];
  for (const [index, id] of live.entries())
    if (!order.includes(id)) order.splice(order.indexOf(live[index - 1] ?? '') + 1, 0, id);
  return order;
};

/** The changes that turn the live canvas back into a recorded one. Both have the same orientation. */
export const mergeCompositionForHistory = (live: RecordedCanvas, recorded: RecordedCanvas): Partial<RecordedCanvas> => {
  const owned = Object.fromEntries(OWNED_FIELDS.map((field) => [field, recorded[field]]));
  const running = Object.fromEntries(
    LIVE_LISTS.map((list) => {
      const restore = (layer: Layer) => {
        const before = findIn(recorded, list, layer);
        if (before) return restored(layer, before);
        return isByHand(layer, recorded) ? { ...layer, visible: false, awaits: undefined } : layer;
      };
      return [list, layersOf(live, list).map(restore)];
    }),
  );
  // Restore this flag with the pictures. Otherwise, the file that `sourceAssetNames` still names would appear instead.
  const { customImage = live.sources.customImage } = recorded.sources;
  const sources = { ...live.sources, ...overlayFlags(recorded), ...(customImage && { customImage }) };
  const merged: Partial<Composition> = { ...owned, ...running, sources };
  const present = new Set(allLayers(merged).map(({ id }) => id));
  const known = orderedLayerIds(recorded);
  const newLayers = orderedLayerIds(live).filter((id) => !known.includes(id));
  const aspectLayouts = recallLayouts(recorded.aspectLayouts, live.aspectLayouts, newLayers);
  const isPresent = (id: string) => present.has(id);
  const layerOrder = mergedOrder(orderedLayerIds(live).filter(isPresent), known.filter(isPresent));
  return { ...merged, layerOrder, aspectLayouts };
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
    /** For a step that undo has reached without effect. The one after it, which looks the same, takes its place. */
    removeCurrent: () => {
      entries = entries.toSpliced(position, 1);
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
