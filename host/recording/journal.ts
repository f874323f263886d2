import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RecordingFormat } from '../../bridge/media/recording';
import { messageOf } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';
import type { RecordingLog } from './failures';
import type { RecordingMetadata } from './metadata';

export type Unfinished = {
  filePath: string;
  format: RecordingFormat;
  startedAt: number;
  metadata: RecordingMetadata;
  /** Missing in what an earlier release has noted. */
  account?: string | undefined;
  /** Later starts that could not finish it. */
  failures: number;
};

const isEntry = (value: Partial<Unfinished> | null): boolean =>
  typeof value?.filePath === 'string' &&
  (value.format === 'mp4' || value.format === 'webm') &&
  Number.isFinite(value.startedAt) &&
  Number.isFinite(value.failures) &&
  typeof value.metadata === 'object';

const readEntries = (file: string): Unfinished[] => {
  try {
    return JSON.parse(readFileSync(file, 'utf8')).filter(isEntry);
  } catch {
    return [];
  }
};

/**
 * The recordings that have begun and are not finished, kept beyond a crash. Searching the folder instead would also find
 * the part files of other programs, and miss those in a folder that was chosen earlier.
 */
export const createJournal = (profileFolder: string, log: RecordingLog) => {
  const file = join(profileFolder, 'unfinished-recordings.json');
  const entries = new Map(readEntries(file).map((entry) => [entry.filePath, entry]));
  const save = () => {
    try {
      writeFileAtomically(file, JSON.stringify([...entries.values()], null, 2));
    } catch (error) {
      log.warn('file', `the list of unfinished recordings could not be written: ${messageOf(error)}`);
    }
  };
  return {
    list: () => [...entries.values()],
    note: (entry: Unfinished) => {
      entries.set(entry.filePath, entry);
      save();
    },
    forget: (filePath: string) => {
      if (entries.delete(filePath)) save();
    },
  };
};
export type Journal = ReturnType<typeof createJournal>;
