type CancelReason = 'cancelled' | 'superseded';

/** Somebody wanted it so: whoever waits for the attempt ends without a word. */
export class CancelledLoginError extends Error {
  readonly cancelled = true;

  constructor(reason: CancelReason = 'cancelled') {
    super(reason === 'superseded' ? 'This sign-in was replaced by a newer one.' : 'The sign-in was cancelled.');
  }
}
export const isCancelledLogin = (failure: unknown): boolean => failure instanceof CancelledLoginError;

/**
 * The one sign-in or connection that may wait for the system's browser. Nobody can see a tab being closed, so whoever
 * takes the slot ends the attempt before: everything that this one had begun ends with its signal.
 */
export const createBrowserSlot = () => {
  let current: AbortController | undefined;
  /** True when there was one. */
  const cancel = (reason: CancelReason = 'cancelled'): boolean => {
    const ended = current;
    current = undefined;
    ended?.abort(new CancelledLoginError(reason));
    return ended !== undefined;
  };
  return {
    cancel,
    /** Carries out an attempt that holds the slot. Its outcome counts only while nobody has ended it. */
    hold: async <Value>(attempt: (signal: AbortSignal) => Promise<Value>): Promise<Value> => {
      cancel('superseded');
      const own = new AbortController();
      current = own;
      const { signal } = own;
      try {
        const value = await attempt(signal);
        signal.throwIfAborted();
        return value;
      } catch (failure) {
        signal.throwIfAborted();
        throw failure;
      } finally {
        if (current === own) current = undefined;
      }
    },
  };
};
export type BrowserSlot = ReturnType<typeof createBrowserSlot>;
