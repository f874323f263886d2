type CancelReason = 'cancelled' | 'superseded';

/** The operator or a newer sign-in ended the attempt on purpose, so no error is shown. */
export class CancelledLoginError extends Error {
  readonly cancelled = true;

  constructor(reason: CancelReason = 'cancelled') {
    super(reason === 'superseded' ? 'This sign-in was replaced by a newer one.' : 'The sign-in was cancelled.');
  }
}
export const isCancelledLogin = (failure: unknown): boolean => failure instanceof CancelledLoginError;

/**
 * Allows one sign-in or connection at a time to wait for the browser. The Studio cannot see when a browser tab is
 * closed. So a new attempt ends the previous one, and its signal stops everything that it had started.
 */
export const createBrowserSlot = () => {
  let current: AbortController | undefined;
  /** True when an attempt was waiting. */
  const cancel = (reason: CancelReason = 'cancelled'): boolean => {
    const ended = current;
    current = undefined;
    ended?.abort(new CancelledLoginError(reason));
    return ended !== undefined;
  };
  return {
    cancel,
    /** Runs an attempt. Its result counts only if nobody has ended it meanwhile. */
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
