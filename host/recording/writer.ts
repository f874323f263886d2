import { basename, dirname } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Result } from '../../bridge/declaration';
import type {
  RecordingEnd,
  RecordingEnds,
  RecordingFormat,
  RecordingRequest,
  RecordingStart,
} from '../../bridge/media/recording';
import { messageOf } from '../../bridge/reading';
import { reasonOf } from '../files/failures';
import { recordingPartPath, safeFileName, uniqueRecordingFilePath } from './fileNames';
import type { Finalizing } from './finalize/finalize';
import type { Recorded } from './finalize/remux';
import type { Finisher } from './finisher';
import { normalizeRecordingMetadata } from './metadata';
import { openPartFile, type PartFile } from './partFile';
import { createPieceWriter, type PieceWriter } from './pieceWriter';
import { obstacleIn, type RecordingFolder } from './recordingFolder';

/**
 * Less than the time that a closing window gets. Enough for the page's last second, and to finish a short recording.
 */
const QUIT_WITHIN_MS = 2500;
/** The page's start time is a little later than the host's. An earlier one is accepted only up to this difference. */
const EARLIER_START_MS = 1000;

const TOOLS_MISSING =
  'Recording is unavailable because its bundled media tools are missing. Update or reinstall VarNelo Studio and try again.';

const NOTHING_MORE = 'Nothing more can be written to the file.';

type RefusedFolder = { folder: string; reason: string };
/** `refused` is the chosen folder, if the recording has to go to the default one. */
type Place = { path: string; refused?: RefusedFolder };
type RecordingFile = Omit<Recorded, 'stoppedAt'> & { part: PartFile };
/** `files` is in order. All but the last have reached the largest size that their disk allows. */
type RecordingSession = { files: RecordingFile[]; startedAt: number; writer: PieceWriter };

type Given = Omit<Finalizing, 'stop'> & {
  finisher: Finisher;
  folder: () => RecordingFolder;
  defaultFolder: string;
  /** Asks the page to stop the recording in the usual way. */
  requestStop: () => void;
};

