import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { fileStamp, MAKER_LABEL, type RecordingEnds, type RecordingRequest } from '../../../bridge/media/recording';
import { messageOf } from '../../../bridge/reading';
import { isBroadcasting, type Notices, patch, type Store, type StudioState } from '../runtime';
import type { OutputQuality } from '../scenes';
import { type ChunkSender, createChunkSender } from './chunkSender';
import type { Lending } from './lending';
import { type OpenStream, outputSize } from './programStream';
import { createMp4Recorder, formatOf, type RecorderClass, runRecorder } from './recorders';
import { secondsOfRoom } from './surfaces/figures';
import {
  BROKEN_OFF,
  elsewhereNotice,
  endLine,
  endNotice,
  IN_NEW_FILE,
  interruptedNotice,
  LITTLE_ROOM,
  littleRoomNotice,
  NOT_STARTED,
} from './texts';

export type RecordingHost = Required<NonNullable<VarNeloBridge['recording']>>;

type Given = {
  store: Store<StudioState>;
  host: Omit<RecordingHost, 'reveal'>;
  hostLog: VarNeloBridge['logs'];
  openStream: OpenStream;
  Recorder: RecorderClass;
  lend: Lending['lend'];
  notices: Pick<Notices, 'showNoticeModal' | 'closeNoticeModal'>;
  addLog: (line: string) => void;
};

type RecordingSession = {
  startedAt: number;
  file: ChunkSender;
  stopRecorder: () => Promise<void>;
  release: () => void;
};

/** A recorder that fails again within this time is not followed by another one: it would fail again and again. */
const AGAIN_AFTER_MS = 60_000;

const LITTLE_ROOM_SECONDS = 3600;
const LOOK_FOR_ROOM_EVERY_MS = 60_000;

const AT_REST: Partial<StudioState> = { isRecordingLocal: false, recordingStartedAt: null };

const requestFor = (quality: OutputQuality): RecordingRequest => {
  const { width, height, fps } = outputSize(quality);
  return {
    fileName: `VarNelo-recording-${fileStamp(Date.now())}.mp4`,
    format: 'mp4',
    metadata: {
      title: 'VarNelo Vero recording',
      artist: MAKER_LABEL,
      orientation: quality.orientation,
      resolution: `${width}x${height}`,
      fps,
      videoBitrateKbps: quality.videoBitrate,
      audioBitrateKbps: quality.audioBitrate,
    },
  };
};

/** Whether a recording waits for the next broadcast. During a broadcast nothing waits: REC starts at once. */
export const isRecordingArmed = (state: StudioState): boolean =>
  state.recordLocally && !state.isRecordingLocal && !isBroadcasting(state);

/**
 * Records the program to a file. The page encodes it, and the host writes it chunk by chunk. `recordLocally` is the
 * operator's choice for future broadcasts, and nothing else changes it.
 */
