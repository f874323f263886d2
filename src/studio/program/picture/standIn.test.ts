/*
 * Checks which bitmap of a delivery is borrowed for a layer that has none of its own yet, and
 * which part of it is drawn. Deliveries are built with the real `placePicture`, so the crops under
 * test are the ones it yields for a 1280 × 720 source.
 */
import { expect, test } from 'vitest';
import { type PicturePlacement, placePicture, stageFor, type VideoLayer } from '../../drawing';
import type { Delivery } from '../../feeds';
import { standInFor } from './standIn';

const size = { width: 1280, height: 720 };
const stage = stageFor('landscape', { width: 1920, height: 1080 });
const layerWith = (crop?: object) =>
  ({ type: 'camera', box: { x: 0, y: 0, w: 480, h: 270 }, rotation: 0, crop }) as VideoLayer;

/** A delivery: for each crop a bitmap of this width, in a frame of 16 to 9. */
const delivered = (...held: [crop: object | undefined, width: number][]): Delivery => ({
  edition: 1,
  sequence: 1,
  size,
  bitmaps: held.map(([, width]) => ({ width, height: (width * 9) / 16 }) as ImageBitmap),
  placed: Object.fromEntries(
    held.map(([crop], bitmap) => {
      const placement = placePicture(layerWith(crop), stage, size) as PicturePlacement;
      return [`${bitmap}`, { placement, bitmap, filters: '' }];
    }),
  ),
});

/**
 * The bottom right quarter, as fractions of the frame; `other` is the top left one, and the two
 * share no area.
 */
const quarter = { x: 0.5, y: 0.5, w: 0.5, h: 0.5 };
const other = { x: 0, y: 0, w: 0.5, h: 0.5 };

// In the second case the sharper bitmap shows the wrong quarter, so the whole one, 320 × 180,
// gives its lower right 160 × 90. In the third, a quarter 320 × 180 in size must fill in for the
// whole, which would be 640 × 360 at that scale and begins 320 to the left and 180 above the
// bitmap, hence the negative start.
test.each([
  {
    name: 'the sharpest that holds all of it',
    wanted: undefined,
    held: delivered([undefined, 320], [undefined, 640]),
    part: [640, 0, 0, 640, 360],
  },
  {
    name: 'the part of the whole that it shows, and no more',
    wanted: quarter,
    held: delivered([other, 960], [undefined, 320]),
    part: [320, 160, 90, 160, 90],
  },
  {
    name: 'what there is of it',
    wanted: undefined,
    held: delivered([quarter, 320]),
    part: [320, -320, -180, 640, 360],
  },
])('a layer without its own picture is drawn from $name', ({ wanted, held, part }) => {
  const shown = standInFor({ key: 'new', layer: layerWith(wanted), stage }, held);
  // The placement is the wanted layer's own, whatever bitmap is borrowed; only `part` differs.
  expect(shown?.placement.picture).toEqual({ x: 0, y: 0, w: 960, h: 540 });
  const { x, y, w, h } = shown?.part ?? {};
  expect([shown?.bitmap.width, x, y, w, h]).toEqual(part);
});

test('no bitmap stands in for a part that it does not contain', () => {
  expect(standInFor({ key: 'new', layer: layerWith(quarter), stage }, delivered([other, 960]))).toBeUndefined();
});
