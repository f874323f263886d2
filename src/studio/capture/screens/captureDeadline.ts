export const CAPTURE_DEADLINE_MS = 15_000;
export const CAPTURE_TIMEOUT = 'Timeout starting video source';

const CANCELLED = /permission denied by user|permission dismissed|cancell?ed by the user|no source selected/i;

/** Fails if a capture takes too long. If it starts later, it is stopped. */
export const withCaptureDeadline = <Started extends { stop: () => void }>(
  capture: Promise<Started>,
  ms: number,
  onLate: (outcome: 'resolved-stopped' | 'rejected') => void,
): Promise<Started> =>
  new Promise((resolve, reject) => {
    let isLate = false;
    const timer = setTimeout(() => {
      isLate = true;
      reject(new Error(CAPTURE_TIMEOUT));
    }, ms);
    const stopLate = (started: Started) => {
      started.stop();
      onLate('resolved-stopped');
    };
    capture
      .finally(() => clearTimeout(timer))
      .then(
        (started) => (isLate ? stopLate(started) : resolve(started)),
        (error) => (isLate ? onLate('rejected') : reject(error)),
      );
  });

export const isUserCancelledCapture = (error: unknown): boolean =>
  error instanceof Error && (['NotAllowedError', 'AbortError'].includes(error.name) || CANCELLED.test(error.message));

/**
 * Allows one start at a time. `request` returns the function that releases the lock, so a late start cannot release
 * that of a newer one.
 */
export const createCaptureLock = () => {
  let holder: { freed: Promise<void> } | undefined;
  return {
    isBusy: () => holder !== undefined,
    /** Resolves when the running start is over, before anybody else can request the lock. */
    untilFree: (): Promise<void> | undefined => holder?.freed,
    request: (): (() => void) | undefined => {
      if (holder) return undefined;
      let free = () => {};
      const freed = new Promise<void>((resolve) => {
        free = resolve;
      });
      const own = { freed };
      holder = own;
      return () => {
        if (holder === own) holder = undefined;
        free();
      };
    },
  };
};
export type CaptureLock = ReturnType<typeof createCaptureLock>;
