/*
 * Checks calculations for guest tiles, placeholders and strokes on plain values, so no canvas is
 * needed. Most expectations are exact results. The circle gets only a range, because the number of
 * points kept depends on the tolerance and on where the stroke is split.
 */
import { expect, test } from 'vitest';
import { nameInitials, nameLabelMetrics, tileCoversFrame } from './guestTile';
import { placeholderMetrics } from './placeholder';
import { strokeStyleFor, withoutNeedlessPoints } from './strokes';

test.each([
  ['Ines de la Cruz', 'IC'],
  ['  ines ', 'I'],
  ['שרה כהן', 'שכ'],
  ['كريم سمير', 'ك'],
  ['Room 12', 'R'],
  ['12 34', '?'],
  ['🇧🇷Ana (Silva)', 'AS'],
  ['', '?'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(nameInitials(name)).toBe(initials);
});

// The numbers agree with each other: 960 less two margins of 18 and two paddings of 14 leaves 896.
test('a name label grows with its tile', () => {
  const expected = { fontSize: 40, padding: 14, margin: 18, radius: 4, maxTextWidth: 896 };
  expect(nameLabelMetrics({ x: 160, y: 0, w: 960, h: 720 })).toEqual(expected);
});

test.each([
  { inset: 2, covers: true },
  { inset: 3, covers: false },
])('a tile $inset pixels inside the frame covers it: $covers', ({ inset, covers }) => {
  const tile = { x: inset, y: 0, w: 1920 - inset, h: 1080 };
  expect(tileCoversFrame(tile, { x: 0, y: 0, w: 1920, h: 1080 })).toBe(covers);
});

test('a stroke keeps the points that give it its shape', () => {
  const straight = Array.from({ length: 100 }, (_, step) => ({ x: step / 100, y: 0.5 }));
  const corner = [...straight, ...straight.map(({ x }) => ({ x: 0.99, y: 0.5 + x / 2 }))];
  expect(withoutNeedlessPoints(corner)).toEqual([corner[0], corner[99], corner.at(-1)]);
  // The first and last points coincide, so there is no line to measure from, and distance is taken
  // from the first point instead. That splits the circle at its far side, and the halves are then
  // split further.
  const circle = Array.from({ length: 400 }, (_, step) => {
    const turn = (step / 399) * 2 * Math.PI;
    return { x: 0.5 + Math.cos(turn) / 4, y: 0.5 + Math.sin(turn) / 4 };
  });
  const kept = withoutNeedlessPoints(circle).length;
  expect(kept).toBeGreaterThan(40);
  expect(kept).toBeLessThan(200);
});

// An unknown brush counts as a pen, and the eraser ignores brushes. Only the listed fields are
// compared.
test.each([
  {
    stroke: { tool: 'erase' as const, size: 4 },
    scale: 2,
    style: { lineWidth: 8, alpha: 1, composite: 'destination-out' },
  },
  {
    stroke: { tool: 'draw' as const, brush: 'marker', size: 4 },
    scale: 1,
    style: { lineWidth: 10, alpha: 0.45, cap: 'square' },
  },
  {
    stroke: { tool: 'draw' as const, brush: 'chalk', size: 4 },
    scale: 1,
    style: { lineWidth: 4, alpha: 1, cap: 'round' },
  },
])('$stroke at scale $scale', ({ stroke, scale, style }) => {
  expect(strokeStyleFor(stroke, scale)).toMatchObject(style);
});

test('the placeholder fits its frame', () => {
  expect(placeholderMetrics({ x: 0, y: 0, w: 1920, h: 1080 })).toEqual({ iconSize: 130, fontSize: 38, gap: 38 });
});
