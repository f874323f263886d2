import { createWriteStream } from 'node:fs';
import { mkdir, open, stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { codeOf } from '../files/failures';
import { hasRoom, LEFT_FREE_BYTES, TOO_LITTLE_ROOM } from './recordingFolder';

const FAT = 0x4d44;
/** FAT does not support files of 4 GB. The finished file must fit, too, and can be a little larger than this one. */
const LARGEST_ON_FAT_BYTES = 3_800_000_000;

export const disappearedFrom = (folder: string): string => `The recording has disappeared from ${folder}.`;

/** The disk that a path leads to now, even if the end of the path is missing. */
const diskAt = async (path: string): Promise<bigint> => {
  try {
    return (await stat(path, { bigint: true })).dev;
  } catch (error) {
    if (!['ENOENT', 'ENOTDIR'].includes(codeOf(error))) throw error;
    return diskAt(dirname(path));
  }
};

/** A new file to which pieces are appended. */
export const openPartFile = async (path: string) => {
  const file = await open(path, 'wx+');
  const { ino, dev } = await file.stat({ bigint: true });
  const disk = await statfs(path);
  const largestBytes = disk.type === FAT ? LARGEST_ON_FAT_BYTES : Infinity;
  let bytes = 0;

  const isInPlace = async (): Promise<boolean> => {
    const found = await stat(path, { bigint: true }).catch(() => undefined);
    return found?.ino === ino && found.dev === dev;
  };

  return {
    takes: (piece: Uint8Array): boolean => bytes + piece.length <= largestBytes,
    /** If a piece does not fit, none of it is kept, because half a piece could not be read. */
    write: async (piece: Uint8Array): Promise<void> => {
      try {
        await file.appendFile(piece);
        bytes += piece.length;
      } catch (error) {
        await file.truncate(bytes).catch(() => {});
        throw error;
      }
    },
    /** Otherwise a power cut could lose up to a minute that the system has not written yet. */
    flush: () => file.datasync(),
    /** Why the recording has to go on in another file, although this one has taken everything. Empty if it can stay. */
    obstacle: async (): Promise<string> => {
      if (!(await isInPlace())) return disappearedFrom(dirname(path));
      return (await hasRoom(path, LEFT_FREE_BYTES).catch(() => true)) ? '' : TOO_LITTLE_ROOM;
    },
    /**
     * Whether the file was removed or renamed. Then only this process can still read it, and only until it is closed.
     * If its disk is away, the file is still on it.
     */
    isRemoved: async (): Promise<boolean> =>
      !(await isInPlace()) && (await diskAt(path).catch(() => undefined)) === dev,
    close: () => file.close(),
    /** Copies the content to another file, and then closes this one. */
    closeInto: async (refuge: string): Promise<void> => {
      try {
        await mkdir(dirname(refuge), { recursive: true });
        await pipeline(
          file.createReadStream({ start: 0, autoClose: false }),
          createWriteStream(refuge, { flags: 'wx', flush: true }),
        );
      } finally {
        await file.close().catch(() => {});
      }
    },
  };
};
export type PartFile = Awaited<ReturnType<typeof openPartFile>>;
