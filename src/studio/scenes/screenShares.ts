/*
 * Keeps the screen-share layers of the studio state: adding, removing, renaming, hiding, filling
 * the frame and copying. The functions above `createScreenShares` are pure and return a new share
 * or state; the returned methods run them through `store.update`. Adding and removing change the
 * state alone, whereas a copy must first join a running capture. Place, stacking and the
 * `screenShare` source flags change together in one update, so subscribers do not see a share
 * without them.
 */
import type { Store } from '../../store';
import {
  type Box,
  boxOf,
  type CameraSource,
  createAliasSource,
  defaultScreenBox,
  designFrameFor,
  fitBoxToPicture,
  intersectBoxes,
  isLayerOn,
  mediaOwnerIdOf,
  orderedLayerIds,
  type ScreenSource,
  type Size,
} from '../composition';
import { wholeOf } from '../drawing';
import type { StudioState } from '../runtime';
import { nextNumberedName } from './cameraSources';
import type { Captures } from './captures';
import {
  beforeFirstTile,
  changeLayer,
  findLayer,
  patchRecord,
  toggledVisible,
  withLayerInFront,
  withLayerUpon,
  withoutLayer,
} from './layerLists';

/**
 * Allows one unit of difference per side, so rounding does not count as a move. Against a frame of
 * 0,0,1000,500, a box of 0.6,0,999.2,500 is on it, and one that starts at x = 2 is not.
 */
const onFrame = (box: Box, frame: Box): boolean =>
  (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(box[side] - frame[side]) <= 1);

/** Lays a share over the whole frame, or puts it back to where it was. */
export const toggledFill = (share: ScreenSource, frame: Box): ScreenSource => {
  const isOnFrame = onFrame(share, frame);
  const { fillFrameRestoreBox: kept, fillFrame = false } = share;
  // The flag alone is not enough: a share that was moved after filling still has `fillFrame`, but
  // is off the frame, so the next toggle fills again. With nothing kept, the box stays and only
  // the flag is cleared.
  if (fillFrame && isOnFrame)
    return { ...share, ...(kept && boxOf(kept)), fillFrame: kept?.fill ?? false, fillFrameRestoreBox: null };
  // A share at 100,50,800,450 keeps that box here, and the next toggle brings it back. `fill`
  // keeps the earlier flag as well. A share already on the frame keeps null, as there is no other
  // place to return to.
  return {
    ...share,
    ...frame,
    fillFrame: true,
    fillFrameRestoreBox: isOnFrame ? null : { ...boxOf(share), fill: fillFrame },
  };
};

const described = ({ x, y, w, h }: Box): string => [x, y, w, h].map(Math.round).join(',');

/** `picture` is the size of the captured picture, if it is known already. */
type NewShare = Partial<ScreenSource> & { id: string; picture?: Size };

/** The front-most camera that covers the whole frame. */
const cameraOverFrame = (state: StudioState, frame: Box): string | undefined => {
  const covers = (camera: CameraSource) => {
    // The box sides say nothing about a turned camera's real outline, so a rotated one never
    // counts as covering.
    const isUpright = isLayerOn(camera) && !camera.rotation;
    // Cut to the frame first, so that a camera larger than the frame also counts as covering it.
    const seen = isUpright && intersectBoxes(camera, frame);
    return !!seen && onFrame(seen, frame);
  };
  const ids = state.cameraSources.filter(covers).map(({ id }) => id);
  // The layer order decides, not the order of `cameraSources`; the last match is the front-most.
  return orderedLayerIds(state).findLast((id) => ids.includes(id));
};

/**
 * The first share fills the frame, behind everything else. Later ones are in front of it, and behind the cameras. If a
 * camera fills the frame, the share is smaller and in front of that camera, which would otherwise hide it. Shares that
 * wait for their window do not count.
 */
