import type { Writable } from 'node:stream';

/** Writes bytes to FFmpeg, which reads them when it is ready. */
export const createPipe = (stream: Writable, now: () => number) => {
  /** When each piece was written that FFmpeg has not read yet. */
  const waiting: number[] = [];
  let isFailed = false;
  stream.on('error', () => {
    // FFmpeg has ended. The reason is reported with its end.
    isFailed = true;
  });

  return {
    isWritable: () => stream.writable && !isFailed,
    write: (bytes: Uint8Array) => {
      waiting.push(now());
      stream.write(bytes, () => waiting.shift());
    },
    queuedBytes: () => stream.writableLength,
    /** How long the oldest piece has been waiting. */
    behindMs: () => now() - (waiting[0] ?? now()),
    isFull: () => stream.writableNeedDrain,
    /** False when FFmpeg has not read everything within this time. */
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
