/*
 * Replaces `Worker` with a class that records each instance, then plays the worker's messages by
 * hand and moves a fake clock. The number of instances shows how often the model was started.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPersonModel } from './createPersonModel';
import type { FromPersonWorker } from './messages';

const workers: TestWorker[] = [];
class TestWorker extends EventTarget {
  onmessage = (_event: { data: FromPersonWorker }) => {};
  postMessage = () => {};
  terminate = () => {};
  constructor() {
    super();
    workers.push(this);
  }
}
/**
 * Speaks for the newest worker, as a restart has ended the ones before it.
 */
const say = (news: FromPersonWorker) => workers.at(-1)?.onmessage({ data: news });

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('Worker', TestWorker);
  workers.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a model that has worked is restarted every second, without a notice', () => {
  const told = vi.fn();
  const receive = vi.fn();
  createPersonModel(told).connect(receive);
  say('ready');
  for (let attempt = 0; attempt < 3; attempt += 1) {
    say('unavailable');
    vi.advanceTimersByTime(1000);
  }
  // One start and three restarts make four workers. The receiver was called only for the first
  // `ready`, because a restart goes back to loading without telling it.
  expect([workers.length, receive.mock.calls.length]).toEqual([4, 1]);
  say('ready');
  expect(receive.mock.lastCall).toEqual([expect.any(MessagePort)]);
  expect(told).not.toHaveBeenCalled();
});

test('a model that has never worked is not restarted', () => {
  const told = vi.fn();
  const receive = vi.fn();
  createPersonModel(told).connect(receive);
  say('unavailable');
  // Ten times the delay of a restart, so a planned one would have happened.
  vi.advanceTimersByTime(10_000);
  expect([workers.length, told.mock.calls.length, receive.mock.calls]).toEqual([1, 1, [[undefined]]]);
});
