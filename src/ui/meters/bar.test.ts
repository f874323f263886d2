/*
 * Compares pictures pixel by pixel for each ordered pair of 25 bars, built from five levels and
 * five peaks. A pixel outside the changed stretches must look the same before and after.
 */
import { expect, test } from 'vitest';
import { type Bar, barAt, changedStretches } from './bar';

const LENGTH = 112;
/**
 * Runs from -1 to 112, one pixel beyond each end of the meter.
 */
const PIXELS = Array.from({ length: LENGTH + 2 }, (_, index) => index - 1);
/**
 * Neighbours one pixel apart make marks overlap: peak 0.5 gives [55, 58], the next [56, 59].
 */
const PLACES = [0, 1 / LENGTH, 0.5, 0.5 + 1 / LENGTH, 1];
const BARS = PLACES.flatMap((level) => PLACES.map((peak) => barAt(level, peak, LENGTH, 3)));

const pixelOf = ({ end, mark: [from, to] }: Bar, at: number) => {
  if (at >= from && at < to) return 'mark';
  return at >= 0 && at < end ? 'lit' : 'dark';
};

test('drawing only the changes gives the same picture as drawing everything, and stays on the meter', () => {
  for (const before of BARS) {
    expect(changedStretches(before, before)).toEqual([]);
    for (const now of BARS) {
      const changes = changedStretches(before, now);
      const isDrawn = (at: number) => changes.some(([from, to]) => at >= from && at < to);
      expect(PIXELS.filter((at) => !isDrawn(at) && pixelOf(before, at) !== pixelOf(now, at))).toEqual([]);
      expect([-1, LENGTH].filter(isDrawn)).toEqual([]);
    }
  }
});