export const createLocalRecording = ({ store, host, hostLog, openStream, Recorder, lend, notices, addLog }: Given) => {
  let session: RecordingSession | undefined;
  let isStarting = false;
  let isDisposed = false;
  /**
   * Resolves when the recorder has stopped. The host accepts the next recording only after it has been told of the end.
   */
  let handedOver: Promise<unknown> = Promise.resolve();

  const ensureRecordingFolder = async (): Promise<boolean> => {
    try {
      if ((await host.getFolder()).folder) return true;
      const choice = await host.chooseFolder();
      if (choice.ok) addLog(`[record] recordings will be saved to ${choice.folder}`);
      else if (choice.canceled) addLog('[record] no recording folder chosen - recording cancelled.');
      else addLog(`[record] could not set a recording folder: ${choice.message || 'unknown error'}`);
      return choice.ok;
    } catch (error) {
      addLog(`[record] folder error: ${messageOf(error, 'unknown')}`);
      return false;
    }
  };

  const createFile = async (request: RecordingRequest) => {
    let answer = await host.start(request);
    if (!answer.ok && answer.needsFolder) {
      if (!(await ensureRecordingFolder())) throw new Error('Recording folder selection was cancelled.');
      answer = await host.start(request);
    }
    if (!answer.ok) throw new Error(answer.message || 'Studio could not create the recording file.');
    if (answer.missing) notices.showNoticeModal(elsewhereNotice(answer.missing, answer.filePath));
    return answer.filePath;
  };

  /** Tells once when the disk will soon be full, while there is time to do something. */
  const followRoom = (): (() => void) => {
    let isTold = false;
    const look = async () => {
      const space = await host.getStorage().catch(() => undefined);
      const { quality, recordingBytes } = store.getState();
      if (!space?.ok || isTold) return;
      const seconds = secondsOfRoom(space, quality, recordingBytes);
      if (seconds >= LITTLE_ROOM_SECONDS) return;
      isTold = true;
      notices.showNoticeModal(littleRoomNotice(space.folder, seconds));
    };
    void look();
    const timer = setInterval(look, LOOK_FOR_ROOM_EVERY_MS);
    return () => {
      isTold = true;
      clearInterval(timer);
      notices.closeNoticeModal(LITTLE_ROOM);
    };
  };

  /**
   * `reason` says why the recording ends if the operator did not stop it. `goesOn` is true if another file follows.
   */
  const finalizeLocalRecording = async (reason = '', goesOn = false): Promise<void> => {
    if (!session) return;
    const { startedAt, file, stopRecorder, release } = session;
    session = undefined;
    patch(store, AT_REST);
    const sent = stopRecorder().finally(release);
    // If the connection loses the answer, ask again: the host repeats it.
    const ended = sent.then(() => host.stop({ startedAt }).catch(() => host.stop({ startedAt })));
    handedOver = sent.catch(() => {});
    const toSave = (change: number) => patch(store, { recordingsToSave: store.getState().recordingsToSave + change });
    toSave(1);
    const end: RecordingEnds = await ended.catch((error) => ({ ok: false, message: messageOf(error, '') }));
    toSave(-1);
    for (const one of [...(end.earlier ?? []), end]) addLog(endLine(one));
    if (end.ok) hostLog?.event?.('info', 'recording', 'local recording finalized');
    const notice = endNotice(end, goesOn ? IN_NEW_FILE.text : reason || file.problem());
    notices.showNoticeModal(goesOn && end.ok ? { ...notice, title: IN_NEW_FILE.title } : notice);
  };

  let failedAt = -Infinity;

  /** The file has each chunk before the replay buffer sees it. */
  const run = (recorder: MediaRecorder, mimeType: string, quality: OutputQuality) => {
    /** Tells the operator at once: saving the file may take a while. */
    const breakOff = (reason: string) => {
      if (session?.file !== file) return;
      addLog(`[record] stopped: ${reason}`);
      notices.showNoticeModal({
        title: BROKEN_OFF,
        text: `${reason} Studio saves what it has.`,
      });
      void finalizeLocalRecording(reason);
    };
    /** The disk still takes what comes, so the recording goes on in another file. */
    const startAnew = (reason: string) => {
      if (session?.file !== file) return;
      const isFirst = performance.now() - failedAt > AGAIN_AFTER_MS;
      failedAt = performance.now();
      if (!isFirst) return breakOff(reason);
      addLog(`[record] goes on in a new file: ${reason}`);
      notices.showNoticeModal(IN_NEW_FILE);
      void finalizeLocalRecording(reason, true);
      void beginIndependentRecording();
    };
    const file: ChunkSender = createChunkSender(host.append, {
      onWritten: (bytes) => patch(store, { recordingBytes: store.getState().recordingBytes + bytes }),
      onRefused: breakOff,
      onLost: startAnew,
    });
    const stop = runRecorder(recorder, {
      onChunk: (chunk) => {
        file.send(chunk);
        loan.take(chunk);
      },
      onBroken: () => startAnew('The local recorder stopped unexpectedly.'),
    });
    const loan = lend(mimeType, formatOf(mimeType, quality));
    return { file, stopRecorder: () => loan.recall().then(stop) };
  };

  const openSession = async (): Promise<void> => {
    const { quality } = store.getState();
    const { stream, release, ...program } = openStream(quality, 'standalone-recording');
    let filePath: string | undefined;
    let hasAsked = false;
    try {
      if (!program.hasSound) throw new Error('Vero has no sound to record.');
      if (!(await program.soundFlows())) throw new Error('The sound of Vero did not start.');
      const { recorder, mimeType } = createMp4Recorder(stream, quality, Recorder);
      hasAsked = true;
      filePath = await createFile(requestFor(quality));
      await program.untilPictureIsDue();
      if (isDisposed) throw new Error('Studio was closed.');
      const stopFollowingRoom = followRoom();
      const releaseAll = () => {
        stopFollowingRoom();
        release();
      };
      session = { ...run(recorder, mimeType, quality), startedAt: Date.now(), release: releaseAll };
    } catch (error) {
      // Stop even if the answer was lost: while a file is open, the host refuses the next recording.
      if (hasAsked) await host.stop({}).catch(() => {});
      release();
      throw error;
    }
    patch(store, { recordingStartedAt: session.startedAt });
    addLog(`[record] recording Vero to ${filePath}`);
    hostLog?.event?.('info', 'recording', 'standalone Vero recording started');
  };

  const beginIndependentRecording = async (): Promise<void> => {
    if (session || isStarting) return addLog('[record] a recording is already in progress.');
    isStarting = true;
    notices.closeNoticeModal(NOT_STARTED);
    // Set the state now, because it locks the canvas orientation, which must not change in a file.
    patch(store, { isRecordingLocal: true, recordingStartedAt: null, recordingBytes: 0 });
    try {
      await handedOver;
      if ((await ensureRecordingFolder()) && !isDisposed) await openSession();
    } catch (error) {
      const text = messageOf(error, 'Studio could not start recording.');
      addLog(`[record] could not start: ${text}`);
      notices.showNoticeModal({ title: NOT_STARTED, text });
    }
    isStarting = false;
    if (!session) patch(store, AT_REST);
  };

  const isIdle = () => !session && !isStarting;
  const stopListening = host.onStopRequest(() => void finalizeLocalRecording());

  return {
    begin: () => {
      if (isIdle()) void beginIndependentRecording();
    },
    end: (reason: string) => void finalizeLocalRecording(reason),
    finishInterrupted: async () => {
      const ends = await host.finishInterrupted();
      for (const end of ends) addLog(endLine(end));
      const notice = interruptedNotice(ends);
      if (notice) notices.showNoticeModal(notice);
    },
    actions: {
      startLocalRecording: beginIndependentRecording,
      toggleLocalRecording: async (): Promise<void> => {
        await (session ? finalizeLocalRecording() : beginIndependentRecording());
      },
      setRecordLocally: (recordLocally: boolean): void => {
        patch(store, { recordLocally });
        if (recordLocally && isIdle() && isBroadcasting(store.getState())) void beginIndependentRecording();
        addLog(`[record] "Record with Go Vero" is ${recordLocally ? 'armed' : 'off'}.`);
      },
    },
    /** The page stays open after a sign-out, so the last chunk still reaches the host, which finishes the file. */
    dispose: () => {
      isDisposed = true;
      stopListening();
      void finalizeLocalRecording();
    },
  };
};
