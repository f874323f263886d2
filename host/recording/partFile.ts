import { open } from 'node:fs/promises';

/**
 * A new file that takes chunks in their order. Nobody waits for the disk; after the first failure it takes no more,
 * since whatever came behind a gap could not be read.
 */
export const openPartFile = async (path: string, onFailure: (error: unknown) => void) => {
  const file = await open(path, 'wx');
  let queue = Promise.resolve();
  let failure: unknown;
  let bytes = 0;

  const write = async (chunk: Uint8Array) => {
    try {
      if (!failure) await file.appendFile(chunk);
    } catch (error) {
      failure = error;
      onFailure(error);
    }
  };

  return {
    append: (chunk: Uint8Array) => {
      bytes += chunk.length;
      queue = queue.then(() => write(chunk));
    },
    /** Gives the number of bytes once all are written; fails with the first failure. */
    close: async (): Promise<number> => {
      await queue;
      await file.close();
      if (failure) throw failure;
      return bytes;
    },
  };
};
export type PartFile = Awaited<ReturnType<typeof openPartFile>>;
