import { createWriteStream } from 'node:fs';
import { mkdir, open, stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';

const FAT = 0x4d44;
/** FAT does not support files of 4 GB. The finished file must fit, too, and can be a little larger than this one. */
const LARGEST_ON_FAT_BYTES = 3_800_000_000;

/** A new file to which pieces are appended. */
export const openPartFile = async (path: string) => {
  const file = await open(path, 'wx+');
  const { ino, dev } = await file.stat({ bigint: true });
  const disk = await statfs(path);
  const largestBytes = disk.type === FAT ? LARGEST_ON_FAT_BYTES : Infinity;
  let bytes = 0;

  return {
    folder: dirname(path),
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
    /**
     * False when the file has been removed, renamed or unmounted. Only this process can still read it, and only until
     * it is closed.
     */
    isInPlace: async (): Promise<boolean> => {
      const found = await stat(path, { bigint: true }).catch(() => undefined);
      return found?.ino === ino && found.dev === dev;
    },
    /** Returns the number of bytes. */
    close: async (): Promise<number> => {
      await file.close();
      return bytes;
    },
    /** Copies the content to another file, and then closes this one. */
    closeInto: async (refuge: string): Promise<number> => {
      try {
        await mkdir(dirname(refuge), { recursive: true });
        await pipeline(
          file.createReadStream({ start: 0, autoClose: false }),
          createWriteStream(refuge, { flags: 'wx', flush: true }),
        );
        return (await stat(refuge)).size;
      } finally {
        await file.close().catch(() => {});
      }
    },
  };
};
export type PartFile = Awaited<ReturnType<typeof openPartFile>>;
