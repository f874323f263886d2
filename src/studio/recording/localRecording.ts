import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { fileStamp, MAKER_LABEL, type RecordingRequest } from '../../../bridge/recording';
import { type Notices, type OutputQuality, patch, type Store, type StudioState } from '../runtime';
import type { Lending } from './lending';
import { type OpenStream, outputSize } from './programStream';
import { createMp4Recorder, formatOf, type RecorderClass, runRecorder } from './recorders';
import { endLine, endNotice, interruptedNotice, messageOf } from './texts';

export type RecordingHost = Required<NonNullable<VarNeloBridge['recording']>>;

type Given = {
  store: Store<StudioState>;
  host: Omit<RecordingHost, 'getStorage' | 'reveal'>;
  hostLog: VarNeloBridge['logs'];
  openStream: OpenStream;
  Recorder: RecorderClass;
  lend: Lending['lend'];
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

type RecordingSession = { startedAt: number; stopRecorder: () => Promise<void>; release: () => void };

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
 * The program as a file: encoded here, written by the host chunk by chunk. `recordLocally` without a running recording
 * means that one is armed.
 */
export const createLocalRecording = ({ store, host, hostLog, openStream, Recorder, lend, notices, addLog }: Given) => {
  let session: RecordingSession | undefined;
  let isStarting = false;
  let isDisposed = false;
  /** The host takes the next recording only after it has been told the end of this one. */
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

  const createFile = async (request: RecordingRequest): Promise<string> => {
    let answer = await host.start(request);
    if (!answer.ok && answer.needsFolder) {
      if (!(await ensureRecordingFolder())) throw new Error('Recording folder selection was cancelled.');
      answer = await host.start(request);
    }
    if (!answer.ok) throw new Error(answer.message || 'Studio could not create the recording file.');
    return answer.filePath;
  };

  const finalizeLocalRecording = async (): Promise<void> => {
    if (!session) return;
    const { startedAt, stopRecorder, release } = session;
    session = undefined;
    patch(store, { recordLocally: false, isRecordingLocal: false, recordingStartedAt: null });
    const sent = stopRecorder().finally(release);
    const ended = sent.then(() => host.stop({ startedAt }));
    handedOver = sent.catch(() => {});
    try {
      const end = await ended;
      addLog(endLine(end));
      if (end.ok) hostLog?.event?.('info', 'recording', 'local recording finalized');
      notices.showNoticeModal(endNotice(end));
    } catch (error) {
      addLog(`[record] finalize error: ${messageOf(error, 'unknown')}`);
    }
  };

  /** Gives the stop. The file has each chunk before the replay buffer sees it. */
  const run = (recorder: MediaRecorder, mimeType: string, quality: OutputQuality) => {
    const stop = runRecorder(recorder, {
      onChunk: (chunk) => {
        host.append(chunk);
        patch(store, { recordingBytes: store.getState().recordingBytes + chunk.length });
        loan.take(chunk);
      },
      onBroken: () => {
        addLog('[record] the local recorder stopped unexpectedly.');
        void finalizeLocalRecording();
      },
    });
    const loan = lend(mimeType, formatOf(mimeType, quality));
    return () => loan.recall().then(stop);
  };

  const openSession = async (): Promise<void> => {
    const { quality } = store.getState();
    const { stream, release, ...program } = openStream(quality, 'standalone-recording');
    let filePath: string | undefined;
    try {
      if (!program.hasSound) throw new Error('Vero has no sound to record.');
      if (!(await program.soundFlows())) throw new Error('The sound of Vero did not start.');
      const { recorder, mimeType } = createMp4Recorder(stream, quality, Recorder);
      filePath = await createFile(requestFor(quality));
      await program.untilPictureIsDue();
      if (isDisposed) throw new Error('The Studio was left.');
      session = { stopRecorder: run(recorder, mimeType, quality), startedAt: Date.now(), release };
    } catch (error) {
      if (filePath) await host.stop({}).catch(() => {});
      release();
      throw error;
    }
    const recordingStartedAt = session.startedAt;
    patch(store, { recordLocally: true, isRecordingLocal: true, recordingStartedAt, recordingBytes: 0 });
    addLog(`[record] recording Vero to ${filePath}`);
    hostLog?.event?.('info', 'recording', 'standalone Vero recording started');
  };

  const beginIndependentRecording = async (): Promise<void> => {
    if (session || isStarting) return addLog('[record] a recording is already in progress.');
    isStarting = true;
    try {
      await handedOver;
      if ((await ensureRecordingFolder()) && !isDisposed) await openSession();
    } catch (error) {
      const text = messageOf(error, 'Studio could not start recording.');
      addLog(`[record] could not start: ${text}`);
      notices.showNoticeModal({ title: 'Recording could not start', text, acceptText: 'OK' });
    }
    isStarting = false;
    if (!session) patch(store, { recordLocally: false });
  };

  const isArmed = () => store.getState().recordLocally && !session && !isStarting;
  const stopListening = host.onStopRequest(() => void finalizeLocalRecording());

  return {
    beginIfArmed: () => {
      if (isArmed()) void beginIndependentRecording();
    },
    finishInterrupted: async () => {
      const ends = await host.finishInterrupted();
      for (const end of ends) addLog(endLine(end));
      const notice = interruptedNotice(ends);
      if (notice) notices.showNoticeModal(notice);
    },
    actions: {
      toggleLocalRecording: async (): Promise<void> => {
        if (session) return finalizeLocalRecording();
        if (!isArmed()) return beginIndependentRecording();
        patch(store, { recordLocally: false });
        addLog('[record] "Record with Go Vero" arm cancelled.');
      },
      setRecordLocally: (recordLocally: boolean): void => {
        patch(store, { recordLocally });
        const { isVero, isStartingVero } = store.getState();
        if (recordLocally && (isVero || isStartingVero) && !session) void beginIndependentRecording();
        addLog(`[record] "Record with Go Vero" is ${recordLocally ? 'armed' : 'off'}.`);
      },
    },
    /** The page outlives a sign-out, so the last chunk still reaches the host, which finishes the file. */
    dispose: () => {
      isDisposed = true;
      stopListening();
      void finalizeLocalRecording();
    },
  };
};
