/*
 * Checks the arithmetic of crops, which are fractions of a picture, from repairing bad values to
 * placing the cropped part on the screen. Most expected numbers can be followed by hand from a
 * picture of 1920 x 1080 and a frame of 960 x 540.
 */
import { expect, test } from 'vitest';
import {
  bordersToCrop,
  cropPresentationStyle,
  detectBlackBorders,
  fitCroppedSource,
  normalizeCrop,
  uncropBox,
} from '.';

test.each([
  { given: { x: 0.9, w: 0.5 }, crop: { x: 0.9, y: 0, w: 0.1, h: 1 } },
  { given: { x: 1 }, crop: { x: 0.9999, y: 0, w: 0.0001, h: 1 } },
  { given: { w: 0, h: Number.NaN }, crop: { x: 0, y: 0, w: 0.0001, h: 1 } },
  { given: undefined, crop: { x: 0, y: 0, w: 1, h: 1 } },
])('a crop stays inside its picture: $given', ({ given, crop }) => {
  const normal = normalizeCrop(given);
  for (const side of ['x', 'y', 'w', 'h'] as const) expect(normal[side]).toBeCloseTo(crop[side], 10);
});

const leftHalf = { x: 0, y: 0, w: 0.5, h: 1 };
const destination = { x: 0, y: 0, w: 960, h: 540 };

// The narrow crop is 540 x 1080 pixels and is halved to 270 x 540, centred at (960 - 270) / 2 =
// 345. The left half is 960 x 1080; to cover the frame it keeps its scale of 1 and sticks out by
// 270 above and below.
test.each([
  { fit: 'contain' as const, expected: { x: 345, y: 0, w: 270, h: 540 }, crop: { ...leftHalf, w: 0.28125 } },
  { fit: 'contain' as const, expected: { x: 240, y: 0, w: 480, h: 540 }, crop: leftHalf },
  { fit: 'cover' as const, expected: { x: 0, y: -270, w: 960, h: 1080 }, crop: leftHalf },
])('a cropped picture is fitted with its own shape: $fit', ({ fit, crop, expected }) => {
  const fitted = fitCroppedSource({ crop, sourceWidth: 1920, sourceHeight: 1080, destination, fit });
  expect(fitted.destination).toEqual(expected);
});

test('showing the whole picture again leaves the visible part where it was', () => {
  const { box } = uncropBox({ x: 100, y: 100, w: 200, h: 100 }, { x: 0.25, y: 0.5, w: 0.5, h: 0.5 });
  expect(box).toEqual({ x: 0, y: 0, w: 400, h: 200 });
});

test('an element with the whole picture shows only the crop, at its place', () => {
  const crop = { x: 0.25, y: 0.2, w: 0.5, h: 0.4 };
  const style = cropPresentationStyle({ crop, sourceWidth: 1600, sourceHeight: 1000, wrapper: destination });
  // The crop is 800 x 400; in 960 x 540 it fills the width.
  expect(style.left + crop.x * style.width * style.scaleX).toBeCloseTo(0);
  // The crop fills 960 x 480 of the 540 high frame, which leaves 30 above it.
  expect(style.top + crop.y * style.height * style.scaleY).toBeCloseTo(30);
  expect(crop.w * style.width * style.scaleX).toBeCloseTo(960);
  expect(style.clipPath).toBe('inset(20% 25% 40% 25%)');
});

// Bars of 140 lines are 0.1296 of the height. Bars of 10 are 0.0093, below the least fraction of
// 0.012, and two bars of 240 add up to 0.444, above the most that may be trimmed, 0.42.
test.each([
  { bars: 140, crop: { y: 0.1296, h: 0.7407 } },
  { bars: 10, crop: undefined },
  { bars: 240, crop: undefined },
])('black bars of $bars lines are cropped, unless they are too thin or too wide', ({ bars, crop }) => {
  const read = (_x: number, y: number) => (y < bars || y >= 1080 - bars ? { r: 3, g: 0, b: 9 } : { r: 90, g: 9, b: 9 });
  const found = bordersToCrop(detectBlackBorders(read, 1920, 1080), 1920, 1080);
  if (!crop) expect(found).toBeUndefined();
  else expect([found?.y.toFixed(4), found?.h.toFixed(4)]).toEqual([crop.y.toFixed(4), crop.h.toFixed(4)]);
});
