/*
 * Checks that elapsed time drops part seconds, lets hours pass 99 and stops at zero.
 */
import { expect, test } from 'vitest';
import { formatElapsed } from './Clock';

// 724,999 ms is 12 min 4.999 s, shown as 04.
test.each([
  { name: 'a broadcast', ms: 724_999, shown: '00:12:04' },
  { name: 'a marathon', ms: 100 * 3_600_000, shown: '100:00:00' },
  { name: 'a start that the clock was set back to before', ms: -5000, shown: '00:00:00' },
])('the clock of $name shows $shown', ({ ms, shown }) => {
  expect(formatElapsed(ms)).toBe(shown);
});
