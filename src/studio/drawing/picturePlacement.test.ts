/*
 * Checks where a layer's picture lands in the output, which part of it is shown, and how a frame
 * that holds only a part of its picture narrows that. Boxes are given in stage units, results in
 * output pixels, and crops in fractions of the whole picture.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Box } from '../composition';
import { durationOfPart, narrowPlacement, partOfFrame, placePicture, stageFor } from '.';
import type { PictureLayer } from './programLayers';

const hd = { width: 1920, height: 1080 };
/**
 * The landscape stage is 960 x 540 units, so one unit is two pixels of this output.
 */
const stage = stageFor('landscape', hd);
/**
 * The extra fields come last, so they can replace the defaults, such as the type.
 */
const cameraAt = (box: Box, fields: object = {}): PictureLayer => ({
  id: 'a',
  sourceId: 'a',
  type: 'camera',
  z: 0,
  rotation: 0,
  transparent: false,
  box,
  ...fields,
});
const whole = { x: 0, y: 0, w: 1, h: 1 };

// In the filled square, a 16:9 picture keeps 1080 / 1920 = 0.5625 of its width, and half of the
// rest, 0.21875, is cut on each side. The enlarged picture starts 960 of its 3840 units left of
// the stage, so its crop starts at 0.25.
test.each([
  {
    name: 'partly off the stage, where it is',
    layer: cameraAt({ x: -100, y: 0, w: 320, h: 180 }),
    expected: { picture: { x: -200, y: 0, w: 640, h: 360 }, crop: whole },
  },
  {
    name: 'of another shape than its place, without bars',
    layer: cameraAt({ x: 0, y: 0, w: 320, h: 320 }, { type: 'media' }),
    expected: { box: { x: 0, y: 0, w: 640, h: 360 }, picture: { x: 0, y: 0, w: 640, h: 360 }, crop: whole },
  },
  {
    name: 'that fills its box, cut to it',
    layer: cameraAt({ x: 0, y: 0, w: 270, h: 270 }, { type: 'screen', fill: true }),
    expected: {
      picture: { x: 0, y: 0, w: 540, h: 540 },
      crop: { x: 0.21875, y: 0, w: 0.5625, h: 1 },
    },
  },
  {
    name: 'enlarged far beyond the frame, only what shows',
    layer: cameraAt({ x: -960, y: -540, w: 3840, h: 2160 }),
    expected: {
      picture: { x: 0, y: 0, w: 1920, h: 1080 },
      crop: { x: 0.25, y: 0.25, w: 0.25, h: 0.25 },
    },
  },
  { name: 'wholly off the stage, not at all', layer: cameraAt({ x: -400, y: 0, w: 320, h: 180 }), expected: undefined },
])('a picture is drawn $name', ({ layer, expected }) => {
  const placed = placePicture(layer, stage, hd);
  if (expected) expect(placed).toMatchObject(expected);
  else expect(placed).toBeUndefined();
});

test('a mirrored guest shows the side that the operator cropped to', () => {
  const layer = cameraAt(
    { x: 0, y: 0, w: 480, h: 540 },
    {
      type: 'remote',
      isMirrored: true,
      crop: { x: 0.1, y: 0, w: 0.5, h: 1 },
    },
  );
  // The operator's crop runs from 0.1 to 0.6 of the mirrored picture. In the picture itself that
  // is 1 - 0.6 = 0.4 to 0.9.
  expect(placePicture(layer, stage, hd)).toMatchObject({ isMirrored: true, crop: { x: 0.4, w: 0.5 } });
});

test('a portrait frame is centred in a landscape output', () => {
  const layer = cameraAt({ x: 0, y: 0, w: 540, h: 304 });
  // At this height, a portrait frame is 608 pixels wide, which leaves (1920 - 608) / 2 = 656 on
  // each side.
  expect(placePicture(layer, stageFor('portrait', hd), hd)?.box).toEqual({ x: 656, y: 0, w: 608, h: 342 });
});

test('no layer needs a bitmap much larger than the output, whatever its size and rotation', () => {
  const side = fc.integer({ min: 1, max: 20000 });
  const place = fc.integer({ min: -10000, max: 1000 });
  fc.assert(
    fc.property(place, place, side, side, fc.integer({ min: 0, max: 359 }), (x, y, w, h, rotation) => {
      const placed = placePicture(cameraAt({ x, y, w, h }, { rotation }), stage, hd);
      if (!placed) return;
      const { picture, crop } = placed;
      // A rotated layer can show at most the output's diagonal, about 2203 pixels. The 2 allows
      // for rounding to whole pixels.
      expect(Math.max(picture.w, picture.h)).toBeLessThanOrEqual(Math.hypot(hd.width, hd.height) + 2);
      expect(Math.min(crop.x, crop.y)).toBeGreaterThanOrEqual(-1e-9);
      expect(Math.max(crop.x + crop.w, crop.y + crop.h)).toBeLessThanOrEqual(1 + 1e-9);
    }),
  );
});

test.each([
  { name: 'where it lies in the whole', crop: whole, expected: { x: 960, y: 400, w: 480, h: 100 } },
  { name: 'cut to the crop of its layer', crop: { x: 0, y: 0, w: 0.75, h: 1 }, expected: undefined },
  { name: 'not at all outside of that crop', crop: { x: 0, y: 0, w: 1, h: 0.5 }, expected: undefined },
])('a part of a picture is drawn $name', ({ crop, expected }) => {
  // The part covers the right half of the picture's width and its rows 800 to 1000. The uncropped
  // layer is 960 x 540 pixels and starts at 480, so the part lands at 480 + 0.5 * 960 = 960 and
  // 800 / 1080 * 540 = 400.
  const frame = { duration: durationOfPart({ x: 960, y: 800 }, hd), codedWidth: 960, codedHeight: 200 } as VideoFrame;
  const placement = placePicture(cameraAt({ x: 240, y: 0, w: 480 * crop.w, h: 270 * crop.h }, { crop }), stage, hd);
  const narrowed = placement && narrowPlacement(placement, partOfFrame(frame));
  if (expected) return expect(narrowed?.picture).toEqual(expected);
  // Every pixel that is left shows the same part as before, at the same scale.
  const { picture, crop: shown } = narrowed ?? {};
  // The crop to the upper half ends at row 540, above the part, so nothing is left to draw.
  expect(Boolean(narrowed)).toBe(crop.h === 1);
  if (!picture || !shown || !placement) return;
  expect(shown.w / picture.w).toBeCloseTo(placement.crop.w / placement.picture.w);
  // The part starts at 0.5 and the crop ends at 0.75, so only what lies between them shows.
  expect([shown.x, shown.x + shown.w]).toEqual([expect.closeTo(0.5, 2), expect.closeTo(0.75, 2)]);
});

// Durations are in microseconds. Even an hour, 3.6 billion, is far below the 2 ** 50 from which a
// duration describes a part.
test('frames of other sources hold their whole picture, however long they last', () => {
  for (const duration of [null, 0, 33_333, 3_600_000_000])
    expect(partOfFrame({ duration, codedWidth: 640, codedHeight: 360 } as VideoFrame)).toEqual(whole);
});
