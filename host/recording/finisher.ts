import { stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { RecordingEnd } from '../../bridge/media/recording';
import { messageOf } from '../../bridge/reading';
import { reasonOf } from '../files/failures';
import { flushFolderInBackground } from '../files/writing';
import { discard, fileExists, recordingPartPath } from './fileNames';
import { type Finalizing, finalizeMp4Recording } from './finalize/finalize';
import { cutTornIndex, hasPicture } from './finalize/mp4Boxes';
import { type Recorded, wallClockSeconds } from './finalize/remux';
import type { Journal, Unfinished } from './journal';
import { disappearedFrom } from './partFile';
import { obstacleIn } from './recordingFolder';

/**
 * After this many failures, a file is left alone and no longer mentioned. Before that, a retry can help, for example
 * once FFmpeg has been installed.
 */
const MOST_FAILURES = 3;
/** For three months, each start looks for a missing file. */
const SOUGHT_FOR_MS = 90 * 24 * 3600 * 1000;

/** A longer recording is worth keeping for its sound, even without a picture. */
const PICTURE_WITHIN_SECONDS = 5;

type Given = Omit<Finalizing, 'stop'> & { journal: Journal; account: () => string | undefined };

/** Why a file cannot be finished now, whatever it holds: its disk is away or takes nothing. Empty if it can be tried. */
const obstacleTo = async (partPath: string): Promise<string> => {
  const folder = dirname(partPath);
  const part = await stat(partPath).catch(() => undefined);
  // The finished file is a copy.
  return part ? obstacleIn({ path: folder, mayBeMade: false }, part.size) : disappearedFrom(folder);
};

/** Finishes part files: those of recordings that have just stopped, and those that were left behind. */
export const createFinisher = ({ journal, account, findMediaTools, log }: Given) => {
  const quitting = new AbortController();
  /** The final paths of files that this run is recording or finishing. They are not leftovers. */
  const inHand = new Set<string>();
  /** What stood in the way when this run last failed to finish a file; empty if the file itself is at fault. */
  const told = new Map<string, string>();
  /** Each operator has to be told. */
  const toldKey = (filePath: string) => `${account()} ${filePath}`;

  const mend = async ({ partPath, format }: Recorded) => {
    if (format === 'mp4') await cutTornIndex(partPath).catch(() => {});
  };

  /**
   * Deletes a recording that stopped before its first picture, and returns whether it did. A file that cannot be read
   * is kept.
   */
  const dropEmpty = async (recorded: Recorded): Promise<boolean> => {
    const { filePath, partPath, format } = recorded;
    const part = await stat(partPath).catch(() => undefined);
    if (!part) return false;
    const mayLackPicture = format === 'mp4' && wallClockSeconds(recorded) < PICTURE_WITHIN_SECONDS;
    if (part.size > 0 && !(mayLackPicture && !(await hasPicture(partPath).catch(() => true)))) return false;
    await discard(partPath);
    journal.forget(filePath);
    return true;
  };

  const explain = async ({ filePath, partPath }: Recorded, error: unknown) => {
    if (quitting.signal.aborted) {
      log.info('recording', `recording shutdown preserved recoverable media at ${partPath}`);
      return { message: 'Studio finishes the recording the next time you open it.' };
    }
    log.error('file', `failed to finalize recording: ${messageOf(error)}`);
    const obstacle = await obstacleTo(partPath);
    told.set(toldKey(filePath), obstacle);
    if (!obstacle) return { message: reasonOf(error, 'Unable to finalize recording.') };
    const later = `Studio finishes ${basename(filePath)} later, when its disk is there and has room for it.`;
    return { message: `${obstacle} ${later}`, isPostponed: true } as const;
  };

  /** `written` resolves when the part file is closed. */
  const finish = async (recorded: Recorded, written?: Promise<void>): Promise<RecordingEnd> => {
    const { filePath, partPath } = recorded;
    try {
      await written;
      if (await dropEmpty(recorded)) return { ok: false, message: 'Recording data is empty.' };
      // A copy that does not fit would fill the disk first, and end a recording that has begun on it meanwhile.
      const obstacle = await obstacleTo(partPath);
      if (obstacle) throw new Error(obstacle);
      const finished = await finalizeMp4Recording(recorded, { findMediaTools, log, stop: quitting.signal });
      // The operator may unplug the disk as soon as the file is reported.
      await flushFolderInBackground(dirname(finished.filePath));
      journal.forget(filePath);
      log.info('recording', 'local recording finalized with a zero-based media timeline and verified metadata');
      return finished;
    } catch (error) {
      const { message, ...more } = await explain(recorded, error);
      if (!(await fileExists(partPath))) return { ok: false, message, filePath, ...more };
      await mend(recorded);
      const kept = `${message} The recoverable media was kept at ${partPath}`;
      return { ok: false, message: kept, filePath, recoverablePath: partPath, ...more };
    } finally {
      inHand.delete(filePath);
    }
  };

  const finishLeftover = async (entry: Unfinished): Promise<RecordingEnd | undefined> => {
    const partPath = recordingPartPath(entry.filePath, entry.format);
    const part = await stat(partPath).catch(() => undefined);
    if (!part) {
      // Its disk may only be unplugged, even if an empty folder is in its place.
      if (Date.now() - entry.startedAt > SOUGHT_FOR_MS) journal.forget(entry.filePath);
      return undefined;
    }
    // The operator knows, and nothing has changed.
    if (told.get(toldKey(entry.filePath)) === (await obstacleTo(partPath))) return undefined;
    const recorded = { ...entry, partPath, stoppedAt: part.mtimeMs };
    await mend(recorded);
    // The operator never saw this recording start, so its loss is not reported.
    if (await dropEmpty(recorded)) return undefined;
    const end = await finish(recorded);
    // A disk can be emptied or plugged in at any time, so that does not count as a failure.
    if (end.ok || end.isPostponed || quitting.signal.aborted) return end;
    const failures = entry.failures + 1;
    if (failures < MOST_FAILURES) journal.note({ ...entry, failures });
    else journal.forget(entry.filePath);
    return end;
  };

  return {
    /** From now on, the next start finishes this recording after a crash. */
    begin: ({ filePath, format, startedAt, metadata }: Omit<Unfinished, 'account' | 'failures'>) => {
      inHand.add(filePath);
      journal.note({ filePath, format, startedAt, metadata, account: account(), failures: 0 });
    },
    finish,
    /** The file has been copied elsewhere, so the one in the old place no longer matters. */
    forget: journal.forget,
    /** Leaves a closed part file for the next `finishInterrupted`. */
    letGo: (filePath: string) => inHand.delete(filePath),
    /** Finishes the recordings of all accounts, and gives those of the signed-in one. */
    finishInterrupted: async (): Promise<RecordingEnd[]> => {
      const isOwn = (entry: Unfinished) => !entry.account || entry.account === account();
      const left = journal
        .list()
        .filter((entry) => !inHand.has(entry.filePath) && (isOwn(entry) || !entry.finished))
        // The signed-in operator waits for theirs.
        .sort((one, other) => Number(isOwn(other)) - Number(isOwn(one)));
      for (const { filePath } of left) inHand.add(filePath);
      const ends: RecordingEnd[] = [];
      for (const entry of left) {
        const end = entry.finished ?? (await finishLeftover(entry));
        if (isOwn(entry)) {
          if (entry.finished) journal.forget(entry.filePath);
          if (end) ends.push(end);
        } else if (end && !journal.list().some(({ filePath }) => filePath === entry.filePath))
          // It is finished or given up, and its own account has to hear of that.
          journal.note({ ...entry, finished: end });
        inHand.delete(entry.filePath);
      }
      return ends;
    },
    /** Stops all work on files. The part files stay. */
    abort: () => quitting.abort(),
  };
};
export type Finisher = ReturnType<typeof createFinisher>;
