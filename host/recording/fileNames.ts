import { closeSync, existsSync, openSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, extname } from 'node:path';
import type { RecordingFormat } from '../../bridge/recording';
import { uniqueFilePath } from '../files/writing';

const withoutExtension = (path: string): string => path.slice(0, path.length - extname(path).length);

/** Takes the bytes while they come, and plays as it is: "show.part.mp4". */
export const recordingPartPath = (filePath: string, format: RecordingFormat): string =>
  `${withoutExtension(filePath)}.part.${format}`;

/** What earlier releases have called it. */
const legacyRecordingPartPath = (filePath: string): string => `${withoutExtension(filePath)}.part.fmp4`;

/** The finished file until it has passed its checks: "show.finalizing.mp4". */
export const recordingFinalizingPath = (filePath: string): string =>
  `${withoutExtension(filePath)}.finalizing${extname(filePath)}`;

export const isUnfinishedName = (name: string): boolean => name.includes('.part.') || name.includes('.finalizing.');

/** A page proposes a name, never a place. */
export const safeFileName = (name: string): string => name.replace(/[^\w.-]+/g, '-');

/** A name that neither a finished file nor an unfinished one has. */
export const uniqueRecordingFilePath = (folder: string, fileName: string, format: RecordingFormat): string => {
  for (let number = 0; ; number++) {
    const name = number === 0 ? fileName : `${withoutExtension(fileName)}-${number}${extname(fileName)}`;
    const path = uniqueFilePath(folder, name);
    const companions = [recordingPartPath(path, format), recordingFinalizingPath(path)];
    if (format === 'mp4') companions.push(legacyRecordingPartPath(path));
    if (!companions.some(existsSync)) return path;
  }
};

/** A file that cannot be deleted spoils nothing. */
export const discard = (path: string): void => {
  try {
    rmSync(path, { force: true });
  } catch {
    // It stays, and the next file gets another name.
  }
};

/**
 * Gives a file its final name, or the next free one when somebody has taken it since the start. Renaming replaces
 * whatever is there, so the name is claimed first; a hard link would do both, but memory cards and sticks have none.
 */
export const moveToFreeName = (from: string, wanted: string, format: RecordingFormat): string => {
  const path = existsSync(wanted) ? uniqueRecordingFilePath(dirname(wanted), basename(wanted), format) : wanted;
  closeSync(openSync(path, 'wx'));
  try {
    renameSync(from, path);
  } catch (error) {
    discard(path);
    throw error;
  }
  return path;
};
