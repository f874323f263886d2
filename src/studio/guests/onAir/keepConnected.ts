import { wordsOf } from '../productionCalls';

const CONNECTS_WITHIN_MS = 25_000;
const LONGEST_PAUSE_MS = 30_000;

export type Attempt = {
  /** Aborted when the connection is over, for whatever reason: all that belongs to it ends with it. */
  signal: AbortSignal;
  lost: (reason: string) => void;
};

/** 2, 4, 8 and 16 seconds, then every 30. */
export const pauseAfterMs = (failures: number): number => Math.min(LONGEST_PAUSE_MS, 1000 * 2 ** failures);

const untilAborted = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    if (signal.aborted) resolve();
    signal.addEventListener('abort', () => resolve());
  });

type Given = {
  ended: AbortSignal;
  /** Resolves when the connection stands. */
  connect: (attempt: Attempt) => Promise<void>;
  onLost?: (reason: string) => void;
  onFailure: (problem: string, pauseMs: number, failures: number) => void;
};

/** One connection that is made again whenever it is lost. However long its server takes, it holds up no other one. */
export const keepConnected = async ({ ended, connect, onLost, onFailure }: Given): Promise<void> => {
  let failures = 0;
  // A connection that begins changes the list, by which its caller would start it again before having noted it.
  await Promise.resolve();
  while (!ended.aborted) {
    const over = new AbortController();
    const signal = AbortSignal.any([ended, over.signal]);
    const isOver = untilAborted(signal);
    const limit = setTimeout(() => over.abort(new Error('The media server does not answer.')), CONNECTS_WITHIN_MS);
    try {
      await Promise.race([
        connect({ signal, lost: (reason) => over.abort(new Error(reason)) }),
        isOver.then(() => signal.throwIfAborted()),
      ]);
      clearTimeout(limit);
      failures = 0;
      await isOver;
      if (!ended.aborted) onLost?.(wordsOf(signal.reason, 'lost'));
    } catch (failure) {
      clearTimeout(limit);
      over.abort(failure);
      if (ended.aborted) return;
      failures += 1;
      const pauseMs = pauseAfterMs(failures);
      onFailure(wordsOf(failure, 'unknown'), pauseMs, failures);
      await Promise.race([new Promise((resolve) => setTimeout(resolve, pauseMs)), untilAborted(ended)]);
    }
  }
};
