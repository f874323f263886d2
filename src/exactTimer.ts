import type { TimerOrder } from './exactTimerWorker';

let worker: Worker | undefined;
const waiting = new Map<number, () => void>();
let lastId = 0;

const startWorker = (): Worker => {
  const started = new Worker(new URL('./exactTimerWorker.ts', import.meta.url), { type: 'module', name: 'timer' });
  started.onmessage = ({ data: id }: MessageEvent<number>) => {
    const run = waiting.get(id);
    waiting.delete(id);
    run?.();
  };
  return started;
};

/**
 * A timer that is also exact in a hidden tab, where the page's own timers run only once a second, and after a minute or
 * two only once a minute. It runs in a worker. Returns the function that cancels it.
 */
export const runAfter = (ms: number, run: () => void): (() => void) => {
  worker ??= startWorker();
  const id = ++lastId;
  waiting.set(id, run);
  worker.postMessage({ id, ms } satisfies TimerOrder);
  return () => waiting.delete(id);
};
export type RunAfter = typeof runAfter;

/** Repeats `run`. Each wait starts after the last one, so a page that was busy does not catch up on missed calls. */
export const runEvery = (ms: number, run: () => void): (() => void) => {
  let cancel = () => {};
  const wait = () => {
    cancel = runAfter(ms, () => {
      wait();
      run();
    });
  };
  wait();
  return () => cancel();
};
export type RunEvery = typeof runEvery;
