/*
 * Checks how boxes are resized by a handle and how crops are dragged, with a table of worked cases
 * and with random properties. Boxes that are not rotated go through resizeBoxByHandle alone. A
 * rotated layer takes a longer path: the drag is turned into the box's own axes, the box is
 * resized without the frame, placed again around its corner, and then held inside the frame. The
 * last tests drag single edges of a crop and compare box and crop together.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import {
  applyCropDrag,
  type Box,
  constrainCropDrag,
  designFrameFor,
  fitRotatedBoxInFrame,
  fromBoxAxes,
  fullCrop,
  isRotatedBoxInFrame,
  type ResizeHandle,
  resizeBoxByHandle,
  rotateCropAroundBox,
  rotatedBounds,
  toBoxAxes,
} from '.';

const frame = designFrameFor('landscape');
const box: Box = { x: 100, y: 100, w: 320, h: 180 };
/**
 * With a shape of 16:9 the two minimums disagree: 130 wide would be only 73.125 high. The cases
 * below rely on this to show which minimum wins.
 */
const least = { frame, minWidth: 130, minHeight: 88 };

// In the first case the height 180 - 900 is raised to 88, the width follows as 88 * 16 / 9 =
// 156.44, and the box stays centred at x = 100 + (320 - 156.44) / 2 = 181.78. An aspect of 0
// selects the free path, where the two sides change independently.
test.each<{ name: string; handle: ResizeHandle; dx: number; dy: number; aspect: number; expected: Box }>([
  {
    name: 'the least height leads',
    handle: 's',
    dx: 0,
    dy: -900,
    aspect: 16 / 9,
    expected: { x: 181.78, y: 100, w: 156.44, h: 88 },
  },
  {
    name: 'the least height wins over the shape',
    handle: 'e',
    dx: -900,
    dy: 0,
    aspect: 16 / 9,
    expected: { x: 100, y: 146, w: 130, h: 88 },
  },
  {
    name: 'a corner keeps the opposite one',
    handle: 'nw',
    dx: -32,
    dy: 0,
    aspect: 16 / 9,
    expected: { x: 68, y: 82, w: 352, h: 198 },
  },
  {
    name: 'the frame ends it',
    handle: 'se',
    dx: 2000,
    dy: 0,
    aspect: 16 / 9,
    expected: { x: 0, y: 0, w: 960, h: 540 },
  },
  {
    name: 'a free side ends at the frame',
    handle: 'w',
    dx: -300,
    dy: 0,
    aspect: 0,
    expected: { x: 0, y: 100, w: 420, h: 180 },
  },
  { name: 'a free corner', handle: 'ne', dx: 10, dy: 20, aspect: 0, expected: { x: 100, y: 120, w: 330, h: 160 } },
])('resizing: $name', ({ expected, ...drag }) => {
  const resized = resizeBoxByHandle({ ...least, box, ...drag });
  for (const side of ['x', 'y', 'w', 'h'] as const) expect(resized[side]).toBeCloseTo(expected[side], 2);
});

/** The place of a corner of a rotated box on the screen. */
const cornerOf = ({ x, y, w, h }: Box, rotation: number, across: -1 | 1, down: -1 | 1) => {
  // The offset from the middle is measured along the box's own sides and then turned to the
  // screen, because the box rotates around its middle.
  const offset = fromBoxAxes((across * w) / 2, (down * h) / 2, rotation);
  return { x: x + w / 2 + offset.x, y: y + h / 2 + offset.y };
};

/**
 * The ranges keep each starting box inside the frame at every angle: half a diagonal is at most
 * about 87.5, and the middle stays at least 170 from the top and 230 from the left. A start
 * outside would leave no valid place to hold on to.
 */
const someBox = fc.record({
  x: fc.integer({ min: 200, max: 500 }),
  y: fc.integer({ min: 150, max: 250 }),
  w: fc.integer({ min: 60, max: 150 }),
  h: fc.integer({ min: 40, max: 90 }),
});
const angle = fc.integer({ min: -360, max: 360 });
const offset = fc.integer({ min: -900, max: 900 });

