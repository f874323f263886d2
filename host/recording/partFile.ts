import { createWriteStream } from 'node:fs';
import { mkdir, open, stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';

const FAT = 0x4d44;
/** FAT takes no file of 4 GB. The finished file can be a little larger than this one, and has to fit there, too. */
const LARGEST_ON_FAT_BYTES = 3_800_000_000;

/** A new file that takes pieces one after the other. */
export const openPartFile = async (path: string) => {
  const file = await open(path, 'wx+');
  const { ino, dev } = await file.stat({ bigint: true });
  const disk = await statfs(path);
  const largestBytes = disk.type === FAT ? LARGEST_ON_FAT_BYTES : Infinity;
  let bytes = 0;

  return {
    folder: dirname(path),
    takes: (piece: Uint8Array): boolean => bytes + piece.length <= largestBytes,
    /** A piece that does not fit leaves nothing: half of it could not be read. */
    write: async (piece: Uint8Array): Promise<void> => {
      try {
        await file.appendFile(piece);
        bytes += piece.length;
      } catch (error) {
        await file.truncate(bytes).catch(() => {});
        throw error;
      }
    },
    /** A power cut takes whatever the system has not written yet, and that can be a minute. */
    flush: () => file.datasync(),
    /** A file that somebody has removed, renamed or unmounted is left to this process alone, and to nobody when it is closed. */
    isInPlace: async (): Promise<boolean> => {
      const found = await stat(path, { bigint: true }).catch(() => undefined);
      return found?.ino === ino && found.dev === dev;
    },
    /** Gives the number of bytes. */
    close: async (): Promise<number> => {
      await file.close();
      return bytes;
    },
    /** Closes it after all that it still holds has been copied. */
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