const withShare = (before: StudioState, { picture, ...share }: NewShare): StudioState => {
  const present = before.screenShares;
  const frame = designFrameFor(before.orientation);
  const whole = wholeOf(frame);
  const camera = cameraOverFrame(before, whole);
  // Gives the new id its place in the layer order before the share itself is appended below. The
  // result must therefore build on `state`, not on `before`, or that place is lost.
  const state = camera ? withLayerUpon(before, share.id, camera) : before;
  const seen = present.filter(({ unresolved }) => !unresolved).length;
  const isFirst = seen === 0 && !camera;
  // With one share seen, the next gets `defaultScreenBox(frame, 1)`. With none seen but a camera
  // over the frame, it gets `defaultScreenBox(frame, 0)` rather than the whole frame.
  const room = isFirst ? whole : defaultScreenBox(frame, seen);
  // `share` is spread last, so fields from the caller win over the defaults, a saved box or name
  // included. `picture` was taken out before and is not stored; without it, the frame's own
  // proportions are used.
  const added: ScreenSource = {
    mediaOwnerId: share.id,
    name: nextNumberedName('Screen Share', present),
    ...fitBoxToPicture(room, picture ?? frame),
    rotation: 0,
    visible: true,
    ...beforeFirstTile(before),
    ...share,
  };
  // A lock that was set earlier survives, while `enabled` and `visible` are forced on so that the
  // new share is not hidden by its kind.
  const on = (key: string) => ({ [key]: { locked: false, ...state.sources[key], enabled: true, visible: true } });
  return {
    ...state,
    screenShares: [...present, added],
    sources: { ...state.sources, ...on('screenShare'), ...(added.captureKind === 'gameCapture' && on('gameCapture')) },
    ...(isFirst && { continuousBackgroundSourceId: added.id }),
  };
};

const withoutShare = (state: StudioState, id: string): StudioState => {
  const left = withoutLayer(state, 'screenShares', id);
  // The same reference means that no such layer was removed, so flags and background stay
  // untouched.
  if (left === state) return state;
  // The defaults fill in only missing flags. `enabled` follows the shares that are left, waiting
  // ones included.
  const screenShare = {
    locked: false,
    visible: true,
    ...left.sources.screenShare,
    enabled: left.screenShares.length > 0,
  };
  // The background is cleared only if it was this share; no other share takes over the role.
  return {
    ...left,
    sources: { ...left.sources, screenShare },
    ...(left.continuousBackgroundSourceId === id && { continuousBackgroundSourceId: null }),
  };
};

type Given = {
  store: Store<StudioState>;
  addLog: (line: string) => void;
  captures: Captures;
};

export const createScreenShares = ({ store, addLog, captures }: Given) => {
  const addCopy = (source: ScreenSource): boolean => {
    const { screenShares, orientation } = store.getState();
    const copy = createAliasSource({
      existing: screenShares,
      kind: 'screen',
      source,
      frame: designFrameFor(orientation),
      preserveTransform: true,
    });
    // Tries the owner of the capture first, then the layer's own id. This comes before the store
    // update, so a capture that has ended leaves no dead layer behind.
    const isRunning = captures.share(mediaOwnerIdOf(source), copy.id) || captures.share(source.id, copy.id);
    if (!isRunning) return false;
    store.update((state) => withLayerInFront({ ...state, screenShares: [...state.screenShares, copy] }, copy.id));
    addLog(`[screen] duplicated visual layer ${source.id} as ${copy.id} mediaOwnerId=${copy.mediaOwnerId}`);
    return true;
  };

  return {
    /** Adds the layer of a capture that has started. */
    addScreenShareSource: (share: NewShare) => store.update((state) => withShare(state, share)),
    removeScreenShareSource: (id: string) => store.update((state) => withoutShare(state, id)),
    renameScreenShareSource: (id: string, wanted: string) => {
      const name = wanted.trim();
      if (!name) return;
      store.update((state) => changeLayer(state, 'screenShares', id, (share) => patchRecord(share, { name })));
    },
    toggleScreenShareVisibility: (id: string) => {
      store.update((state) => changeLayer(state, 'screenShares', id, toggledVisible));
    },
    toggleScreenShareFillFrame: (id: string) => {
      const state = store.getState();
      const share = findLayer(state, 'screenShares', id);
      if (!share) return;
      // Worked out before the update, so that the log can show the box before and after.
      const filled = toggledFill(share, wholeOf(designFrameFor(state.orientation)));
      store.update((current) => changeLayer(current, 'screenShares', id, () => filled));
      addLog(`[screen] ${filled.fillFrame ? 'fill' : 'fit'} frame ${id} ${described(share)} -> ${described(filled)}`);
    },
    duplicateScreenShareSource: (id: string) => {
      const source = findLayer(store.getState(), 'screenShares', id);
      if (!source) throw new Error('The screen source no longer exists.');
      if (!addCopy(source)) throw new Error('Reconnect this screen source before duplicating it.');
    },
    /** The share may belong to another scene. Returns false if its capture has ended. */
    addScreenShareCopy: addCopy,
    getScreenShareStream: captures.streamOf,
  };
};
