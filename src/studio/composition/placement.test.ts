/*
 * Checks the arithmetic of placing boxes against exact numbers: snapping, clamping, strips off the
 * frame, camera places, crops and duplicates. The cases that use `frame` share one landscape frame
 * of 960 by 540, and their expected positions follow from those two sides.
 */
import { expect, test } from 'vitest';
import {
  clampBoxToFrame,
  copyName,
  createAliasSource,
  cropToAspect,
  defaultCameraBox,
  defaultCameraBoxWithCrop,
  designFrameFor,
  frameRectInContainer,
  offFrameRegions,
  snapBoxPosition,
} from '.';

const frame = designFrameFor('landscape');

// The reach is 0.012 × 960 = 11.52 units: 385 is 5 away from the middle at (960 - 200) / 2 = 380
// and snaps, while 300 is near nothing and stays. Far out, x is held between -(200 + 480) = -680
// and 1.5 × 960 = 1440.
test.each([
  { x: 385, snapped: 380 },
  { x: 7, snapped: 0 },
  { x: 757, snapped: 760 },
  { x: 300, snapped: 300 },
  { x: -1000, snapped: -680 },
  { x: 5000, snapped: 1440 },
])('a layer of 200 at $x snaps to $snapped', ({ x, snapped }) => {
  expect(snapBoxPosition({ x, y: 100, w: 200, h: 50 }, frame).x).toBe(snapped);
});

// Side strips take the full height, so the corner box gives 40 × 60 at the right and only the
// remaining 60 × 20 on top. A strip of exactly 0.5 is dropped, and `toEqual` fixes the order too:
// sides first.
test.each([
  { name: 'wholly to the left', box: { x: -300, y: 10, w: 200, h: 50 }, regions: [{ x: -300, y: 10, w: 200, h: 50 }] },
  {
    name: 'over the top right corner',
    box: { x: 900, y: -20, w: 100, h: 60 },
    regions: [
      { x: 960, y: -20, w: 40, h: 60 },
      { x: 900, y: -20, w: 60, h: 20 },
    ],
  },
  { name: 'inside, but for half a pixel', box: { x: -0.5, y: 0, w: 100, h: 60 }, regions: [] },
])('the parts of a box off the frame: $name', ({ box, regions }) => {
  expect(offFrameRegions(box, frame)).toEqual(regions);
});

test('a box larger than the frame is centred on it', () => {
  expect(clampBoxToFrame({ x: 50, y: 500, w: 1160, h: 100 }, frame)).toEqual({ x: -100, y: 440 });
});

test('the frame is centred in its container', () => {
  expect(frameRectInContainer(1000, 1000, 'landscape')).toEqual({ left: 0, top: 218.75, width: 1000, height: 562.5 });
  expect(frameRectInContainer(1000, 960, 'portrait')).toEqual({ left: 230, top: 0, width: 540, height: 960 });
});

// Camera 0 keeps its width of 254 in both frames, whereas camera 1 takes 0.28 of the frame's
// width: 268.8 of 960, or 151.2 of 540.
test.each([
  { index: 0, orientation: 'landscape' as const, expected: [589, 87, 254, 142.875] },
  { index: 0, orientation: 'portrait' as const, expected: [258, 87, 254, 142.875] },
  { index: 1, orientation: 'landscape' as const, expected: [68, 68, 268.8, 151.2] },
  { index: 1, orientation: 'portrait' as const, expected: [68, 68, 151.2, 85.05] },
])('camera $index in $orientation has its place', ({ index, orientation, expected }) => {
  const { x, y, w, h } = defaultCameraBox(index, orientation);
  for (const [side, value] of [x, y, w, h].entries()) expect(value).toBeCloseTo(expected[side] ?? 0, 8);
});

test('a camera of another shape is cropped to its box, and the face stays visible', () => {
  // 4:3 in a 16:9 box leaves 0.75 of the height. Of the spare 0.25, only 0.0875 is cut at the top
  // and 0.1625 at the bottom.
  expect(defaultCameraBoxWithCrop(0, 'landscape', 4 / 3).crop?.y).toBeCloseTo(0.0875);
  expect(cropToAspect(16 / 9, 1)).toMatchObject({ x: 0.21875, w: 0.5625 });
  expect(cropToAspect(1.779, 16 / 9)).toBeUndefined();
});

test('a duplicate shows the same media next to the original, and on its other side in the last corner', () => {
  const source = { id: 'cam', name: 'Camera 1', x: 760, y: 440, w: 200, h: 100, visible: false, locked: true };
  const duplicate = () => createAliasSource({ seed: 'a b', existing: [source], kind: 'camera', source, frame });
  const first = duplicate();
  // A step of 28 to the right and down would leave the frame, so the copy moves 28 the other way.
  expect(first).toMatchObject({ id: 'camera-alias-ab', mediaOwnerId: 'cam', x: 732, y: 412, visible: false });
  expect(first.locked).toBeUndefined();
  // A copy of the copy still names `cam` as the owner of the media, not the alias. Here 732 + 28 =
  // 760 just fits, since 760 + 200 = 960.
  const second = createAliasSource({ seed: 'ab', existing: [source, first], kind: 'camera', source: first, frame });
  expect(second).toMatchObject({ id: 'camera-alias-ab-2', mediaOwnerId: 'cam', name: 'Camera 1 copy 2', x: 760 });
});

test.each([
  { name: 'Camera 1', used: [], copy: 'Camera 1 copy' },
  { name: 'Camera 1 copy', used: ['Camera 1 copy', 'Camera 1 copy 2'], copy: 'Camera 1 copy 3' },
  { name: 'Talk  COPY  7', used: [], copy: 'Talk copy' },
  { name: 'Photocopy', used: [], copy: 'Photocopy copy' },
  { name: 'copy', used: [], copy: 'Source copy' },
])('the copy of "$name" is "$copy"', ({ name, used, copy }) => {
  expect(copyName(name, new Set(used))).toBe(copy);
});
