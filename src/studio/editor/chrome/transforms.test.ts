/*
 * Checks how dragging a handle, rotating, resetting a crop and filling the frame change a box,
 * with plain numbers and no rendering. Most cases use a frame of 960 by 540 with either a picture
 * of the same shape or one of 4:3, because the shape decides what is cut off.
 */
import { expect, test } from 'vitest';
import type { SourceBox } from '../../composition';
import {
  croppedBox,
  type Framed,
  fillChangesNothing,
  formatRotationDegrees,
  isCropped,
  resizedBox,
  snappedRotation,
  withCropReset,
} from './transforms';

const frame = { width: 960, height: 540 };
const wholeFrame = { x: 0, y: 0, w: 960, h: 540 };
const minSize = { width: 48, height: 32 };
const wide = { width: 1920, height: 1080 };
const fourToThree = { width: 640, height: 480 };
/**
 * Lets each number differ slightly, since rotation and square roots leave rounding errors.
 */
const near = (box: Record<string, number>) =>
  Object.fromEntries(Object.entries(box).map(([side, value]) => [side, expect.closeTo(value, 2)]));

test('the handle of a rotated box resizes along its own axes, and the opposite side stays', () => {
  const box = { x: 400, y: 200, w: 200, h: 100, rotation: 90 };
  // Its east side points down, and its west side lies at y = 150.
  const resized = resizedBox({ box, aspect: 0, minSize }, 'e', { x: 30, y: 60 }, frame);
  // Along the box's axes, the movement is 60 to the east, and the other 30 does not count. The
  // width grows to 260 and the centre moves down by 30, from (500, 250) to (500, 280), so the
  // unrotated corner is at (370, 230).
  expect(resized).toEqual(near({ x: 370, y: 230, w: 260, h: 100 }));
});

test('a box that reaches beyond the frame is inside it after a resize', () => {
  const box = { x: -50, y: 100, w: 200, h: 100 };
  // The width grows by 40 to 240, and the aspect of 2 gives the height. The box is then pushed in
  // from x = -50 without being made smaller.
  expect(resizedBox({ box, aspect: 2, minSize }, 'se', { x: 40, y: 0 }, frame)).toEqual({
    x: 0,
    y: 100,
    w: 240,
    h: 120,
  });
});

test('a box that was made as small as possible keeps its shape when it is enlarged again', () => {
  const box = { x: 100, y: 100, w: 320, h: 180 };
  // A height of 88 would need a width of 156, so the width of 130 decides and the smallest height
  // is about 73, not 88.
  const person = { aspect: 16 / 9, minSize: { width: 130, height: 88 } };
  const smallest = resizedBox({ ...person, box }, 'se', { x: -300, y: -170 }, frame);
  expect(smallest.w / smallest.h).toBeCloseTo(16 / 9);
  expect(smallest.w).toBe(130);
});

test('a wide logo can be made small, and one that is small already does not leap', () => {
  // With this aspect, the smallest box is 64 by about 10.7. If 64 were also the least height, a
  // logo 32 high would double in size at the first touch.
  const logo = { aspect: 6, minSize: { width: 64, height: 64 } };
  const box = { x: 100, y: 100, w: 192, h: 32 };
  expect(resizedBox({ ...logo, box }, 'se', { x: -6, y: -1 }, frame).w).toBeCloseTo(186);
  expect(resizedBox({ ...logo, box }, 'se', { x: -180, y: -30 }, frame).w).toBeCloseTo(64);
});

test('cropping moves the edge and leaves the picture in place, down to 24 pixels of the source', () => {
  const box = { x: 100, y: 100, w: 400, h: 225 };
  // The `y` of 7 must have no effect, as the west edge moves only sideways.
  const crop = (by: number, least = minSize) =>
    croppedBox({ box, minCropSize: least, sourceSize: wide }, 'w', { x: by, y: 7 }, frame);
  // 100 of 400 units are cut off, which is a quarter of the picture.
  expect(crop(100)).toEqual({ x: 200, y: 100, w: 300, h: 225, crop: { x: 0.25, y: 0, w: 0.75, h: 1 } });
  expect(crop(1000).w).toBe(48);
  // With a tiny least box, the limit in source pixels decides. The expected share is 24 of the
  // height of 1080, although this edge crops the width.
  expect(crop(1000, { width: 1, height: 1 }).crop?.w).toBeCloseTo(24 / 1080);
});

