import { access, open, rename, rm } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import type { RecordingFormat } from '../../bridge/media/recording';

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

/** Recordings go to any disk, also to one that has stopped answering: the host asks it nothing that it has to wait for. */
export const fileExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

const areFree = async (paths: string[]): Promise<boolean> => {
  for (const path of paths) if (await fileExists(path)) return false;
  return true;
};

/** A name that neither a finished file nor an unfinished one has. */
export const uniqueRecordingFilePath = async (
  folder: string,
  fileName: string,
  format: RecordingFormat,
): Promise<string> => {
  for (let number = 0; ; number++) {
    const name = number === 0 ? fileName : `${withoutExtension(fileName)}-${number}${extname(fileName)}`;
    const path = join(folder, name);
    const companions = [recordingPartPath(path, format), recordingFinalizingPath(path)];
    if (format === 'mp4') companions.push(legacyRecordingPartPath(path));
    if (await areFree([path, ...companions])) return path;
  }
};

/** A file that cannot be deleted spoils nothing: it stays, and the next file gets another name. */
export const discard = (path: string): Promise<void> => rm(path, { force: true }).catch(() => {});

/**
 * Gives a file its final name, or the next free one when somebody has taken it since the start. Renaming replaces
 * whatever is there, so the name is claimed first; a hard link would do both, but memory cards and sticks have none.
 */
export const moveToFreeName = async (from: string, wanted: string, format: RecordingFormat): Promise<string> => {
  const isTaken = await fileExists(wanted);
  const path = isTaken ? await uniqueRecordingFilePath(dirname(wanted), basename(wanted), format) : wanted;
  await (await open(path, 'wx')).close();
  try {
    await rename(from, path);
  } catch (error) {
    await discard(path);
    throw error;
  }
  return path;
};