test('resizing a rotated layer stops at the frame and keeps the opposite corner in place', () => {
  fc.assert(
    fc.property(someBox, angle, offset, offset, (start, rotation, dx, dy) => {
      // The pointer moves along the screen, but resizing expects distances along the sides of the
      // box.
      const { x, y } = toBoxAxes(dx, dy, rotation);
      const resized = resizeBoxByHandle({
        handle: 'se',
        box: start,
        dx: x,
        dy: y,
        frame,
        minWidth: 24,
        minHeight: 24,
        aspect: start.w / start.h,
        clampToFrame: false,
      });
      // A changed size moves the middle around which the box turns, so the opposite corner would
      // drift on the screen without this step.
      const proposed = rotateCropAroundBox(start, { box: resized, crop: fullCrop() }, rotation);
      const original = { box: start, crop: fullCrop() };
      const held = constrainCropDrag({ rotationDegrees: rotation, original, proposed, frame }).box;
      const before = cornerOf(start, rotation, -1, -1);
      const after = cornerOf(held, rotation, -1, -1);
      expect(isRotatedBoxInFrame(held, rotation, frame)).toBe(true);
      expect(Math.hypot(after.x - before.x, after.y - before.y)).toBeLessThan(0.001);
    }),
  );
});

test('a layer turned by 45 degrees stops where its corner touches the frame', () => {
  const original = { box: { x: 700, y: 200, w: 100, h: 100 }, crop: fullCrop() };
  // Unconstrained, the right corner would go from about 820.7 to 1076.8. The other three sides
  // stay inside the frame, so the right edge alone decides where the drag stops.
  const proposed = { box: { x: 700, y: 200, w: 400, h: 100 }, crop: fullCrop() };
  const { box: held } = constrainCropDrag({ rotationDegrees: 45, original, proposed, frame });
  expect(rotatedBounds(held, 45).right).toBeCloseTo(960, 3);
});

test('a rotated box that is too large is shrunk and moved into the frame', () => {
  fc.assert(
    fc.property(
      fc.record({ x: offset, y: offset, w: fc.integer({ min: 40, max: 3000 }), h: fc.integer({ min: 40, max: 3000 }) }),
      angle,
      (large, rotation) => isRotatedBoxInFrame(fitRotatedBoxInFrame(large, frame, rotation), rotation, frame),
    ),
  );
});

const sourceSize = { width: 1920, height: 1080 };
const half = { x: 0.25, y: 0, w: 0.5, h: 1 };

// The box is 320 wide and shows half the picture, so the whole picture is 640 wide. From x = 300
// its left edge lies at 300 - 0.25 * 640 = 140. From x = 100 the frame comes first, and the crop
// starts at 0.25 - 100 / 640 = 0.09375. Dragged inwards, the right edge stays at 420.
test.each([
  { name: 'at the picture’s left edge', x: 300, crop: half, deltaX: -900, expected: { x: 140, w: 480, cropX: 0 } },
  { name: 'at the frame', x: 100, crop: half, deltaX: -900, expected: { x: 0, w: 420, cropX: 0.09375 } },
  {
    name: 'at the least part of the picture',
    x: 100,
    crop: half,
    deltaX: 900,
    expected: { x: 396, w: 24, cropX: 0.7125 },
  },
])('the west edge of a crop stops $name', ({ x, crop, deltaX, expected }) => {
  const dragged = applyCropDrag({
    edge: 'w',
    box: { ...box, x },
    crop,
    deltaX,
    deltaY: 0,
    sourceSize,
    minSourcePixels: 24,
    frame,
  });
  expect(dragged.box.x).toBeCloseTo(expected.x);
  expect(dragged.box.w).toBeCloseTo(expected.w);
  expect(dragged.crop.x).toBeCloseTo(expected.cropX);
});

test('dragging a crop never rescales the picture', () => {
  fc.assert(
    fc.property(fc.constantFrom('n', 's', 'e', 'w'), offset, offset, (edge, deltaX, deltaY) => {
      const crop = { x: 0.2, y: 0.2, w: 0.6, h: 0.6 };
      const dragged = applyCropDrag({ edge, box, crop, deltaX, deltaY, sourceSize, minSourcePixels: 24 });
      // The ratio of crop to box is the inverse of the picture's scale. It is as small as 0.6 /
      // 320 = 0.001875, so the usual two decimals would accept nearly any result.
      expect(dragged.crop.w / dragged.box.w).toBeCloseTo(crop.w / box.w, 8);
      expect(dragged.crop.h / dragged.box.h).toBeCloseTo(crop.h / box.h, 8);
    }),
  );
});
