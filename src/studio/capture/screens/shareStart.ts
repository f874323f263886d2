/*
 * Turns the operator's choice of a screen, or no choice of source at all, into a running share,
 * and reopens the source of a share whose picture has stopped. A start passes through the lock and
 * the duplicate check, then captures through a grant from the host when a source id is known, or
 * through the browser's own dialog when it is not. The result is registered and placed in the
 * state, while the journal request records how far it got. Starts and repairs share the host, so
 * they exclude each other through the lock and the pending repair promise.
 */
import { sourceTypeOf } from '../../../../bridge/devices/desktop';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { messageOf } from '../../../../bridge/reading';
import type { CaptureKind, ScreenSource } from '../../composition';
import type { Notices, Store, StudioState } from '../../runtime';
import { changeLayer } from '../../scenes';
import type { Relink, RelinkTarget } from '../relink';
import type { AskingStudio } from './askForDisplay';
import {
  CAPTURE_DEADLINE_MS,
  CAPTURE_TIMEOUT,
  type CaptureLock,
  isUserCancelledCapture,
  withCaptureDeadline,
} from './captureDeadline';
import type { CaptureJournal, CaptureRequest } from './captureJournal';
import type { DisplayCapture } from './displayCapture';
import type { PickerSession } from './pickerSession';
import type { RunningShare, RunningShares } from './runningShares';
import { SCREEN_NOTICES } from './screenTexts';

/**
 * The two ways to get a stream: collect takes the address that the host granted for a prepared
 * source, askBrowser lets the operator choose in the browser.
 */
export type DisplayOpeners = {
  collect: (address: string) => Promise<DisplayCapture>;
  askBrowser: (studio: AskingStudio) => Promise<DisplayCapture>;
};

type Given = {
  store: Store<StudioState>;
  /**
   * The bridge or single methods of it may be absent, so calls on it use optional chaining and a
   * missing answer counts as a refusal.
   */
  desktop: VarNeloBridge['desktop'];
  openers: DisplayOpeners;
  shares: RunningShares;
  session: PickerSession;
  journal: CaptureJournal;
  lock: CaptureLock;
  relink: Pick<Relink, 'takePendingRelink'>;
  nameOf: (sourceId: string) => string | undefined;
  notices: Notices;
  addLog: (line: string) => void;
};

