/**
 * Detects workers that have ended or hang. The browser reports neither, for example when a worker runs out of memory. So
 * an important worker holds a lock for as long as it lives, and sends a sign of life every second.
 */

const SIGN_EVERY_MS = 1000;
/** On an overloaded computer, a healthy worker may be silent for many seconds, and a new one would be no faster. */
const HANGS_AFTER_MS = 20_000;

type Life = { lifeLock: string };

/** Call this in the worker. */
export const showLife = (): void => {
  const life: Life = { lifeLock: crypto.randomUUID() };
  navigator.locks.request(life.lifeLock, () => {
    postMessage(life);
    setInterval(() => postMessage(life), SIGN_EVERY_MS);
    return new Promise(() => {});
  });
};

/**
 * Call this on the page, before any other listener is added to the worker. If the worker has ended or hangs, it is
 * terminated, and `onLost` is called. Returns the function that stops the watch; call it before you end the worker.
 */
export const watchLife = (worker: Worker, onLost: () => void): (() => void) => {
  const watching = new AbortController();
  const { signal } = watching;
  let checks: ReturnType<typeof setInterval> | undefined;
  let silentMs = 0;

  const stop = () => {
    watching.abort();
    clearInterval(checks);
  };
  const lose = () => {
    if (signal.aborted) return;
    stop();
    worker.terminate();
    onLost();
  };
  /** Counts this page's own ticks, so that a worker does not seem lost after the computer has slept. */
  const check = () => {
    silentMs += SIGN_EVERY_MS;
    if (silentMs > HANGS_AFTER_MS) lose();
  };

  worker.addEventListener('message', (event: MessageEvent<Partial<Life> | undefined>) => {
    const lock = event.data?.lifeLock;
    if (!lock) return;
    event.stopImmediatePropagation();
    silentMs = 0;
    if (checks || signal.aborted) return;
    checks = setInterval(check, SIGN_EVERY_MS);
    navigator.locks.request(lock, { signal }, lose).catch(() => {});
  });
  return stop;
};
