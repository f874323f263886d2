/*
 * Checks how typed times become seconds and how elapsed time reads against the planned time.
 */
import { expect, test } from 'vitest';
import { parseSceneTime, readSceneTime } from './sceneTimes';

// Minutes may exceed their usual range: 1:90 is 60 + 90 = 150 seconds. Zero is refused like
// unreadable text.
test.each<[string, number | null]>([
  ['90 S', 90],
  ['2', 120],
  [' 1:90 ', 150],
  ['1:02:05', 3725],
  ...['', '0', '0s', '0:00', '5m', ':30', '1: 30', '1:2:3:4', '1.5'].map((typed): [string, null] => [typed, null]),
])('"%s" is a time of %s seconds', (typed, seconds) => {
  expect(parseSceneTime(typed)).toBe(seconds);
});

// The warning covers the last fifth, at most 30 seconds. Of 120 seconds that is 24, so 95.9 is not
// late but 96 is.
test.each([
  { sec: 0, plannedSec: 120, shown: '02:00 left of 02:00' },
  { sec: 1, plannedSec: 120, shown: '01:59 left of 02:00' },
  { sec: 95.9, plannedSec: 120, shown: '00:25 left of 02:00' },
  { sec: 96, plannedSec: 120, shown: '00:24 left of 02:00 late' },
  { sec: 569, plannedSec: 600, shown: '00:31 left of 10:00' },
  { sec: 190, plannedSec: 120, shown: '+01:10 over 02:00 late' },
  { sec: 190, plannedSec: undefined, shown: '03:10 in scene' },
])('after $sec s of $plannedSec the clock reads "$shown"', ({ sec, plannedSec, shown }) => {
  const { figure, words, isLate } = readSceneTime(sec * 1000, plannedSec);
  expect([figure, words, ...(isLate ? ['late'] : [])].join(' ')).toBe(shown);
});