/** Starts a share once the operator has chosen it, and reports the result in the state and the log. */
export const createShareStart = (given: Given) => {
  const { store, desktop, openers, shares, session, journal, lock, relink, nameOf, notices, addLog } = given;

  // Resolves to true only if the host confirms the reset and had a request in flight. A missing
  // bridge or a rejected call gives false, so callers may start it with void without handling an
  // error.
  const resetHost = async (reason: string) => {
    const answer = await desktop?.resetCaptureContext?.(reason).catch(() => undefined);
    return answer?.ok === true && answer.wasInFlight;
  };

  const invalidateTimedOutCapture = async (request: CaptureRequest, stage: string) => {
    request.stage('invalidated', `TIMEOUT waiting at stage=${stage}`);
    if (await resetHost(`renderer capture timeout at ${stage}`))
      addLog(
        '[capture-reset] main process had a display-media/desktopCapturer request in flight - it was the retained resource; context now fresh.',
      );
  };

  const noteResolved = (request: CaptureRequest, display: DisplayCapture) => {
    request.stage('video-capture-resolved', `videoTracks=${display.stream.getVideoTracks().length}`);
    return display;
  };

  // Passes a capture through if it settles in time. After a timeout the caller already has its
  // error, so a late result merely closes the journal request and is not placed as a share.
  const underDeadline = async (request: CaptureRequest, stage: string, capture: Promise<DisplayCapture>) => {
    try {
      const display = await withCaptureDeadline(capture, CAPTURE_DEADLINE_MS, (outcome) => {
        const settled = outcome === 'rejected' ? 'video-capture-rejected' : 'video-capture-resolved';
        request.end(settled, `LATE settle after timeout: ${outcome} (discarded)`, 'nothing retained');
      });
      return noteResolved(request, display);
    } catch (error) {
      // Not awaited, so the operator sees the failure without waiting for the host to reset. Other
      // errors skip this step.
      if (messageOf(error, '') === CAPTURE_TIMEOUT) void invalidateTimedOutCapture(request, stage);
      throw error;
    }
  };

  const collectGranted = async () => {
    const answer = await desktop?.requestDisplayMedia?.({ audioRequested: false });
    if (!answer?.ok) throw new Error(answer?.reason ?? 'requestDisplayMedia unavailable');
    const { address } = answer;
    const display = await openers.collect(address);
    // Replaces the stop of the display, so that whoever ends the share also gives the address back
    // to the host.
    const stop = () => {
      display.stop();
      desktop?.releaseCapture?.({ address });
    };
    return { ...display, stop };
  };

  // Both a new share and a repair come through here. The host must prepare the source before the
  // display is requested, because the grant belongs to this source, request and generation.
  const captureSource = async (request: CaptureRequest, sourceId: string) => {
    request.stage('source-prepare-started', `ipc=screen-capture:prepare-source sourceId=${sourceId}`);
    const { id: requestId, generation } = request;
    const grant = (await desktop?.prepareCaptureSource?.({ sourceId, requestId, generation })) ?? {
      ok: false,
      reason: 'prepareCaptureSource unavailable',
    };
    request.stage('source-prepare-completed', grant.ok ? 'grant prepared' : `FAILED: ${grant.reason}`);
    if (!grant.ok) throw new Error(`selected source unavailable: ${grant.reason}`);
    const path = `display-media-${sourceTypeOf(sourceId)}`;
    request.stage('video-capture-called', `getDisplayMedia prepared-grant video-only path=${path}`);
    // The capture deadline starts here and does not include the prepare step above.
    return underDeadline(request, 'video-capture (getDisplayMedia prepared-grant)', collectGranted());
  };

  /** Has no deadline, since the operator may take time to choose. */
  const captureThroughBrowser = async (request: CaptureRequest) => {
    request.stage('video-capture-called', 'getDisplayMedia (web-picker fallback)');
    return noteResolved(request, await openers.askBrowser(given));
  };

  const reportFailure = (request: CaptureRequest, error: unknown) => {
    // Read before the request is ended below, so that the log names the stage that failed.
    const stage = request.currentStage();
    addLog(`[screen] ${messageOf(error, 'screen share cancelled')} (request ${request.id} failed at stage=${stage})`);
    if (request.isOpen())
      request.end('video-capture-rejected', messageOf(error, 'capture failed'), 'capture failed; nothing retained');
    void resetHost(`capture rejected at ${stage} before grant consumed`);
    if (isUserCancelledCapture(error)) addLog('[screen] picker closed without a selection.');
    else notices.showNoticeModal(SCREEN_NOTICES.unavailable);
  };

  const capture = async (request: CaptureRequest, sourceId: string | null, kind: CaptureKind, slot?: RelinkTarget) => {
    // The mark and the scene are taken before the first await. Compared again afterwards, they
    // show what the operator changed while the capture was opening.
    const isCurrent = session.mark();
    const sceneId = store.getState().activeScene;
    const type = sourceId ? sourceTypeOf(sourceId) : 'display-media';
    request.stage('source-selected', `sourceId=${sourceId ?? 'getDisplayMedia'} type=${type} kind=${kind}`);
    const display = await (sourceId ? captureSource(request, sourceId) : captureThroughBrowser(request));
    const video = display.stream.getVideoTracks().length;
    const audio = display.stream.getAudioTracks().length;
    if (video === 0) {
      // From here until the display is registered, this method owns the stream, so each early
      // return has to stop it.
      display.stop();
      request.end('tracks-returned', 'no video track - stream stopped', 'no video track');
      addLog('[screen] the selected source produced no video track.');
      notices.showNoticeModal(SCREEN_NOTICES.noPicture);
      return;
    }
    request.stage('tracks-returned', `video=${video} audio=${audio}`);
    if (!isCurrent()) {
      display.stop();
      request.end('invalidated', 'superseded by a newer picker action; stale capture stopped');
      addLog('[screen] selection superseded by a newer picker action; discarded a stale capture.');
      return;
    }
    const isSceneOther = store.getState().activeScene !== sceneId;
    // A slot that still exists is filled even if the operator has changed scenes. Without one, the
    // share goes on if the scene is the same and the slot was not a restored one. For example, a
    // plain start in scene A that finishes in scene B is stopped, and the operator is told.
    if (!(slot && shares.slotOf(slot)) && (isSceneOther || slot?.isRestored)) {
      display.stop();
      request.end('invalidated', 'its scene or layer is gone', 'capture stopped');
      if (!slot?.isRestored) notices.showNoticeModal(SCREEN_NOTICES.sceneChanged);
      return;
    }
    // A browser capture has no source id, so its identity stays empty.
    const identity = sourceId ? { desktopSourceId: sourceId, desktopSourceName: nameOf(sourceId) } : {};
    const id = shares.place(shares.register(display, identity), kind, slot);
    request.stage('stream-registered', `shareId=${id}`);
    request.end('completed', undefined, 'request fully disposed; runtime owns the stream');
    // The state is read again after placing. A share that is not among the current screen shares
    // is logged by its id.
    const name = store.getState().screenShares.find((share) => share.id === id)?.name ?? id;
    const path = sourceId ? `helper-${type}` : 'getDisplayMedia';
    addLog(
      `[screen] ${name} started ${audio > 0 ? 'with audio' : 'video-only'}. capturePath=${path} audioTrackCount=${audio}`,
    );
  };

  /** Returns true if the source is already captured. A hidden share is shown again, with or without sound as chosen. */
  const isCapturedAlready = (sourceId: string, kind: CaptureKind, slot?: RelinkTarget): boolean => {
    const { screenShares, screenShareSound: withSound } = store.getState();
    const shared = screenShares.find((share) => share.desktopSourceId === sourceId);
    // A waiting layer of another scene may show the same screen as one on the canvas.
    const isForCanvas =
      !slot || (!slot.isRestored && !slot.isForViewers && screenShares.some(({ id }) => id === slot.slotId));
    if (!shared || !isForCanvas) return shares.shareRunning(sourceId, kind, slot);
    // A hidden share is shown again only for a plain start. A relink to the same source, or a
    // share already visible, ends in the notice below.
    if (!slot && !shared.visible) {
      const shown = (share: ScreenSource) => ({ ...share, visible: true, withSound });
      store.update((state) => changeLayer(state, 'screenShares', shared.id, shown));
      return true;
    }
    addLog(`[screen-duplicate-blocked] sourceId=${sourceId} existing=${shared.id} scope=preview`);
    notices.showNoticeModal(SCREEN_NOTICES.alreadyShared);
    void resetHost('duplicate source blocked before capture');
    return true;
  };

  // Set while a repair runs. It keeps a second repair out and lets a start wait for the first to
  // finish.
  let repairing: Promise<void> | undefined;

  const startScreenShare = async (sourceId: string | null, kind: CaptureKind = 'screenShare'): Promise<void> => {
    session.hidePicker();
    const slot = relink.takePendingRelink('screen');
    const begun = session.takeRequest();
    // Taken before waiting for a repair, since repair gives way to a busy lock and so no new one
    // can begin during the wait.
    const release = lock.request();
    if (!release) {
      begun?.stage('disposed', 'another capture is starting');
      addLog('[screen] a screen capture is already in progress; ignoring the duplicate selection.');
      notices.showNoticeModal(SCREEN_NOTICES.alreadyStarting);
      return;
    }
    // The host allows one capture at a time. A running repair must not make the operator's share fail.
    if (repairing) await repairing;
    if (sourceId && isCapturedAlready(sourceId, kind, slot)) {
      begun?.stage('disposed', 'the source is captured already');
      release();
      return;
    }
    // Frees the lock but does not cancel the capture, which may still finish, for instance when
    // the browser's dialog stays open. The finally block then calls release again, so release must
    // tolerate a second call.
    const deadline = setTimeout(() => {
      release();
      addLog(
        '[screen] capture start exceeded the deadline - releasing the capture lock so the next attempt is not blocked.',
      );
    }, CAPTURE_DEADLINE_MS);
    // A start from the picker continues the request begun there; a direct start opens its own.
    const request = begun ?? journal.begin('renderer-request-started', 'direct start (no picker flow)');
    try {
      await capture(request, sourceId, kind, slot);
    } catch (error) {
      reportFailure(request, error);
    } finally {
      clearTimeout(deadline);
      release();
    }
  };

  const openAnew = async (id: string, share: RunningShare): Promise<void> => {
    const { desktopSourceId = '' } = share.identity;
    const request = journal.begin('renderer-request-started', `the picture of ${id} stands still`);
    try {
      // The new display is opened before replace is called, so a failed capture leaves the share
      // as it was. Errors are caught here, and a start waiting for the repair can go on.
      shares.replace(share, await captureSource(request, desktopSourceId));
      request.stage('completed');
      addLog(`[source-health] restart id=${id} attempt=1/1`);
    } catch (error) {
      addLog(`[source-health] restart id=${id} failed: ${messageOf(error)}`);
      void resetHost('the capture of a picture that stands still was rejected');
    } finally {
      if (request.isOpen()) request.stage('disposed', 'the repair is over');
      // Runs after repair has stored the promise, because the capture above is awaited first.
      // Without that await the field would be cleared too early and then stay set.
      repairing = undefined;
    }
  };

  /** Opens the source of a stopped picture once more. A share that the operator starts comes first. */
  const repair = async (id: string, share: RunningShare): Promise<void> => {
    // Returning here leaves the one attempt unspent, so a later health check can ask again if the
    // picture still stands still.
    if (repairing || lock.isBusy()) return;
    // Set before the attempt, so a failed one counts too and the health check does not ask again.
    share.isRepaired = true;
    repairing = openAnew(id, share);
    await repairing;
  };

  return { startScreenShare, repair };
};
export type StartScreenShare = ReturnType<typeof createShareStart>['startScreenShare'];
