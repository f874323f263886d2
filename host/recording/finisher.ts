import { stat } from 'node:fs/promises';
import type { RecordingEnd } from '../../bridge/media/recording';
import { messageOf } from '../../bridge/reading';
import { reasonOf } from '../files/failures';
import { discard, fileExists, recordingPartPath } from './fileNames';
import { type Finalizing, finalizeMp4Recording, NO_ROOM } from './finalize/finalize';
import { cutTornIndex, hasPicture } from './finalize/mp4Boxes';
import { type Recorded, wallClockSeconds } from './finalize/remux';
import type { Journal, Unfinished } from './journal';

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

/** Finishes part files: those of recordings that have just stopped, and those that an earlier run left behind. */
export const createFinisher = ({ journal, account, findMediaTools, log }: Given) => {
  const quitting = new AbortController();
  /** The final paths of files that this run is recording or finishing. They are not leftovers. */
  const inHand = new Set<string>();

  const mend = async ({ partPath, format }: Recorded) => {
    if (format === 'mp4') await cutTornIndex(partPath).catch(() => {});
  };

  /**
   * Deletes a recording that stopped before its first picture, and returns whether it did. A file that cannot be read
   * is kept.
   */
  const dropEmpty = async (recorded: Recorded, bytes: number): Promise<boolean> => {
    const { filePath, partPath, format } = recorded;
    const mayLackPicture = format === 'mp4' && wallClockSeconds(recorded) < PICTURE_WITHIN_SECONDS;
    if (bytes > 0 && !(mayLackPicture && !(await hasPicture(partPath).catch(() => true)))) return false;
    await discard(partPath);
    journal.forget(filePath);
    return true;
  };

  /** `written` resolves with the size of the part file when it is closed. */
  const finish = async (recorded: Recorded, written: Promise<number>): Promise<RecordingEnd> => {
    const { filePath, partPath } = recorded;
    try {
      if (await dropEmpty(recorded, await written)) throw new Error('Recording data is empty.');
      const finished = await finalizeMp4Recording(recorded, { findMediaTools, log, stop: quitting.signal });
      journal.forget(filePath);
      log.info('recording', 'local recording finalized with a zero-based media timeline and verified metadata');
      return finished;
    } catch (error) {
      const { aborted } = quitting.signal;
      const reason = aborted
        ? 'Studio finishes the recording the next time you open it.'
        : reasonOf(error, 'Unable to finalize recording.');
      if (aborted) log.info('recording', `recording shutdown preserved recoverable media at ${partPath}`);
      else log.error('file', `failed to finalize recording: ${messageOf(error)}`);
      if (!(await fileExists(partPath))) return { ok: false, message: reason, filePath };
      await mend(recorded);
      const message = `${reason} The recoverable media was kept at ${partPath}`;
      return { ok: false, message, filePath, recoverablePath: partPath };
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
    const recorded = { ...entry, partPath, stoppedAt: part.mtimeMs };
    await mend(recorded);
    // The operator never saw this recording start, so its loss is not reported.
    if (await dropEmpty(recorded, part.size)) return undefined;
    const end = await finish(recorded, Promise.resolve(part.size));
    // A full disk does not count as a failure, because it can be emptied at any time.
    if (end.ok || quitting.signal.aborted || end.message.startsWith(NO_ROOM)) return end;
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
