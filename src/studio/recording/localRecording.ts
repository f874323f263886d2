import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { fileStamp, MAKER_LABEL, type RecordingEnds, type RecordingRequest } from '../../../bridge/media/recording';
import { messageOf } from '../../../bridge/reading';
import { isBroadcasting, type Notices, patch, type Store, type StudioState } from '../runtime';
import type { OutputQuality } from '../scenes';
import { type ChunkSender, createChunkSender } from './chunkSender';
import type { Lending } from './lending';
import { type OpenStream, outputSize, recordedQuality } from './programStream';
import { createMp4Recorder, formatOf, type RecorderClass, runRecorder } from './recorders';
import { secondsOfRoom } from './surfaces/figures';
import {
  BROKEN_OFF,
  brokenNotice,
  elsewhereNotice,
  endLine,
  endNotice,
  IN_NEW_FILE,
  interruptedNotice,
  LITTLE_ROOM,
  littleRoomNotice,
  NOT_STARTED,
  ofLastShow,
  POSTPONED,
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
  filePath: string;
  file: ChunkSender;
  stopRecorder: () => Promise<void>;
  release: () => void;
};

/** A recording that fails again within this time is not continued: it would fail again and again. */
const AGAIN_AFTER_MS = 60_000;

const LITTLE_ROOM_SECONDS = 3600;
const LOOK_FOR_ROOM_EVERY_MS = 60_000;

/** `isRecordingLocal` became false during the start. */
const CANCELLED = new Error('The recording was cancelled.');

const AT_REST: Partial<StudioState> = { isRecordingLocal: false, recordingStartedAt: null };
const STARTING: Partial<StudioState> = { isRecordingLocal: true, recordingStartedAt: null, recordingBytes: 0 };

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

/**
 * Whether a recording waits for the next broadcast. During a broadcast nothing waits: REC starts at once. A webinar needs
 * no broadcast, and "Armed" would promise that it is recorded.
 */
export const isRecordingArmed = (state: StudioState): boolean =>
  state.recordLocally && !state.isRecordingLocal && !isBroadcasting(state) && state.system !== 'varbinar';

/**
 * Records the program to a file. The page encodes it, and the host writes it chunk by chunk. `recordLocally` is the
 * operator's choice for future broadcasts, and nothing else changes it.
 */
