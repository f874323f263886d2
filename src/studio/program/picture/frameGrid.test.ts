/*
 * Checks how the grid skips missed frames, on a fake clock that jumps 100 ms inside the tick at
 * 80: the next run reads 220 and ticks for 200.
 */
import { expect, test, vi } from 'vitest';
import { startGrid } from './frameGrid';

test('after a tick that takes three and a half frames, one frame follows instead of a burst, and the grid stays the same', () => {
  vi.useFakeTimers({ now: 0 });
  let lostMs = 0;
  const ticks: number[] = [];
  startGrid(
    () => Date.now() + lostMs,
    () => 25,
    (atMs) => {
      ticks.push(atMs);
      if (atMs === 80) lostMs = 100;
    },
  );
  vi.advanceTimersByTime(200);
  vi.useRealTimers();
  expect(ticks).toEqual([0, 40, 80, 200, 240, 280]);
});
