const untilAborted = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    if (signal.aborted) resolve();
    signal.addEventListener('abort', () => resolve());
  });

/**
 * Something that may end at any moment. Whatever belongs to it ends with its signal, so a late answer has nobody to
 * reach. With a signal given, it ends with that one at the latest.
 */
export const createAttempt = (within?: AbortSignal) => {
  const ending = new AbortController();
  const signal = within ? AbortSignal.any([within, ending.signal]) : ending.signal;
  const hasEnded = untilAborted(signal);
  return {
    signal,
    hasEnded,
    /** Waits for the work, and fails instead when the attempt has ended meanwhile. */
    during: async <Value>(work: Value | Promise<Value>): Promise<Value> => {
      await Promise.race([work, hasEnded]);
      signal.throwIfAborted();
      return work;
    },
    end: (reason?: unknown) => ending.abort(reason),
  };
};
export type RunningAttempt = ReturnType<typeof createAttempt>;
