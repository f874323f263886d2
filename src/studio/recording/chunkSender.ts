import type { Result } from '../../../bridge/declaration';

type Listeners = {
  onWritten: (bytes: number) => void;
  /** Once: the file cannot go on. */
  onProblem: (text: string) => void;
};

/** Brings the chunks of one recording to the host. Behind one that got lost nothing could be read, so none follows it. */
export const createChunkSender = (
  append: (chunk: Uint8Array) => Promise<Result>,
  { onWritten, onProblem }: Listeners,
) => {
  let problem = '';
  let isCut = false;
  const fail = (text: string) => {
    if (problem) return;
    problem = text;
    onProblem(text);
  };
  return {
    send: (chunk: Uint8Array) => {
      if (isCut) return;
      append(chunk).then(
        (answer) => (answer.ok ? onWritten(chunk.length) : fail(answer.message)),
        () => {
          isCut = true;
          fail('A piece of the recording got lost on its way to the disk.');
        },
      );
    },
    problem: () => problem,
  };
};
export type ChunkSender = ReturnType<typeof createChunkSender>;
