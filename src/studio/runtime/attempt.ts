const untilAborted = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    if (signal.aborted) resolve();
    signal.addEventListener('abort', () => resolve());
  });

/**
 * A task that may be cancelled at any moment. Everything that belongs to it listens to its signal, so a late answer
 * changes nothing. It also ends with the signal `within`, if one is given.
 */
export const createAttempt = (within?: AbortSignal) => {
  const ending = new AbortController();
  const signal = within ? AbortSignal.any([within, ending.signal]) : ending.signal;
  const hasEnded = untilAborted(signal);
  return {
    signal,
    hasEnded,
    /** Waits for the work, and throws if the attempt has ended meanwhile. */
    during: async <Value>(work: Value | Promise<Value>): Promise<Value> => {
      await Promise.race([work, hasEnded]);
      signal.throwIfAborted();
      return work;
    },
    end: (reason?: unknown) => ending.abort(reason),
  };
};
export type RunningAttempt = ReturnType<typeof createAttempt>;