/** Writes one recording at a time into part files. An earlier one may still be being finished. */
export const createRecordingWriter = (given: Given) => {
  const { finisher, folder, defaultFolder, findMediaTools, requestStop, log } = given;
  let active: RecordingSession | undefined;
  let opening: Promise<unknown> | undefined;
  let closing: Promise<unknown> | undefined;
  let quitting: Promise<void> | undefined;
  let onStopped = () => {};
  /** The folder in which the last recording has failed. */
  let refusing: RefusedFolder | undefined;
  /**
   * The results, by the page's start time. If the page did not get the answer, it asks again, possibly during the next
   * recording.
   */
  const ended = new Map<number, Promise<RecordingEnds>>();
  const finishing = new Set<Promise<unknown>>();

  const track = <Result>(work: Promise<Result>): Promise<Result> => {
    finishing.add(work);
    return work.finally(() => finishing.delete(work));
  };

  /**
   * `refused` is tried last, by a recording that goes on: a disk that hangs takes 10 seconds to say no, and a slow one
   * says yes. Later it may be fine again.
   */
  const findPlace = async (refused?: RefusedFolder): Promise<Place> => {
    const chosen = folder();
    const places = chosen.mayBeMade ? [chosen] : [chosen, { path: defaultFolder, mayBeMade: true }];
    let reason = '';
    if (refused?.folder === chosen.path) {
      reason = refused.reason;
      places.reverse();
    }
    for (const place of places) {
      const obstacle = await obstacleIn(place);
      if (!obstacle) return { path: place.path, ...(place !== chosen && { refused: { folder: chosen.path, reason } }) };
      log.warn('recording', `no recording in ${place.path}: ${obstacle}`);
      reason ||= obstacle;
    }
    throw new Error(`${reason} Choose another folder for recordings.`);
  };

  const open = async (request: RecordingRequest): Promise<RecordingStart> => {
    const format: RecordingFormat = request.format?.toLowerCase() === 'webm' ? 'webm' : 'mp4';
    if (format === 'mp4' && !findMediaTools()) return { ok: false, message: TOOLS_MISSING };
    const { path: place, refused } = await findPlace(request.goesOn ? refusing : undefined);
    refusing = undefined;

    const name = safeFileName(request.fileName || `VarNelo-recording-${Date.now()}`);
    const fileName = name.toLowerCase().endsWith(`.${format}`) ? name : `${name}.${format}`;
    const metadata = normalizeRecordingMetadata(request.metadata);
    const files: RecordingFile[] = [];
    const openFile = async () => {
      const filePath = await uniqueRecordingFilePath(place, fileName, format);
      const partPath = recordingPartPath(filePath, format);
      const part = await openPartFile(partPath);
      const file = { filePath, partPath, format, metadata, startedAt: Date.now(), part };
      files.push(file);
      finisher.begin(file);
      return file;
    };
    const first = await openFile();
    const writer = createPieceWriter({
      format,
      first: first.part,
      openNext: async () => {
        const { filePath, part } = await openFile();
        log.info('recording', `the disk does not support a larger file; the recording continues in ${filePath}`);
        return part;
      },
      onProblem: (problem) => {
        refusing = { folder: place, reason: reasonOf(problem, NOTHING_MORE) };
        log.error('file', `recording stream error: ${messageOf(problem)}`);
      },
    });
    active = { files, startedAt: first.startedAt, writer };
    log.info('recording', 'local recording started (recoverable media tap)');
    return { ok: true, filePath: first.filePath, startedAt: first.startedAt, ...(refused && { refused }) };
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
    if (chunk instanceof Uint8Array && chunk.length > 0) active.writer.append(chunk);
    const problem = active.writer.problem();
    return problem ? { ok: false, message: reasonOf(problem, NOTHING_MORE) } : { ok: true };
  };

  /** Closes a part file. If it was removed, only the open file still has its content, which is copied first. */
  const close = async ({ part, ...recorded }: RecordingFile) => {
    if (!(await part.isRemoved())) return { recorded, written: part.close() };
    const filePath = await uniqueRecordingFilePath(defaultFolder, basename(recorded.filePath), recorded.format);
    const rescued = { ...recorded, filePath, partPath: recordingPartPath(filePath, recorded.format) };
    finisher.begin(rescued);
    const copy = async () => {
      try {
        await part.closeInto(rescued.partPath);
        finisher.forget(recorded.filePath);
        log.warn('recording', `the recording was copied to ${rescued.partPath}`);
      } finally {
        finisher.letGo(recorded.filePath);
      }
    };
    return { recorded: rescued, written: copy() };
  };

  const stop = async ({ startedAt = Number.NaN }: { startedAt?: number }): Promise<RecordingEnds> => {
    const known = ended.get(startedAt);
    if (known) return known;
    // A page that did not get the answer to its start may already stop the recording.
    if (opening) await opening;
    if (!active) return { ok: false, message: 'No active recording.' };
    const session = active;
    active = undefined;
    const stoppedAt = Date.now();
    const finish = async (): Promise<RecordingEnds> => {
      await session.writer.end();
      const { files } = session;
      const isCredible = startedAt >= session.startedAt - EARLIER_START_MS && startedAt <= stoppedAt;
      if (files[0] && isCredible) files[0].startedAt = startedAt;
      const ends: RecordingEnd[] = [];
      for (const [index, file] of files.entries()) {
        const next = files[index + 1];
        const { recorded, written } = await close(file);
        ends.push(await finisher.finish({ ...recorded, stoppedAt: next?.startedAt ?? stoppedAt }, written));
      }
      const last = ends.pop() as RecordingEnd;
      return ends.length > 0 ? { ...last, earlier: ends } : last;
    };
    const end = track(finish());
    if (!Number.isNaN(startedAt)) ended.set(startedAt, end);
    onStopped();
    return end;
  };

  const closeUnfinished = async () => {
    await opening;
    if (!active) return;
    const { files, writer } = active;
    active = undefined;
    await writer.end();
    for (const file of files) {
      const { recorded, written } = await close(file);
      try {
        await written;
        log.info('recording', `recording shutdown preserved recoverable media at ${recorded.partPath}`);
      } catch (error) {
        log.error('file', `recording shutdown failed: ${messageOf(error)}`);
      }
      finisher.letGo(recorded.filePath);
    }
  };

  /** For a page that is gone. Its file is closed as it is, and the next page has it finished. */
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
    findPlace: () => findPlace(),
    /** The folder of the running recording. */
    place: (): RecordingFolder | undefined => {
      const file = active?.files.at(-1);
      return file && { path: dirname(file.filePath), mayBeMade: false };
    },
    stop,
    abandon,
    finishInterrupted: async () => {
      await closing;
      return track(finisher.finishInterrupted());
    },
    /** Recordings that cannot be finished in time stay as part files for the next start. */
    shutdown: () => {
      quitting ??= endForQuit();
      return quitting;
    },
  };
};
export type RecordingWriter = ReturnType<typeof createRecordingWriter>;
