/*
 * Checks where a layer is seen once the true size of its picture is known, and that moving it from
 * there puts it where the operator dropped it. A table fixes typical situations with numbers. A
 * property test then runs `seenOf`, `placeAfter` and `seenOf` again on random layers, to show that
 * the two functions agree.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import {
  type Box,
  cropToAspect,
  designFrameFor,
  normalizeCrop,
  offFrameEdge,
  type PictureKind,
  placeAfter,
  type SourceBox,
  seenOf,
} from '.';

const wide = { width: 1280, height: 720 };
const upright = { width: 720, height: 1280 };
const square = { width: 400, height: 400 };
const box = (x: number, y: number, w: number, h: number): Box => ({ x, y, w, h });
const rounded = ({ x, y, w, h }: Box) => [x, y, w, h].map(Math.round);

/**
 * Close to 16:9, since 461 / 259 ≈ 1.78, so a wide picture fills it and an upright one does not.
 */
const tile = box(34, 34, 461, 259);
const rightHalf = { x: 0.5, y: 0, w: 0.5, h: 1 };
const withoutAddressBar = { x: 0, y: 0.1, w: 1, h: 0.9 };

// The upright guest keeps the height of 259 and becomes 259 × 9 / 16 ≈ 146 wide. Its x keeps the
// share of free room at the left: 34 / (960 - 461) ≈ 0.068, and 0.068 × (960 - 146) ≈ 55. A screen
// may outgrow its old box instead: 540 high would make it 987 wide, so it stops at 960 × 525.
test.each<[string, PictureKind, SourceBox, object, number[], object?]>([
  ['a guest who joins with the phone upright', 'remote', tile, upright, [55, 34, 146, 259]],
  ['the same guest with the phone turned', 'remote', tile, wide, [34, 34, 461, 259]],
  ['an upright guest at full height who turns', 'remote', box(328, 0, 304, 540), wide, [328, 185, 304, 171]],
  ['the same at the left edge', 'remote', box(0, 0, 304, 540), wide, [0, 185, 304, 171]],
  [
    'the right half of a guest whose line is weak',
    'remote',
    { ...box(480, 0, 480, 540), crop: rightHalf },
    { width: 640, height: 352 },
    [480, 0, 480, 540],
    { x: 0.506, y: 0, w: 0.489, h: 1 },
  ],
  ['a guest who hangs over the left edge', 'remote', box(-150, 100, 461, 259), upright, [-47, 100, 146, 259]],
  [
    'an upright guest, cropped to fill the frame, who turns',
    'remote',
    { ...box(0, 0, 960, 540), crop: cropToAspect(9 / 16, 16 / 9) },
    wide,
    [0, 0, 960, 540],
    { x: 0, y: 0, w: 1, h: 1 },
  ],
  ['a guest who is parked outside', 'remote', box(970, 100, 480, 270), upright, [970, 100, 152, 270]],
  [
    'a window of half the screen that is maximised',
    'screen',
    box(233, 0, 494, 540),
    { width: 1920, height: 1050 },
    [0, 8, 960, 525],
  ],
  [
    'the same without its address bar',
    'screen',
    { ...box(233, 0, 494, 540), crop: withoutAddressBar },
    { width: 1920, height: 1050 },
    [0, 34, 960, 473],
    withoutAddressBar,
  ],
  ['a square logo in the place of a wide one', 'image', box(100, 100, 200, 100), square, [113, 100, 100, 100]],
  ['an upright film in the place of a wide one', 'media', box(600, 300, 320, 180), upright, [805, 300, 101, 180]],
  [
    'a 4:3 camera in the place of a wide one',
    'camera',
    box(0, 0, 960, 540),
    { width: 640, height: 480 },
    [0, 0, 960, 540],
    { x: 0, y: 0.088, w: 1, h: 0.75 },
  ],
  [
    'a banner from a page that gets another size',
    'web',
    { ...box(0, 432, 960, 108), crop: { x: 0, y: 0.8, w: 1, h: 0.2 } },
    wide,
    [0, 432, 960, 108],
  ],
])('%s', (_what, kind, layer, picture, expected, crop) => {
  const seen = seenOf(kind, layer, picture, 'landscape');
  expect(rounded(seen)).toEqual(expected);
  // The crop is checked only in cases that give one, to about two decimals; the boxes are compared
  // in whole units.
  const { x, y, w, h } = normalizeCrop(seen.crop);
  if (crop)
    expect({ x, y, w, h }).toEqual(
      Object.fromEntries(Object.entries(crop).map(([side, value]) => [side, expect.closeTo(value, 2)])),
    );
});

const kinds: PictureKind[] = ['camera', 'remote', 'screen', 'web', 'image', 'media'];
const aspects = fc.constantFrom(9 / 16, 3 / 4, 1, 4 / 3, 640 / 352, 16 / 9, 2.35);
/**
 * Positions reach well beyond the frame, so parked and overhanging layers occur too. Each box is
 * then used plain, turned by 90 degrees or cropped to its right half, or gives way to a full frame
 * with a matching crop.
 */
const arrangedLayer = fc
  .tuple(
    fc.integer({ min: -900, max: 1500 }),
    fc.integer({ min: -900, max: 1000 }),
    fc.integer({ min: 40, max: 1100 }),
    aspects,
  )
  .chain(([x, y, w, aspect]) =>
    fc.constantFrom<SourceBox>(
      { ...box(x, y, w, w / aspect) },
      { ...box(x, y, w, w / aspect), rotation: 90 },
      { ...box(x, y, w, w / aspect), crop: rightHalf },
      { ...box(0, 0, 960, 540), crop: cropToAspect(aspect, 16 / 9) },
    ),
  );

/**
 * Less than one unit apart counts as the same place, the tolerance that `isSameBox` uses too.
 */
const expectSameBox = (box: Box, other: Box) => {
  for (const side of ['x', 'y', 'w', 'h'] as const) expect(Math.abs(box[side] - other[side])).toBeLessThan(1);
};

test('what the operator moves is seen where they put it, and nothing comes into the frame or leaves it by itself', () => {
  const move = fc.integer({ min: -700, max: 700 });
  fc.assert(
    fc.property(fc.constantFrom(...kinds), arrangedLayer, aspects, move, move, (kind, layer, aspect, dx, dy) => {
      // The picture's shape is drawn separately from the layer's, so the two often disagree and
      // the seen box differs from the stored one.
      const picture = { width: 1000 * aspect, height: 1000 };
      const seenNow = (place: SourceBox) => seenOf(kind, place, picture, 'landscape');
      const after = (change: Partial<SourceBox>) => ({
        ...layer,
        ...placeAfter(kind, layer, change, picture, 'landscape'),
      });
      const { x, y, w, h } = seenNow(layer);
      const frame = designFrameFor('landscape');
      // `offFrameEdge` judges the upright box, which says little about a turned layer, so those
      // are left out.
      if (!layer.rotation) expect(offFrameEdge({ x, y, w, h }, frame)).toBe(offFrameEdge(layer, frame));
      // A press without a drag changes nothing.
      expect(after({ x, y, w, h })).toEqual(layer);
      // The drag starts from the seen box, not from the stored one, because that is what the
      // operator takes hold of. Width and height stay, which makes it a pure move.
      const moved = { x: x + dx, y: y + dy, w, h };
      expectSameBox(seenNow(after(moved)), moved);
    }),
    { numRuns: 5000 },
  );
});
