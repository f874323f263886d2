import { createWriteStream } from 'node:fs';
import { mkdir, open, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { isFull } from './failures';

/**
 * A new file that takes chunks in their order. Nobody waits for the disk; after the first failure it takes no more,
 * since whatever came behind a gap could not be read. `onProblem` tells once why the recording cannot go on.
 */
export const openPartFile = async (path: string, onProblem: (problem: unknown) => void) => {
  const file = await open(path, 'wx+');
  const { ino, dev } = await file.stat({ bigint: true });
  let waiting: Uint8Array[] = [];
  let writing: Promise<void> | undefined;
  let failure: unknown;
  let problem: unknown;

  const isInPlace = async () => {
    const found = await stat(path, { bigint: true }).catch(() => undefined);
    return found?.ino === ino && found.dev === dev;
  };

  const write = async (chunks: Uint8Array[]) => {
    for (const chunk of chunks) await file.appendFile(chunk);
    // A power cut takes whatever the system has not written yet, and that can be a minute.
    await file.datasync();
  };

  const writeWaiting = async () => {
    while (waiting.length > 0 && !failure) {
      const chunks = waiting;
      waiting = [];
      await write(chunks).catch((error) => {
        failure = error;
      });
      if (problem) continue;
      problem =
        failure ??
        ((await isInPlace()) ? undefined : new Error(`The recording has disappeared from ${dirname(path)}.`));
      if (problem) onProblem(problem);
    }
    writing = undefined;
  };

  return {
    append: (chunk: Uint8Array) => {
      waiting.push(chunk);
      writing ??= writeWaiting();
    },
    problem: () => problem,
    /**
     * Once all is written. A file that somebody has removed, renamed or unmounted is left to this process alone, and to
     * nobody when it is closed.
     */
    isSafe: async (): Promise<boolean> => {
      await writing;
      return (await isInPlace()) && (!failure || isFull(failure));
    },
    /** Gives the number of bytes; fails with the first failure. */
    close: async (): Promise<number> => {
      const { size } = await file.stat();
      await file.close();
      if (failure) throw failure;
      return size;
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
