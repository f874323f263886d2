/*
 * Lets the operator choose a screen, window or game, and hands the choice to the function that
 * starts the share. Opening waits for a capture that is just starting, ends the former request,
 * takes the lock, asks the host for the names and shows them through the store. Without a host
 * that lists sources, the share starts at once with no source id. `session` holds the request from
 * the opening until the choice or the closing, and tells whether a slow answer is still wanted.
 */
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { messageOf } from '../../../../bridge/reading';
import { patch } from '../../../store';
import type { CaptureKind } from '../../composition';
import type { Notices, Store, StudioState } from '../../runtime';
import type { Relink } from '../relink';
import type { CaptureLock } from './captureDeadline';
import type { CaptureJournal } from './captureJournal';
import type { PickerSession } from './pickerSession';
import { SCREEN_NOTICES } from './screenTexts';
import type { StartScreenShare } from './shareStart';

/** Long enough for the share to start, and for every way to capture its sound. */
const SOUND_EXPECTED_AFTER_MS = 7000;

/** At the start, the saved screens open one after the other, each within a moment. */
const WAITS_FOR_START_MS = 3000;

/**
 * Layers that wait for their source do not count, so this is false while nothing is shared. One
 * share with sound or one connected channel is enough to make it false.
 */
const isSharedInSilence = ({ screenShares, channels }: StudioState): boolean => {
  const shared = screenShares.filter(({ unresolved }) => !unresolved);
  const isHeard = ['System Audio', 'Computer Sound'].some((name) => channels[name]?.connected);
  return shared.length > 0 && !isHeard && !shared.some(({ hasAudio }) => hasAudio);
};

type Given = {
  store: Store<StudioState>;
  desktop: VarNeloBridge['desktop'];
  session: PickerSession;
  journal: CaptureJournal;
  lock: CaptureLock;
  relink: Pick<Relink, 'cancelRelink'>;
  startScreenShare: StartScreenShare;
  notices: Notices;
  addLog: (line: string) => void;
};

/** Opens the picker, and starts the share that the operator chooses. */
export const createScreenPicker = (given: Given) => {
  const { store, desktop, session, journal, lock, relink, startScreenShare, notices, addLog } = given;
  let soundCheck: ReturnType<typeof setTimeout> | undefined;

  const openScreenSourcePicker = async (kind: CaptureKind = 'screenShare'): Promise<void> => {
    // An open picker stays as it is, and only the kind of the next share changes.
    if (store.getState().screenPickerOpen) return patch(store, { pendingCaptureKind: kind });
    if (lock.isBusy())
      await Promise.race([lock.untilFree(), new Promise((goOn) => setTimeout(goOn, WAITS_FOR_START_MS))]);
    // The race does not tell which side has won, so the lock is asked again.
    if (lock.isBusy()) {
      addLog('[screen] a screen capture is already in progress; ignoring the duplicate request.');
      notices.showNoticeModal(SCREEN_NOTICES.alreadyStarting);
      // Otherwise the next share would go into the layer that was meant this time.
      relink.cancelRelink();
      return;
    }
    session.takeRequest()?.end('invalidated', 'superseded by a new Add Screen request');
    const request = journal.begin('add-button-clicked', `kind=${kind}`);
    request.stage('renderer-request-started');
    session.advance();
    if (!desktop?.listSourceNames) {
      session.hold(request);
      return startScreenShare(null, kind);
    }

    // The mark is taken after `advance()` and checked when the names have arrived. If the picker
    // was closed or opened anew meanwhile, this call ends its own request and leaves the store
    // alone.
    const isCurrent = session.mark();
    // The `finally` block gives the lock back after a failure and after the early return too.
    // Otherwise the next request would find it busy.
    const release = lock.request();
    try {
      // The names are available at once. The pictures follow while the picker is open.
      request.stage('picker-enumeration-started', 'ipc=desktop:source-names');
      const first = await desktop.listSourceNames();
      // The host returns an empty list while it answers another request, so this asks again.
      const names = first.length > 0 ? first : await desktop.listSourceNames();
      const screenSources = names.map((source) => ({ ...source, thumbnail: '', appIcon: '' }));
      if (!isCurrent()) {
        request.end('invalidated', 'superseded by a newer open/close');
        return;
      }
      session.hold(request);
      patch(store, { screenSources, screenPickerOpen: true, pendingCaptureKind: kind });
      request.stage('picker-opened', `sources=${screenSources.length}`);
      addLog(`[screen] choose ${kind === 'gameCapture' ? 'a window/game' : 'a screen or window'} to share.`);
    } catch (error) {
      request.end('picker-cancelled', messageOf(error, 'enumeration failed'));
      addLog(`[screen] ${messageOf(error, 'failed to open source picker')}`);
      relink.cancelRelink();
      session.hidePicker();
      notices.showNoticeModal(SCREEN_NOTICES.notListed);
    } finally {
      release?.();
    }
  };

  // A new choice restarts the wait, so at most one check is pending. The state is read when the
  // timer fires, so sound that has connected by then prevents the notice.
  const expectSound = () => {
    clearTimeout(soundCheck);
    soundCheck = setTimeout(() => {
      const state = store.getState();
      if (state.screenShareSound && isSharedInSilence(state)) notices.showNoticeModal(SCREEN_NOTICES.noSound);
    }, SOUND_EXPECTED_AFTER_MS);
  };

  return {
    actions: {
      openScreenSourcePicker,
      closeScreenPicker: () => {
        // This comes first, so that names or a capture that arrive later are recognised as
        // outdated.
        session.advance();
        relink.cancelRelink();
        session.takeRequest()?.end('picker-cancelled', 'picker closed without a selection');
        session.hidePicker();
      },
      /** The first choice closes the picker, and a second one is ignored. */
      selectScreenSource: async (sourceId: string, kind: CaptureKind = 'screenShare') => {
        const { screenPickerOpen, screenShareSound } = store.getState();
        if (!screenPickerOpen) return;
        // The wait begins before the share is started, so its seven seconds include the time that
        // the capture needs to start.
        if (screenShareSound) expectSound();
        await startScreenShare(sourceId, kind);
      },
      // An option that is not given keeps its value, while `sound: false` still switches the sound
      // off.
      updateScreenShareOptions: ({ mode, sound }: { mode?: string; sound?: boolean }) => {
        const { screenShareMode, screenShareSound } = store.getState();
        patch(store, { screenShareMode: mode ?? screenShareMode, screenShareSound: sound ?? screenShareSound });
      },
    },
    dispose: () => clearTimeout(soundCheck),
  };
};
