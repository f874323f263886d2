import type { Result } from '../../../bridge/declaration';

type Listeners = {
  onWritten: (bytes: number) => void;
  /** Called once: the disk takes no more, or a chunk did not reach the host. */
  onProblem: (reason: string) => void;
};

/**
 * Sends the chunks of one recording to the host. After a lost chunk it stops: the rest of the file would be unreadable.
 */
export const createChunkSender = (
  append: (chunk: Uint8Array) => Promise<Result>,
  { onWritten, onProblem }: Listeners,
) => {
  let problem = '';
  let isCut = false;
  const fail = (reason: string) => {
    if (problem) return;
    problem = reason;
    onProblem(reason);
  };
  return {
    send: (chunk: Uint8Array) => {
      if (isCut) return;
      append(chunk).then(
        (answer) => (answer.ok ? onWritten(chunk.length) : fail(answer.message)),
        () => {
          isCut = true;
          fail('Part of the recording was lost before it reached the disk.');
        },
      );
    },
    problem: () => problem,
  };
};
export type ChunkSender = ReturnType<typeof createChunkSender>;
