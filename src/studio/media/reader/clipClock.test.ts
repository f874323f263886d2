/*
 * Feeds the clock made-up readings and passes in the time of each question too, so no result
 * depends on real time.
 */
import { expect, test } from 'vitest';
import { createClipClock } from './clipClock';

const running = { rate: 1, endSec: 60, isRunning: true };

test('uneven readings give an even clock; a jump is followed at once', () => {
  const clock = createClipClock();
  for (let index = 0; index < 100; index += 1) {
    const atMs = 1000 + index * 250;
    clock.read({ ...running, atMs, positionSec: (atMs - 1000 - (index % 2) * 20) / 1000 });
  }
  // Odd readings put the zero at 1020 ms and even ones at 1000, so it settles near 1010: 26,000 −
  // 1010 gives 24.99 s.
  expect(Math.abs(clock.positionSec(26_000) - 24.99)).toBeLessThan(0.004);
  clock.read({ ...running, atMs: 26_000, positionSec: 2 });
  expect(clock.positionSec(26_500)).toBeCloseTo(2.5);
});

test('a clip at double speed needs half the time; a paused one never arrives, and none gets past its out point', () => {
  const clock = createClipClock();
  clock.read({ ...running, rate: 2, endSec: 15, atMs: 1000, positionSec: 10 });
  // The zero is 1000 − 10,000 / 2 = −4000, so position 14 is due at 3000.
  expect([14, 15].map((position) => clock.msUntil(position, 2000))).toEqual([1000, Number.POSITIVE_INFINITY]);
  clock.read({ ...running, rate: 2, isRunning: false, atMs: 2000, positionSec: 12 });
  expect([clock.positionSec(9000), clock.msUntil(14, 9000)]).toEqual([12, Number.POSITIVE_INFINITY]);
});
