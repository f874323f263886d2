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
 * For what the audience would see come late: in a hidden tab a browser lets the page's own timers run once a second, but
 * those of a worker on time. Gives the function that cancels it.
 */
export const runAfter = (ms: number, run: () => void): (() => void) => {
  worker ??= startWorker();
  const id = ++lastId;
  waiting.set(id, run);
  worker.postMessage({ id, ms } satisfies TimerOrder);
  return () => waiting.delete(id);
};
export type RunAfter = typeof runAfter;

/** The same again and again. Each time counts from the one before, so a page that was busy has nothing to catch up on. */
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
