import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { messageOf } from '../../../bridge/reading';
import type { StudioCapabilities } from '../../config/studioCapabilities';
import { desktopOnlyReason } from '../../config/studioRuntime';
import {
  createArea,
  isAtWork,
  isBroadcasting,
  isHoldingWebinar,
  type Notices,
  type Store,
  type StudioNotice,
  type StudioState,
  wasLostForGood,
  watch,
} from '../runtime';
import { createClipActions } from './clips';
import { createLending } from './lending';
import { createLocalRecording, type RecordingHost } from './localRecording';
import { type OpenStream, openProgramStream, outputSize, type ProgramOutput } from './programStream';
import { createReplayBuffer } from './replayBuffer';
import { createSnapshotActions } from './snapshot';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  capabilities: Pick<StudioCapabilities, 'localRecording' | 'snapshotExport' | 'replayClipExport'>;
  page: Pick<typeof window, 'MediaRecorder' | 'localStorage'>;
  output: ProgramOutput;
  notices: Notices;
  addLog: (line: string) => void;
};

const GOES_ON = {
  title: 'The recording goes on',
  text: 'The broadcast has ended. Studio still records what you say and show.',
  acceptText: 'Stop recording',
  action: { kind: 'stop-recording' },
} as const;
const GOES_ON_AFTER_WEBINAR = {
  ...GOES_ON,
  text: 'The webinar has ended. Studio still records what you say and show.',
};
const GOES_ON_ALONE = { ...GOES_ON, text: 'The broadcast did not start. Studio records what you say and show.' };
const BEGINS_ALONE = { ...GOES_ON_ALONE, title: 'The recording has begun' };

/** The operator may have emptied or plugged in a disk. */
const FINISH_EVERY_MS = 60_000;

/** Finishing a recording keeps the disk and the processor busy, so it does not begin beside a show or a recording. */
const mayFinish = (state: StudioState): boolean => state.startupPhase === 'ready' && !isAtWork(state);

const refusedRecording = ({ showNoticeModal }: Given['notices']) => {
  const refuse = () =>
    showNoticeModal({ title: 'Desktop recording required', text: desktopOnlyReason('Local recording') });
  return {
    startLocalRecording: async () => refuse(),
    stopLocalRecording: async () => {},
    toggleLocalRecording: async () => refuse(),
    setRecordLocally: (isOn: boolean) => (isOn ? refuse() : undefined),
  };
};

