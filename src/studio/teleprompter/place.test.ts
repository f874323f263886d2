/*
 * Checks how a place is turned into pixels and back, how a path runs through a view, and where a
 * place goes when the text is edited. Both views have four marks for three lines: the last mark is
 * the end of the text, at place 3.
 */
import { expect, test } from 'vitest';
import { pathThrough, placeAfterEdit, placeAt, placeOfTop, topOf } from './place';

/** The same three lines in a narrow and in a wide view. */
const marksAt = (...tops: number[]) => tops.map((top, place) => ({ place, top }));
const NARROW = marksAt(0, 100, 400, 500);
const WIDE = marksAt(0, 200, 400, 600);

test('another view always shows the same words, even if its lines wrap differently', () => {
  // Place 0.5 is at 50 px. After 4 s at 100 px/s the cue is at 450 px, half way from 400 to 500,
  // so at place 2.5.
  const path = pathThrough(NARROW, 0.5, { pixelsPerSecond: 100, withinMs: 4000 });
  const shownAt = (ms: number) => placeAt({ startsAtMs: 1000, path }, 1000 + ms);
  expect(path.at(-1)).toEqual({ afterMs: 4000, place: 2.5 });
  for (const ms of [0, 250, 500, 2000, 3900, 4000]) expect(topOf(NARROW, shownAt(ms))).toBeCloseTo(50 + ms / 10);
  expect(topOf(WIDE, shownAt(2000))).toBeCloseTo(300);
});

test('a path ends at the end of the text', () => {
  // Place 2.9 is at 490 px, so the last 10 px take 100 ms.
  const path = pathThrough(NARROW, 2.9, { pixelsPerSecond: 100, withinMs: 4000 });
  expect(path.at(-1)?.place).toBe(3);
  expect(path.at(-1)?.afterMs).toBeCloseTo(100);
  expect(pathThrough(NARROW, 3, { pixelsPerSecond: 100, withinMs: 4000 })).toEqual([{ afterMs: 0, place: 3 }]);
});

test.each([-20, 0, 99, 100, 399.5, 500, 9000])('the place of %i px leads back there', (top) => {
  expect(topOf(NARROW, placeOfTop(NARROW, top))).toBeCloseTo(Math.min(500, Math.max(0, top)));
});

test.each([
  { name: 'before them', after: 'A new one\nGood evening\n\nand welcome\nto the show', place: 4.5 },
  {
    name: 'behind them',
    after: 'Good evening\n\nand welcome\nto the other show',
    place: 3.5 * 1 - 0.5 + 0.5 * (11 / 17),
  },
  { name: 'everywhere', after: 'X', place: 1 },
  { name: 'nowhere', after: 'Good evening\n\nand welcome\nto the show', place: 3.5 },
])('the words stay at the cue when a correction changes something $name', ({ after, place }) => {
  // Place 3.5 is offset 31.5: 26 characters for the lines before it with their breaks, and half of
  // the last 11.
  expect(placeAfterEdit('Good evening\n\nand welcome\nto the show', after, 3.5)).toBeCloseTo(place);
});
