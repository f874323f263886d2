import { mkdir, statfs } from 'node:fs/promises';
import { basename } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Result } from '../../bridge/declaration';
import { messageOf } from '../../bridge/reading';
import type { RecordingEnd, RecordingRequest, RecordingStart } from '../../bridge/recording';
import { DISK_FULL, reasonOf } from './failures';
import { recordingPartPath, safeFileName, uniqueRecordingFilePath } from './fileNames';
import type { Finalizing } from './finalize/finalize';
import type { Recorded } from './finalize/remux';
import type { Finisher } from './finisher';
import { normalizeRecordingMetadata } from './metadata';
import { openPartFile, type PartFile } from './partFile';

/** Within the time that a closing window is given. Enough for the page's last second, and to finish a short recording. */
const QUIT_WITHIN_MS = 2500;
/** Half a minute of the best picture. A recording that begins with less would end before it is worth anything. */
const LEAST_ROOM_BYTES = 64 * 1024 * 1024;
/** The page notes its start after the host's; a clock that says otherwise is believed only this far. */
const EARLIER_START_MS = 1000;

const TOOLS_MISSING =
  'Recording is unavailable because its bundled media tools are missing. Update or reinstall VarNelo Studio and try again.';

type RecordingSession = Omit<Recorded, 'stoppedAt'> & { part: PartFile };

type Given = Omit<Finalizing, 'stop'> & {
  finisher: Finisher;
  folder: () => string;
  defaultFolder: string;
  /** Asks the page to stop by the normal road. */
  requestStop: () => void;
};

/** Writes one recording at a time into its part file. An earlier one may still be finished meanwhile. */
export const createRecordingWriter = (given: Given) => {
  const { finisher, folder, defaultFolder, findMediaTools, requestStop, log } = given;
  let active: RecordingSession | undefined;
  let opening: Promise<unknown> | undefined;
  let closing: Promise<unknown> | undefined;
  let quitting: Promise<void> | undefined;
  let onStopped = () => {};
  /** By the page's start time. A page that has lost the answer asks again. */
  let ended: { startedAt: number; end: Promise<RecordingEnd> } | undefined;
  const finishing = new Set<Promise<unknown>>();

  const track = <Result>(work: Promise<Result>): Promise<Result> => {
    finishing.add(work);
    return work.finally(() => finishing.delete(work));
  };

  const open = async (request: RecordingRequest): Promise<RecordingStart> => {
    const place = folder();
    if (!place) return { ok: false, needsFolder: true, message: 'No recording folder is set.' };
    const format = request.format?.toLowerCase() === 'webm' ? 'webm' : 'mp4';
    if (format === 'mp4' && !findMediaTools()) return { ok: false, message: TOOLS_MISSING };
    await mkdir(place, { recursive: true });
    const { blocks, bavail, bsize } = await statfs(place);
    if (blocks > 0 && bavail * bsize < LEAST_ROOM_BYTES) return { ok: false, message: DISK_FULL };

    const name = safeFileName(request.fileName || `VarNelo-recording-${Date.now()}`);
    const fileName = name.toLowerCase().endsWith(`.${format}`) ? name : `${name}.${format}`;
    const filePath = uniqueRecordingFilePath(place, fileName, format);
    const partPath = recordingPartPath(filePath, format);
    const metadata = normalizeRecordingMetadata(request.metadata);
    const part = await openPartFile(partPath, (problem) =>
      log.error('file', `recording stream error: ${messageOf(problem)}`),
    );
    active = { filePath, partPath, format, metadata, startedAt: Date.now(), part };
    finisher.begin(active);
    log.info('recording', 'local recording started (recoverable media tap)');
    return { ok: true, filePath, startedAt: active.startedAt };
  };

  const start = async (request: RecordingRequest): Promise<RecordingStart> => {
    if (active || opening) return { ok: false, message: 'A recording is already in progress.' };
    const opened = open(request).catch((error): RecordingStart => {
      const message = reasonOf(error, 'Unable to start recording.');
      log.error('file', `failed to start recording: ${message}`);
      return { ok: false, message };
    });
    opening = opened;
    return opened.finally(() => {
      opening = undefined;
    });
  };

  const append = (chunk: Uint8Array): Result => {
    if (!active) return { ok: false, message: 'No active recording.' };
    if (chunk instanceof Uint8Array && chunk.length > 0) active.part.append(chunk);
    const problem = active.part.problem();
    return problem ? { ok: false, message: reasonOf(problem, 'The file takes no more.') } : { ok: true };
  };

  /** Closes the part file. What only the open file still holds goes into the default folder. */
  const close = async ({ part, ...recorded }: RecordingSession) => {
    if (await part.isSafe()) return { recorded, written: part.close() };
    const filePath = uniqueRecordingFilePath(defaultFolder, basename(recorded.filePath), recorded.format);
    const rescued = { ...recorded, filePath, partPath: recordingPartPath(filePath, recorded.format) };
    finisher.begin(rescued);
    const copy = async () => {
      try {
        const bytes = await part.closeInto(rescued.partPath);
        finisher.forget(recorded.filePath);
        log.warn('recording', `the recording was copied to ${rescued.partPath}`);
        return bytes;
      } finally {
        finisher.letGo(recorded.filePath);
      }
    };
    return { recorded: rescued, written: copy() };
  };

  const stop = async ({ startedAt = Number.NaN }: { startedAt?: number }): Promise<RecordingEnd> => {
    if (ended?.startedAt === startedAt) return ended.end;
    // A page that has lost the answer to its start ends what it cannot name.
    if (opening) await opening;
    if (!active) return { ok: false, message: 'No active recording.' };
    const session = active;
    active = undefined;
    const stoppedAt = Date.now();
    const isCredible = startedAt >= session.startedAt - EARLIER_START_MS && startedAt <= stoppedAt;
    const finish = async () => {
      const { recorded, written } = await close(session);
      return finisher.finish({ ...recorded, ...(isCredible && { startedAt }), stoppedAt }, written);
    };
    const end = track(finish());
    ended = { startedAt, end };
    onStopped();
    return end;
  };

  const closeUnfinished = async () => {
    await opening;
    if (!active) return;
    const session = active;
    active = undefined;
    const { recorded, written } = await close(session);
    try {
      await written;
      log.info('recording', `recording shutdown preserved recoverable media at ${recorded.partPath}`);
    } catch (error) {
      log.error('file', `recording shutdown failed: ${messageOf(error)}`);
    }
    finisher.letGo(recorded.filePath);
  };

  /** For a page that is gone: its file is closed as it is, and the next page has it finished. */
  const abandon = () => {
    closing = Promise.all([closing, closeUnfinished()]);
    return closing;
  };

  const endForQuit = async () => {
    const limit = sleep(QUIT_WITHIN_MS, undefined, { ref: false });
    if (active) {
      const stopped = new Promise<void>((resolve) => {
        onStopped = resolve;
      });
      requestStop();
      await Promise.race([stopped, limit]);
    }
    await Promise.race([Promise.allSettled(finishing), limit]);
    finisher.abort();
    await Promise.allSettled([abandon(), ...finishing]);
  };

  return {
    start,
    append,
    stop,
    abandon,
    finishInterrupted: async () => {
      await closing;
      return track(finisher.finishInterrupted());
    },
    /** What cannot be finished in time stays a part file for the next start. */
    shutdown: () => {
      quitting ??= endForQuit();
      return quitting;
    },
  };
};
