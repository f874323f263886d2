import type { Writable } from 'node:stream';

/** Bytes on their way to FFmpeg, which reads them when it has time for more. */
export const createPipe = (stream: Writable, now: () => number) => {
  /** When each piece was written that FFmpeg has not taken yet. */
  const waiting: number[] = [];
  let isFailed = false;
  stream.on('error', () => {
    // It has ended; its end says why.
    isFailed = true;
  });

  return {
    isWritable: () => stream.writable && !isFailed,
    write: (bytes: Uint8Array) => {
      waiting.push(now());
      stream.write(bytes, () => waiting.shift());
    },
    queuedBytes: () => stream.writableLength,
    /** For how long the oldest piece has been waiting. */
    behindMs: () => now() - (waiting[0] ?? now()),
    isFull: () => stream.writableNeedDrain,
    /** False when FFmpeg has not taken everything within this time. */
    drained: (withinMs: number): Promise<boolean> => {
      if (!stream.writableNeedDrain) return Promise.resolve(true);
      return new Promise((resolve) => {
        const finish = () => {
          clearTimeout(timer);
          stream.off('drain', finish).off('close', finish);
          resolve(!stream.writableNeedDrain && stream.writable);
        };
        const timer = setTimeout(finish, withinMs);
        stream.on('drain', finish).on('close', finish);
      });
    },
    end: () => {
      if (stream.writable) stream.end();
    },
  };
};
export type Pipe = ReturnType<typeof createPipe>;
