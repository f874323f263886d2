/*
 * Drives `createPace` with a simulated clock that advances 10 ms per call. `heardShare` adds up
 * sound while the verdict is 'wait', then counts it as heard or drops it, as a feed does with its
 * samples. The other tests examine the sequence of verdicts directly.
 */
import { expect, test } from 'vitest';
import { createPace } from './pace';

/** The share of the music that is heard when a DAW produces such blocks at this speed. */
const heardShare = (given: { blockMs: number; speed: number; aheadMs?: number; forMs?: number }) => {
  const { blockMs, speed, aheadMs = 0, forMs = 5000 } = given;
  const pace = createPace();
  let made = 0;
  let waiting = 0;
  let heard = 0;
  for (let now = 1000; now <= 1000 + forMs; now += 10) {
    // Only whole blocks arrive. With 186 ms blocks at normal speed, nothing is due after 180 ms,
    // and 186 ms are due after 200 ms.
    const due = Math.floor((aheadMs + (now - 1000) * speed) / blockMs) * blockMs;
    waiting += due - made;
    const verdict = pace(due - made, now);
    made = due;
    if (verdict === 'heard') heard += waiting;
    if (verdict !== 'wait') waiting = 0;
  }
  return heard / made;
};

test.each([
  ['small blocks', { blockMs: 1.3, speed: 1 }],
  ['the largest blocks', { blockMs: 186, speed: 1 }],
  ['a DAW that works ahead', { blockMs: 10, speed: 1, aheadMs: 200 }],
  ['a clock that is too fast, for a day', { blockMs: 10, speed: 1.0002, forMs: 86_400_000 / 10 }],
])('music is heard from its first note: %s', (_what, given) => {
  expect(heardShare(given)).toBeGreaterThan(0.94);
});

test.each([1.5, 2, 20])('nothing is heard of a song that is exported %s times as fast', (speed) => {
  expect(heardShare({ blockMs: 10, speed })).toBe(0);
});

test('an export is silent, and the music after it is heard', () => {
  const pace = createPace();
  const play = (fromMs: number, cameMs: number, passes = 40) =>
    Array.from({ length: passes }, (_, pass) => pace(cameMs, fromMs + pass * 10));
  expect(play(0, 10).at(-1)).toBe('heard');
  // The first exported pass raises the lead to about 197 ms, still below the limit of 250, and is
  // heard. The second exceeds it.
  expect(play(400, 200).slice(2)).not.toContain('heard');
  // The trial under way at 800 ms contains exported sound and fails at 1030. The next one passes
  // at 1340, which 40 passes would not reach.
  expect(play(800, 10, 70).at(-1)).toBe('heard');
});

test('nothing is heard of an export during which the DAW stands still now and then', () => {
  const pace = createPace();
  // The gaps of about 100 ms are shorter than the 250 ms that count as a pause, so the longer
  // trial stays in force.
  const verdicts = Array.from({ length: 500 }, (_, pass) => pace(pass % 20 < 10 ? 200 : 0, pass * 10));
  expect(verdicts).not.toContain('heard');
});
