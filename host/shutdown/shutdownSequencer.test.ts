/*
 * Checks under fake timers that a quit goes on when its cleanup fails or hangs, and that the exit
 * is forced only if the quit itself does not come through.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createShutdownSequencer } from './shutdownSequencer';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const never = new Promise(() => {});
const sequence = (cleanup: () => Promise<unknown>, reachesWillQuit: boolean) => {
  const stages: string[] = [];
  const forceExit = vi.fn();
  const sequencer = createShutdownSequencer({
    cleanup,
    // Runs only after the assignment, so it can refer to `sequencer`. With false it returns
    // without reporting the will-quit stage, as a quit that hangs would.
    quit: () => reachesWillQuit && sequencer.onWillQuit(),
    forceExit,
    log: (stage) => stages.push(stage),
  });
  sequencer.run();
  // The second run must change nothing: the lists expected below hold each stage once.
  sequencer.run();
  return { stages, forceExit };
};

test('a normal quit is not forced, even if a cleanup fails', async () => {
  const { stages, forceExit } = sequence(() => Promise.reject(new Error('no')), true);
  // By then a forced exit would have come, 3000 ms after the quit.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(stages).toEqual(['cleanup-started', 'cleanup-attempted', 'quit', 'will-quit']);
  expect(forceExit).not.toHaveBeenCalled();
});

test('a hanging cleanup is limited to four seconds, and a hanging quit to three more', async () => {
  const { stages, forceExit } = sequence(() => never, false);
  await vi.advanceTimersByTimeAsync(3999);
  expect(stages).toEqual(['cleanup-started']);
  await vi.advanceTimersByTimeAsync(1);
  expect(stages).toEqual(['cleanup-started', 'cleanup-attempted', 'quit']);
  await vi.advanceTimersByTimeAsync(2999);
  expect(forceExit).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(forceExit).toHaveBeenCalledOnce();
});
