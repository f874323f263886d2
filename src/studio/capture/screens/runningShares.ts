import { isScreenId } from '../../../../bridge/devices/desktop';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { messageOf } from '../../../../bridge/reading';
import { createStore, watch } from '../../../store';
import {
  type Composition,
  clamp,
  isLayerSeen,
  mediaOwnerIdOf,
  orderedLayerIds,
  type ScreenSource,
} from '../../composition';
import { isAtWork, type Store, type StudioState } from '../../runtime';
import { type CanvasActions, changeEveryCanvas, nextNumberedName, renamed, withLayerUpon } from '../../scenes';
import type { ChangeOnAir, OnAir } from '../heldLayers';
import type { Capture, LayerCaptures } from '../layerCaptures';
import type { Relink, RelinkTarget } from '../relink';
import type { CaptureLock } from './captureDeadline';
import type { CaptureJournal } from './captureJournal';
import type { DisplayCapture } from './displayCapture';
import { isWaiting, type ScreenIdentity, sharesOfProduction, vacateSlots, withCapture } from './screenSlots';
import { zeroStateLines } from './zeroState';

export type RunningShare = Capture & {
  display: DisplayCapture;
  identity: ScreenIdentity;
  fps?: number;
  shownSinceMs: number;
  /** This capture was opened again because its picture had stopped, or that has been tried. */
  isRepaired: boolean;
};

type Given = {
  store: Store<StudioState>;
  desktop: VarNeloBridge['desktop'];
  captures: LayerCaptures;
  layers: Pick<CanvasActions, 'addScreenShareSource' | 'removeScreenShareSource'>;
  onAir: OnAir;
  changeOnAir: ChangeOnAir;
  relink: Pick<Relink, 'reportRelinked'>;
  journal: CaptureJournal;
  lock: CaptureLock;
  addLog: (line: string) => void;
};

const frameRateOf = ({ quality }: StudioState): number => clamp(quality.fps || 30, 1, 60);

const newShareId = (): string => {
  const digits = Math.floor(Math.random() * 0x1000000).toString(16);
  return `screen-${Date.now().toString(36)}-${digits.padStart(6, '0')}`;
};

/** In several scenes, the same window was shared anew each time, and all these layers wait for it. */
const waitForSameWindow = (one: ScreenSource, other: ScreenSource): boolean =>
  isWaiting(one) &&
  isWaiting(other) &&
  Boolean(one.desktopSourceIdHint) &&
  one.desktopSourceIdHint === other.desktopSourceIdHint &&
  one.desktopSourceName === other.desktopSourceName;

