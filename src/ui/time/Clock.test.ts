/*
 * Checks how both clock formats round, pad and limit a duration.
 */
import { expect, test } from 'vitest';
import { formatClock, formatElapsed } from './Clock';

// Part seconds are cut off, not rounded: 724,999 ms counts as 724 s.
test.each([
  { name: 'a broadcast', ms: 724_999, shown: '00:12:04' },
  { name: 'a marathon', ms: 100 * 3_600_000, shown: '100:00:00' },
  { name: 'a start in the future', ms: -5000, shown: '00:00:00' },
])('the clock of $name shows $shown', ({ ms, shown }) => {
  expect(formatElapsed(ms)).toBe(shown);
});

// The hours appear only from 3,600,000 ms.
test.each([
  [90_000, '01:30'],
  [3_599_999, '59:59'],
  [3_725_000, '1:02:05'],
])('a planned time of %i ms is %s', (ms, shown) => {
  expect(formatClock(ms)).toBe(shown);
});
