import { access, open, rename, rm } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import type { RecordingFormat } from '../../bridge/media/recording';

const withoutExtension = (path: string): string => path.slice(0, path.length - extname(path).length);

/** The file that receives the recording. It can be played as it is: "show.part.mp4". */
export const recordingPartPath = (filePath: string, format: RecordingFormat): string =>
  `${withoutExtension(filePath)}.part.${format}`;

/** The name that earlier releases used. */
const legacyRecordingPartPath = (filePath: string): string => `${withoutExtension(filePath)}.part.fmp4`;

/** The finished file, until it has passed its checks: "show.finalizing.mp4". */
export const recordingFinalizingPath = (filePath: string): string =>
  `${withoutExtension(filePath)}.finalizing${extname(filePath)}`;

export const isUnfinishedName = (name: string): boolean => name.includes('.part.') || name.includes('.finalizing.');

/** The page chooses a recording's name, but not its folder. `writer.ts` only has a name in reserve. */
export const safeFileName = (name: string): string => name.replace(/[^\w.-]+/g, '-');

/** Asynchronous, because a recording may be on a disk that has stopped responding. The host must not wait for it. */
export const fileExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

/** Finds a recording by its final name or that of its part file: it may have been finished since a notice named it. */
export const findRecording = async (path: string): Promise<string | undefined> => {
  for (const name of [path, recordingPartPath(path, 'mp4'), path.replace(/\.part(?=\.\w+$)/, '')])
    if (await fileExists(name)) return name;
  return undefined;
};

const areFree = async (paths: string[]): Promise<boolean> => {
  for (const path of paths) if (await fileExists(path)) return false;
  return true;
};

/** Returns a name that is not used by any finished or unfinished file. */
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

/** A file that cannot be deleted does no harm: the next one gets another name. */
export const discard = (path: string): Promise<void> => rm(path, { force: true }).catch(() => {});

/**
 * Gives a file its final name, or the next free one if another file has taken that name meanwhile. Renaming would
 * replace an existing file, so the name is reserved first. A hard link could do both at once, but memory cards and USB
 * sticks do not support links.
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
