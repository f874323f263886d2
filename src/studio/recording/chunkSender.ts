import type { Result } from '../../../bridge/declaration';

type Listeners = {
  onWritten: (bytes: number) => void;
  /** The disk takes no more. This or `onLost` is called, once. */
  onRefused: (reason: string) => void;
  /** A chunk did not reach the host. */
  onLost: (reason: string) => void;
};

/**
 * Sends the chunks of one recording to the host. After a lost chunk it stops: the rest of the file would be unreadable.
 */
export const createChunkSender = (
  append: (chunk: Uint8Array) => Promise<Result>,
  { onWritten, onRefused, onLost }: Listeners,
) => {
  let problem = '';
  let isCut = false;
  const fail = (text: string, tell: (reason: string) => void) => {
    if (problem) return;
    problem = text;
    tell(text);
  };
  return {
    send: (chunk: Uint8Array) => {
      if (isCut) return;
      append(chunk).then(
        (answer) => (answer.ok ? onWritten(chunk.length) : fail(answer.message, onRefused)),
        () => {
          isCut = true;
          fail('Part of the recording was lost before it reached the disk.', onLost);
        },
      );
    },
    problem: () => problem,
  };
};
export type ChunkSender = ReturnType<typeof createChunkSender>;
