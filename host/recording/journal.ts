import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RecordingEnd, RecordingFormat } from '../../bridge/media/recording';
import { messageOf } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';
import type { RecordingLog } from './failures';
import type { RecordingMetadata } from './metadata';

export type Unfinished = {
  filePath: string;
  format: RecordingFormat;
  startedAt: number;
  metadata: RecordingMetadata;
  /** Missing in entries of an earlier release. */
  account?: string;
  /** How many later starts have failed to finish it. */
  failures: number;
  /** It was finished while somebody else was signed in, and its own account has not been told yet. */
  finished?: RecordingEnd;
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
 * Lists the unfinished recordings, so that they can be found after a crash. Searching the folder instead would also
 * find part files of other programs, and would miss recordings in an earlier folder.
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