/** Recordings, clips and snapshots of the program. They follow the broadcast, which knows nothing of them. */
export const createRecording = ({ bridge, capabilities, page, ...given }: Given) => {
  const { store, addLog } = given;
  const openStream: OpenStream = (quality, reason) => openProgramStream(given.output, quality, reason);
  const encoding = { ...given, ...createLending(addLog), openStream, Recorder: page.MediaRecorder };
  const recording = capabilities.localRecording
    ? createLocalRecording({ ...encoding, host: bridge.recording as RecordingHost, hostLog: bridge.logs })
    : undefined;
  const buffer = createReplayBuffer(encoding);
  const saveClip = capabilities.replayClipExport ? bridge.clips?.save : undefined;
  const saveSnapshot = capabilities.snapshotExport ? bridge.snapshot?.save : undefined;

  const startBuffer = () =>
    buffer
      .start()
      .catch((error) => addLog(`[clip] local replay buffer unavailable: ${messageOf(error, 'unknown error')}`));

  /** After a show people stay and talk, and the recording has that, too. */
  const tellOfRecording = (notice: StudioNotice = GOES_ON) => {
    const state = store.getState();
    if (state.isRecordingLocal && !isBroadcasting(state) && !state.veroFailure) given.notices.showNoticeModal(notice);
  };
  /**
   * The line is down, but in the room the show begins. A start that was cancelled has another reason, and so has one
   * during which the computer fell asleep, or which another Studio of the account prevented.
   */
  const recordAlone = () => {
    const state = store.getState();
    if (isBroadcasting(state)) return;
    if (state.isRecordingLocal) return given.notices.showNoticeModal(GOES_ON_ALONE);
    const hasFailed = state.veroEndReason === '' || wasLostForGood(state);
    if (!recording || !hasFailed || !state.recordLocally) return;
    recording.begin();
    given.notices.showNoticeModal(BEGINS_ALONE);
  };
  const closeNotices = () => {
    for (const { title } of [GOES_ON, BEGINS_ALONE]) given.notices.closeNoticeModal(title);
  };

  /** The recording has run on since its show ended. */
  let hasOutlivedShow = false;
  const beginShow = (hasOwnFile: boolean) => {
    closeNotices();
    if (!hasOutlivedShow || !hasOwnFile) return;
    recording?.beginNewFile();
    hasOutlivedShow = false;
  };
  const endShow = (notice?: StudioNotice) => {
    tellOfRecording(notice);
    const state = store.getState();
    hasOutlivedShow = state.isRecordingLocal && !isBroadcasting(state) && !isHoldingWebinar(state);
  };
  /** After a lost broadcast, the show goes on in the room. */
  const endBroadcast = () => (wasLostForGood(store.getState()) ? tellOfRecording() : endShow());

  /** What begins when the broadcast goes on air. A recovery continues the same broadcast, and starts nothing anew. */
  let due = { buffer: false, recording: false };
  const stopFollowingBroadcast = watch(store, isBroadcasting, (isOn) => {
    buffer.stop();
    // Without this choice, the operator alone decides what is in a recording.
    if (isOn) beginShow(store.getState().recordLocally);
    // Why it is over follows in the same step, and so does the notice of a failed broadcast.
    else queueMicrotask(due.recording ? recordAlone : endBroadcast);
    due = { buffer: isOn, recording: isOn };
  });
  const stopFollowingFailure = watch(
    store,
    ({ veroFailure }) => veroFailure !== null,
    // The operator has closed the notice of a lost broadcast, and may believe that all is over. A restart follows at once.
    (isOpen) => !isOpen && queueMicrotask(() => tellOfRecording()),
  );
  const stopFollowingWebinar = watch(store, isHoldingWebinar, (isOn) => {
    // The next class must not see this one. After a break, nobody is in the room yet, so nothing is missing either.
    if (isOn) beginShow(true);
    // Another Studio of the account may go on with it.
    else if (store.getState().remoteProduction?.isLeading !== false) endShow(GOES_ON_AFTER_WEBINAR);
  });
  const stopAwaitingVero = watch(
    store,
    ({ isVero }) => isVero,
    (isVero) => {
      if (!isVero) return;
      if (due.recording && store.getState().recordLocally) recording?.begin();
      if (due.buffer && saveClip) startBuffer();
      due = { buffer: false, recording: false };
    },
  );
  const stopFollowingRecording = watch(
    store,
    ({ isRecordingLocal }) => isRecordingLocal,
    (isOn) => {
      hasOutlivedShow = false;
      if (isOn) buffer.forgetOld();
      else closeNotices();
    },
  );
  /** Off air the program can change its size. A clip cannot, so the buffer starts again. */
  const stopFollowingShape = watch(
    store,
    ({ quality }) => JSON.stringify(outputSize(quality)),
    () => {
      if (!store.getState().isReplayRunning || isBroadcasting(store.getState())) return;
      buffer.stop();
      startBuffer();
    },
  );
  const finishOthers = () => {
    if (mayFinish(store.getState())) void recording?.finishInterrupted();
  };
  // A show or a recording may go on in the same step.
  const stopAwaitingRest = watch(store, mayFinish, () => queueMicrotask(finishOthers));
  const finishing = setInterval(finishOthers, FINISH_EVERY_MS);

  return {
    actions: {
      ...(recording?.actions ?? refusedRecording(given.notices)),
      ...createClipActions({
        ...given,
        save: saveClip,
        library: bridge.media,
        buffer,
        storage: page.localStorage,
      }),
      ...createSnapshotActions({ ...given, save: saveSnapshot }),
    },
    /**
     * The last page has died, and its recording has ended with it. Starts a new one as soon as the program is complete.
     */
    goOn: (wasRecording: boolean, isWhole: Promise<unknown>) => {
      due.recording = false;
      if (wasRecording) recording?.begin(isWhole);
    },
    /** The computer has slept for so long that nothing must go on by itself. */
    endAfterSleep: () => recording?.end('The computer was asleep.'),
    dispose: () => {
      clearInterval(finishing);
      stopAwaitingRest();
      stopFollowingRecording();
      stopFollowingShape();
      stopAwaitingVero();
      stopFollowingWebinar();
      stopFollowingFailure();
      stopFollowingBroadcast();
      buffer.stop();
      recording?.dispose();
    },
  };
};
export type Recording = ReturnType<typeof createRecording>;
export const useRecording = createArea<Recording>('recording');