/** Holds the running captures, and connects them with their layers. */
export const createRunningShares = (given: Given) => {
  const { store, desktop, captures, layers, onAir, changeOnAir, relink, journal, lock, addLog } = given;
  const running = new Set<RunningShare>();
  /** Windows that closed while viewers saw them, until they are back or Vero shows something else. */
  const lostToViewers = createStore<readonly ScreenSource[]>([]);
  /**
   * Shares that were deleted from Preview while Vero still shows them. Sharing the same source again brings them back.
   */
  const retained = new Map<string, ScreenSource>();
  const endedIds = new Set<string>();
  /** Layers whose window has closed. The system may give its id to another one, even of the same title. */
  const closedLayerIds = new Set<string>();
  let known = store.getState().screenShares;

  const sharesOnAir = () => {
    const { composition, outgoing } = onAir.getState();
    return [composition, ...outgoing].flatMap(({ screenShares }) => screenShares);
  };
  const shows = (capture: RunningShare) => (share: ScreenSource) =>
    captures.captureOf(mediaOwnerIdOf(share)) === capture;

  /** Pauses captures that nobody sees. */
  const applyFrameRates = () => {
    const state = store.getState();
    const shown = [...state.screenShares, ...sharesOnAir()].filter(isLayerSeen);
    for (const capture of running) {
      const fps = shown.some(shows(capture)) ? frameRateOf(state) : 0;
      if (fps === capture.fps) continue;
      if (!capture.fps) capture.shownSinceMs = performance.now();
      capture.fps = fps;
      captures.setResting(capture, fps === 0);
      capture.display.setFrameRate(fps).then(
        () => fps > 0 && addLog(`[screen] applied preferred capture settings via applyConstraints (targetFps=${fps})`),
        (error) =>
          addLog(
            `[screen] applyConstraints not applied (${messageOf(error, 'unsupported')}) - continuing with the captured track`,
          ),
      );
    }
  };

  /** A browser cannot find a closed window again, and the stage of a webinar closes the gap. */
  const leavesWithWindow = () => !desktop || store.getState().system === 'varbinar';
  const removeClosed = (capture: RunningShare) => {
    for (const { id } of store.getState().screenShares.filter(shows(capture))) {
      endedIds.add(id);
      layers.removeScreenShareSource(id);
    }
  };
  const noteLost = (capture: RunningShare) => {
    const seen = onAir.getState().composition.screenShares.filter(isLayerSeen).find(shows(capture));
    if (seen && isAtWork(store.getState())) lostToViewers.update((lost) => [...lost, seen]);
  };

  /** The layers keep their places, and wait for the window or display to return. */
  const captureEnded = (capture: RunningShare, failure: string | undefined) => {
    if (!running.has(capture)) return;
    const layerIds = captures.layersOf(capture);
    const isWindow = !isScreenId(capture.identity.desktopSourceId);
    const reason = failure ?? (isWindow ? 'the window was closed' : 'the display is switched off');
    addLog(`[screen] the capture of ${layerIds.join(', ')} has ended: ${reason}`);
    if (isWindow && failure === undefined) {
      for (const id of layerIds) closedLayerIds.add(id);
      if (leavesWithWindow()) removeClosed(capture);
      noteLost(capture);
    }
    for (const id of layerIds) captures.detach(id);
    store.update((state) => vacateSlots(state, layerIds));
  };

  const register = (display: DisplayCapture, identity: ScreenIdentity): RunningShare => {
    const capture: RunningShare = {
      display,
      identity,
      shownSinceMs: performance.now(),
      isRepaired: false,
      stream: display.stream,
      stop: () => {
        running.delete(capture);
        display.stop();
        const source = identity.desktopSourceId ?? 'getDisplayMedia';
        addLog(`[screen-teardown] complete sourceId=${source} remainingRuntimes=${running.size}`);
      },
    };
    for (const track of display.stream.getVideoTracks()) track.contentHint = 'motion';
    running.add(capture);
    void display.ended.then((failure) => captureEnded(capture, failure));
    return capture;
  };

  /** Gives the layers on Vero ids of their own, so that they stay as they are until the next TAKE. */
  const partFromVero = (ownerIds: readonly string[]) => {
    const shown = sharesOnAir().filter((share) => ownerIds.includes(mediaOwnerIdOf(share)));
    if (shown.length === 0) return;
    const names = new Map(shown.flatMap((share) => [share.id, mediaOwnerIdOf(share)]).map((id) => [id, newShareId()]));
    lostToViewers.update((lost) => renamed(lost, names) as typeof lost);
    changeOnAir((composition) => renamed(composition, names) as Composition);
  };

  /** Connects a layer with its capture. The operator chooses once for all scenes that wait for the same window. */
  const fillSlot = (slot: ScreenSource, capture: RunningShare, identity: ScreenIdentity, target: RelinkTarget) => {
    const state = store.getState();
    const alike = target.isRestored ? [] : sharesOfProduction(state).filter((share) => waitForSameWindow(share, slot));
    const ownerIds = [slot, ...alike].map(mediaOwnerIdOf);
    const isVeroApart = onAir.getState().sceneId !== state.activeScene;
    if (isVeroApart && !target.isRestored && !target.isForViewers) partFromVero(ownerIds);
    const filled = [...sharesOfProduction(state), ...sharesOnAir()].filter((share) =>
      ownerIds.includes(mediaOwnerIdOf(share)),
    );
    // Viewers keep the screen that is replaced until the first picture of the new one.
    for (const id of [...ownerIds, ...filled.map((share) => share.id)]) {
      captures.attach(id, capture, { isContinued: true });
      closedLayerIds.delete(id);
    }
    const others = state.screenShares.filter((share) => share !== slot);
    const adopt = withCapture(
      ownerIds,
      identity,
      target.replace ? { id: slot.id, name: nextNumberedName('Screen Share', others) } : undefined,
    );
    store.update((now) => changeEveryCanvas(now, adopt));
    changeOnAir(adopt);
  };

  /** The layer that waits for a capture, unless it was deleted. Viewers may still see a layer that no scene has. */
  const slotOf = ({ slotId, isForViewers }: RelinkTarget): ScreenSource | undefined =>
    [...sharesOfProduction(store.getState()), ...(isForViewers ? sharesOnAir() : [])].find(({ id }) => id === slotId);

  /** Brings back a layer that has left the canvas with its window. Otherwise the next TAKE would end the share. */
  const returnToCanvas = (share: ScreenSource) => {
    const state = store.getState();
    const { composition, sceneId } = onAir.getState();
    const isGone = !sharesOfProduction(state).some(({ id }) => id === share.id);
    if (!leavesWithWindow() || !isGone || sceneId !== state.activeScene) return;
    layers.addScreenShareSource(share);
    const onCanvas = orderedLayerIds(state);
    const order = orderedLayerIds(composition);
    const below = order.slice(0, order.indexOf(share.id)).findLast((id) => onCanvas.includes(id));
    if (below) store.update((now) => withLayerUpon(now, share.id, below));
  };

  /** Puts a capture into the layer that waits for it, or into a new one. */
  const place = (capture: RunningShare, captureKind: ScreenIdentity['captureKind'], target?: RelinkTarget): string => {
    const state = store.getState();
    const chosen = target?.isRestored ? {} : { withSound: state.screenShareSound };
    const identity = { ...capture.identity, ...chosen, captureKind };
    const slot = target && slotOf(target);
    const id = slot?.id ?? newShareId();
    if (slot) {
      fillSlot(slot, capture, identity, target);
      if (target.isForViewers) returnToCanvas({ ...slot, ...identity });
    } else {
      const hasAudio = capture.stream.getAudioTracks().length > 0;
      const sound = { hasAudio, ...(hasAudio && { audioChannel: 'System Audio' }) };
      captures.attach(id, capture);
      layers.addScreenShareSource({ id, ...identity, ...sound, picture: capture.display.picture });
    }
    if (target) relink.reportRelinked(target, { isSlotGone: !slot });
    return id;
  };

  /** Replaces a capture. Viewers keep the old picture until the first new one. */
  const replace = (stale: RunningShare, display: DisplayCapture) => {
    if (!running.has(stale)) return display.stop();
    const capture = register(display, stale.identity);
    capture.isRepaired = true;
    for (const id of captures.layersOf(stale)) captures.attach(id, capture, { isContinued: true });
    applyFrameRates();
  };

  /** Shares that should deliver pictures. Paused ones do not, and a browser sends nothing while its source is still. */
  const shown = (): { id: string; share: RunningShare }[] =>
    [...running].flatMap((share) => {
      const [id] = captures.layersOf(share);
      return id && share.fps && share.identity.desktopSourceId ? [{ id, share }] : [];
    });

  /** Uses the running capture if Vero or another scene already shows this source. */
  const shareRunning = (sourceId: string, captureKind: ScreenIdentity['captureKind'], target?: RelinkTarget) => {
    const capture = [...running].find(({ identity }) => identity.desktopSourceId === sourceId);
    if (!capture) return false;
    // The operator may share it again because its picture has stopped, so it may be repaired again.
    capture.isRepaired = false;
    const removed = target ? undefined : [...retained.values()].find(shows(capture));
    const withSound = store.getState().screenShareSound;
    if (removed) layers.addScreenShareSource({ ...removed, withSound, picture: capture.display.picture });
    const id = removed?.id ?? place(capture, captureKind, target);
    addLog(
      `[screen-readopted] sourceId=${sourceId} id=${id} - the existing capture was re-adopted into Preview, no second capture`,
    );
    return true;
  };

  const checkZeroState = (reason: string) => {
    const { screenShares, studioScreenMode } = store.getState();
    const census = {
      screenShareStreams: running.size,
      pendingRemovals: retained.size,
      stateScreenShares: screenShares.length,
      programSnapshotShares: studioScreenMode === 'studio' ? onAir.getState().composition.screenShares.length : 0,
      unresolvedCapturePromises: journal.unresolvedCaptureAttempts(),
      openCaptureRequests: journal.openRequestIds().length,
      captureLockBusy: lock.isBusy(),
    };
    for (const line of zeroStateLines(reason, census, journal)) addLog(line);
  };

  const noteRemoval = (share: ScreenSource) => {
    const name = share.name || share.id;
    const how = endedIds.delete(share.id) ? ' (capture ended)' : '';
    if (captures.captureOf(share.id) && sharesOnAir().some(({ id }) => id === share.id)) {
      retained.set(share.id, share);
      addLog(`[screen] ${name} removed from Preview - stays in Vero until TAKE`);
      checkZeroState('remove-screen-share-deferred');
      return;
    }
    addLog(`[screen] removed ${name}${how} - teardown complete; next capture ready.`);
    checkZeroState('remove-screen-share');
  };

  /** Call this after unused captures have been stopped. */
  const followLayers = () => {
    const state = store.getState();
    const kept = new Set(sharesOfProduction(state).map(({ id }) => id));
    for (const id of [...retained.keys()]) {
      if (!kept.has(id) && sharesOnAir().some((share) => share.id === id) && captures.captureOf(id)) continue;
      retained.delete(id);
      if (!kept.has(id))
        checkZeroState(`deferred-teardown-${state.studioScreenMode === 'single' ? 'single-mode' : 'take'}`);
    }
    for (const share of known) if (!kept.has(share.id)) noteRemoval(share);
    endedIds.clear();
    known = state.screenShares;
    const { screenShares } = onAir.getState().composition;
    const isStillLost = (lost: ScreenSource) =>
      !captures.captureOf(lost.id) && screenShares.some((share) => share.id === lost.id && isLayerSeen(share));
    if (!lostToViewers.getState().every(isStillLost)) lostToViewers.update((lost) => lost.filter(isStillLost));
    applyFrameRates();
  };
  const endings = [
    watch(store, frameRateOf, applyFrameRates),
    watch(store, isAtWork, () => lostToViewers.update(() => [])),
  ];

  return {
    register,
    slotOf,
    place,
    replace,
    shown,
    shareRunning,
    isSharing: () => running.size > 0,
    followLayers,
    lostToViewers,
    hasLostWindow: (layerId: string) => closedLayerIds.has(layerId),
    dispose: () => {
      for (const end of endings) end();
    },
  };
};
export type RunningShares = ReturnType<typeof createRunningShares>;