test('a picture that covers its box stays in place while an edge of the box crops it', () => {
  const box = { x: 0, y: 0, w: 960, h: 540 };
  // The box shows 360 of the 480 rows, from 0.125 on. Moving the bottom edge up by half the box
  // leaves half of that 0.75.
  const { crop } = croppedBox(
    { box, minCropSize: minSize, sourceSize: fourToThree, covering: true },
    's',
    { x: 0, y: -270 },
    frame,
  );
  // The box showed the middle three quarters of the height.
  expect(crop).toEqual(near({ x: 0, y: 0.125, w: 1, h: 0.375 }));
});

// 43 is within 4 degrees of 45 and snaps, 40 is not. In steps of 15, both 40 and 52 are nearest to
// 45. Results stay from 0 up to 360.
test.each([
  [43, false, '45°'],
  [40, false, '40°'],
  [40, true, '45°'],
  [52, true, '45°'],
  [358, false, '0°'],
  [366, false, '6°'],
  [-90, false, '270°'],
])('a rotation to %d degrees, in steps: %s, gives %s', (degrees, inSteps, text) => {
  expect(formatRotationDegrees(snappedRotation(degrees, inSteps))).toBe(text);
});

const framed = (box: SourceBox, more: Partial<Framed> = {}): Framed => ({
  box,
  covering: false,
  sourceSize: fourToThree,
  frame,
  isCamera: false,
  ...more,
});
const middle = { x: 0.1, y: 0.1, w: 0.8, h: 0.8 };
/**
 * A 4:3 picture fills a 16:9 frame with 0.75 of its height. The crop lies above the middle: 0.0875
 * is cut off at the top and 0.1625 at the bottom.
 */
const filling = { x: 0, y: 0.0875, w: 1, h: 0.75 };
const rightHalf = { x: 0.5, y: 0, w: 0.5, h: 1 };

// In the last case, the area of 20000 becomes a square with sides of 141.42 around the centre
// (200, 150). The camera is reshaped in the same way, and then made smaller to fit the height of
// 540.
test.each([
  {
    name: 'a source on the whole frame still fills it',
    given: framed({ ...wholeFrame, crop: middle }),
    expected: { ...wholeFrame, crop: near(filling) },
  },
  {
    name: 'a share that covers the frame needs no crop for that',
    given: framed({ ...wholeFrame, crop: middle }, { covering: true }),
    expected: { ...wholeFrame, crop: undefined },
  },
  {
    name: 'a share that covers its box keeps its scale',
    given: framed({ x: 300, y: 100, w: 200, h: 300, crop: rightHalf }, { covering: true }),
    expected: { x: 100, y: 100, w: 400, h: 300, crop: undefined },
  },
  {
    name: 'a camera on the whole frame shows its sides',
    given: framed({ ...wholeFrame, crop: filling }, { isCamera: true }),
    expected: { x: 120, y: 0, w: 720, h: 540, crop: undefined },
  },
  {
    name: 'any other keeps its area and its centre',
    given: framed({ x: 100, y: 100, w: 200, h: 100, crop: middle }, { sourceSize: { width: 500, height: 500 } }),
    expected: { ...near({ x: 129.29, y: 79.29, w: 141.42, h: 141.42 }), crop: undefined },
  },
])('Reset crop: $name', ({ given, expected }) => {
  expect(isCropped(given)).toBe(true);
  const reset = withCropReset(given);
  // Strict, because `crop: undefined` has to be present in the result; `toEqual` would also accept
  // a box without that key.
  expect(reset).toStrictEqual(expected);
  // After a reset there is nothing left to reset, so the button goes away.
  expect(isCropped({ ...given, box: reset })).toBe(false);
});

// Both the place and the shape count: the third picture is on the frame but is 4:3, and the last
// has the right shape but covers a quarter of the frame.
test.each([
  { given: framed(wholeFrame, { sourceSize: wide }), expected: true },
  { given: framed({ ...wholeFrame, crop: filling }), expected: true },
  { given: framed(wholeFrame), expected: false },
  { given: framed({ x: 0, y: 0, w: 480, h: 270 }, { sourceSize: wide }), expected: false },
])('filling the frame changes nothing only for a picture that already fills it: %#', ({ given, expected }) => {
  expect(fillChangesNothing(given)).toBe(expected);
});
