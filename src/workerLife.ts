/**
 * A worker that runs out of memory ends without a word, and one that is stuck says nothing either. So a worker that is
 * needed holds a lock for as long as it lives, and says now and then that it still gets to its messages.
 */

const SAYS_SO_EVERY_MS = 1000;
/** On a starved computer one that is well says nothing for many seconds, and its replacement would be late, too. */
const HANGS_AFTER_MS = 20_000;

type Life = { lifeLock: string };

/** In the worker. */
export const showLife = (): void => {
  const life: Life = { lifeLock: crypto.randomUUID() };
  navigator.locks.request(life.lifeLock, () => {
    postMessage(life);
    setInterval(() => postMessage(life), SAYS_SO_EVERY_MS);
    return new Promise(() => {});
  });
};

/**
 * On the page, before anybody else listens to the worker. `onLost` hears when it has ended or hangs, and by then it is
 * gone. Gives the function that stops the watch: whoever ends a worker does so first.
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
  /** Counted in the page's own ticks: a computer that has slept has not lost its workers. */
  const check = () => {
    silentMs += SAYS_SO_EVERY_MS;
    if (silentMs > HANGS_AFTER_MS) lose();
  };

  worker.addEventListener('message', (event: MessageEvent<Partial<Life> | undefined>) => {
    const lock = event.data?.lifeLock;
    if (!lock) return;
    event.stopImmediatePropagation();
    silentMs = 0;
    if (checks || signal.aborted) return;
    checks = setInterval(check, SAYS_SO_EVERY_MS);
    navigator.locks.request(lock, { signal }, lose).catch(() => {});
  });
  return stop;
};