export const createLocalRecording = ({ store, host, hostLog, openStream, Recorder, lend, notices, addLog }: Given) => {
  let session: RecordingSession | undefined;
  /**
   * Resolves when the last start is over, or the last recorder has stopped. The host accepts the next recording only
   * after it has been told of the end.
   */
  let previous: Promise<unknown> = Promise.resolve();

  const createFile = async (request: RecordingRequest) => {
    const answer = await host.start(request);
    if (!answer.ok) throw new Error(answer.message || 'Studio could not create the recording file.');
    if (answer.refused) notices.showNoticeModal(elsewhereNotice(answer.refused, answer.filePath));
    return answer.filePath;
  };

  /** Tells once when the disk will soon be full, while there is time to do something, until there is room again. */
  const followRoom = (): (() => void) => {
    let isTold = false;
    let isOver = false;
    const look = async () => {
      const space = await host.getStorage().catch(() => undefined);
      const { quality, recordingBytes } = store.getState();
      if (!space?.ok || isOver) return;
      const seconds = secondsOfRoom(space, recordedQuality(quality), recordingBytes);
      // The estimate moves a little. The notice closes once there is clearly more room.
      const isLittle = seconds < LITTLE_ROOM_SECONDS * (isTold ? 2 : 1);
      if (isLittle === isTold) return;
      isTold = isLittle;
      if (isLittle) notices.showNoticeModal(littleRoomNotice(space.folder, seconds));
      else notices.closeNoticeModal(LITTLE_ROOM);
    };
    void look();
    const timer = setInterval(look, LOOK_FOR_ROOM_EVERY_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
      notices.closeNoticeModal(LITTLE_ROOM);
    };
  };

  /** The recording has not gone on, after all. */
  const tellStopped = (text: string) => {
    notices.closeNoticeModal(IN_NEW_FILE.title);
    notices.showNoticeModal({ title: BROKEN_OFF, text });
  };

  /**
   * Also cancels a start. `reason` says why the recording ends if the operator did not stop it. If it goes on in a new
   * file, the state never says that nothing is recorded: Studio could be signed out or restarted at that moment.
   */
  const finalizeLocalRecording = async (reason = '', next = AT_REST): Promise<void> => {
    const ending = session;
    session = undefined;
    patch(store, next);
    if (!ending) return;
    const { startedAt, filePath, file, stopRecorder, release } = ending;
    patch(store, { savedRecording: filePath });
    const sent = stopRecorder().finally(release);
    // If the connection loses the answer, ask again: the host repeats it.
    const ended = sent.then(() => host.stop({ startedAt }).catch(() => host.stop({ startedAt })));
    previous = sent.catch(() => {});
    /**
     * Whether another file has the rest. The operator may stop that one before this one is saved. `previous` is read
     * again after the first wait: by then, it is the start of that file.
     */
    const hasGoneOn = previous.then(() => previous).then(isWanted);
    const toSave = (change: number) => patch(store, { recordingsToSave: store.getState().recordingsToSave + change });
    toSave(1);
    const end: RecordingEnds = await ended.catch((error) => ({ ok: false, message: messageOf(error, '') }));
    toSave(-1);
    // A disk that hung may finish its file after the next one.
    if (store.getState().savedRecording === filePath) patch(store, { savedRecording: end.filePath ?? '' });
    for (const one of [...(end.earlier ?? []), end]) addLog(endLine(one));
    if (end.ok) hostLog?.event?.('info', 'recording', 'local recording finalized');
    const why = reason || file.problem();
    const isAsExpected = !why || ((await hasGoneOn) && !isWanted());
    const notice = isAsExpected ? endNotice(end) : brokenNotice(end, why, isWanted());
    // Without a failure, a recording goes on in another file only when a new show begins.
    notices.showNoticeModal(!why && next === STARTING ? ofLastShow(notice) : notice);
  };

  let failedAt = -Infinity;

  /** The file has each chunk before the replay buffer sees it. */
  const run = (recorder: MediaRecorder, mimeType: string, quality: OutputQuality) => {
    /** The recorder, the connection or the disk has failed. Tells the operator at once: saving the file may take a while. */
    const goOn = (reason: string) => {
      if (session?.file !== file) return;
      const isFirst = performance.now() - failedAt > AGAIN_AFTER_MS;
      failedAt = performance.now();
      addLog(`[record] ${isFirst ? 'goes on in a new file' : 'stopped'}: ${reason}`);
      notices.showNoticeModal(
        isFirst ? IN_NEW_FILE : { title: BROKEN_OFF, text: `${reason} Studio saves what it has.` },
      );
      void finalizeLocalRecording(reason, isFirst ? STARTING : AT_REST);
      if (isFirst) void openNext(true);
    };
    const file: ChunkSender = createChunkSender(host.append, {
      onWritten: (bytes) => patch(store, { recordingBytes: store.getState().recordingBytes + bytes }),
      onProblem: goOn,
    });
    const stop = runRecorder(recorder, {
      onChunk: (chunk) => {
        file.send(chunk);
        loan.take(chunk);
      },
      onBroken: () => goOn('The local recorder stopped unexpectedly.'),
    });
    const loan = lend(mimeType, formatOf(mimeType, quality));
    return { file, stopRecorder: () => loan.recall().then(stop) };
  };

  const isWanted = () => store.getState().isRecordingLocal;

  const openSession = async (goesOn: boolean): Promise<void> => {
    const quality = recordedQuality(store.getState().quality);
    const { stream, release, ...program } = openStream(quality, 'standalone-recording');
    let filePath: string | undefined;
    let hasAsked = false;
    try {
      if (!program.hasSound) throw new Error('Vero has no sound to record.');
      if (!(await program.soundFlows())) throw new Error('The sound of Vero did not start.');
      const { recorder, mimeType } = createMp4Recorder(stream, quality, Recorder);
      hasAsked = true;
      filePath = await createFile({ ...requestFor(quality), goesOn });
      await program.untilPictureIsDue();
      if (!isWanted()) throw CANCELLED;
      const stopFollowingRoom = followRoom();
      const releaseAll = () => {
        stopFollowingRoom();
        release();
      };
      session = { ...run(recorder, mimeType, quality), startedAt: Date.now(), filePath, release: releaseAll };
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

  const tellNotStarted = (text: string) => notices.showNoticeModal({ title: NOT_STARTED, text });

  /** Starts the recording that the state already announces. `goesOn`: the last one has just failed. */
  const openNext = async (goesOn = false): Promise<void> => {
    const before = previous;
    const start = async () => {
      await before;
      // A start that was cancelled may have gone on for this one.
      if (!isWanted() || session) return;
      try {
        await openSession(goesOn);
      } catch (error) {
        if (error === CANCELLED || !isWanted()) return;
        const text = messageOf(error, 'Studio could not start recording.');
        addLog(`[record] could not start: ${text}`);
        (goesOn ? tellStopped : tellNotStarted)(text);
        patch(store, AT_REST);
      }
    };
    previous = start();
    await previous;
  };

  const beginIndependentRecording = async (): Promise<void> => {
    if (isWanted()) return addLog('[record] a recording is already in progress.');
    notices.closeNoticeModal(NOT_STARTED);
    // Set the state now, because it locks the canvas orientation, which must not change in a file.
    patch(store, STARTING);
    await openNext();
  };

  const stopListening = host.onStopRequest(() => void finalizeLocalRecording());

  return {
    /** `isReady` resolves when the program is complete. */
    begin: (isReady?: Promise<unknown>) => {
      if (isWanted()) return;
      previous = Promise.all([previous, isReady]);
      void beginIndependentRecording();
    },
    /** Saves what is recorded, and goes on in another file. One that is just starting is new already. */
    beginNewFile: () => {
      if (!session) return;
      void finalizeLocalRecording('', STARTING);
      void openNext();
    },
    end: (reason: string) => {
      // A recording that is just starting has no file whose end could be reported.
      if (isWanted() && !session) tellStopped(reason);
      void finalizeLocalRecording(reason);
    },
    finishInterrupted: async () => {
      const ends = await host.finishInterrupted();
      for (const end of ends) addLog(endLine(end));
      const notice = interruptedNotice(ends);
      if (!notice) return;
      notices.closeNoticeModal(POSTPONED);
      notices.showNoticeModal(notice);
    },
    actions: {
      startLocalRecording: beginIndependentRecording,
      /** Also ends one that is just starting. */
      stopLocalRecording: () => finalizeLocalRecording(),
      toggleLocalRecording: async (): Promise<void> => {
        await (session ? finalizeLocalRecording() : beginIndependentRecording());
      },
      setRecordLocally: (recordLocally: boolean): void => {
        patch(store, { recordLocally });
        if (recordLocally && !isWanted() && isBroadcasting(store.getState())) void beginIndependentRecording();
        addLog(`[record] "Record with Go Vero" is ${recordLocally ? 'armed' : 'off'}.`);
      },
    },
    /** The page stays open after a sign-out, so the last chunk still reaches the host, which finishes the file. */
    dispose: () => {
      stopListening();
      void finalizeLocalRecording();
    },
  };
};
