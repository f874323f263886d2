/*
 * Checks the picture and list helpers with small made-up inputs, so no X server is needed. The
 * expected numbers can be worked out by hand.
 */
import { inflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { bandsOf } from './bands';
import { screensOf } from './desktop';
import { drawPointer } from './pointer';
import { iconOf, stillOf } from './stillPictures';

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

// Each row gives a name, the changes and the expected bands. In the second, the boxes span x 20 to
// 80 and y 100 to 310, hence 60 by 210.
test.each([
  ['changes far apart travel alone', [box(5, 500, 9, 20), box(0, 0, 4, 10)], [box(0, 0, 4, 10), box(5, 500, 9, 20)]],
  [
    'rows that overlap travel once',
    [box(50, 100, 10, 200), box(20, 150, 10, 10), box(70, 290, 10, 20)],
    [box(20, 100, 60, 210)],
  ],
  ['what happens on another display is left out', [box(0, -300, 9, 200), box(0, 1080, 9, 50), box(1920, 0, 9, 9)], []],
  [
    'what reaches over an edge is cut',
    [box(-5, -10, 20, 20), box(1910, 1070, 50, 50)],
    [box(0, 0, 15, 10), box(1910, 1070, 10, 10)],
  ],
])('%s', (_name, changes, bands) => {
  expect(bandsOf(changes, { width: 1920, height: 1080 })).toEqual(bands);
});

test('a pointer at the right edge of a band does not reappear on the left', () => {
  const halfWhite = new Uint8Array(2 * 2 * 4).fill(128);
  const rows = new Uint8Array(3 * 2 * 4).fill(100);
  drawPointer({ ...box(22, 9, 2, 2), shape: 1, pixels: halfWhite }, rows, box(20, 10, 3, 2));
  // Only blue values are compared. The pointer covers x 22 and 23, but the band ends before 23,
  // which would land on the next row's first pixel. The one drawn pixel is 128 + 100 * (1 - 128 /
  // 255), cut to 177.
  expect([...rows.filter((_value, at) => at % 4 === 0)]).toEqual([100, 100, 177, 100, 100, 100]);
});

test('a display keeps its id and name when another one is added before it', () => {
  const at = (id: string, x: number) => {
    const bounds = { x, y: 0, width: 1920, height: 1080 };
    return { id, connector: id, bounds, workArea: bounds, isPrimary: false };
  };
  const [, before] = screensOf([at('DP-1.2', 1920), at('eDP-1', 0)]);
  // The answer is sorted from left to right, so the new display moves this one from second to
  // third place.
  const [, , after] = screensOf([at('DP-1.2', 3840), at('eDP-1', 0), at('HDMI-1', 1920)]);
  expect(before).toMatchObject({ id: 'screen:DP-1_2', name: 'Screen DP-1.2', target: { area: { x: 1920 } } });
  expect(after).toMatchObject({ id: before?.id, name: before?.name, target: { area: { x: 3840 } } });
});

test('a pixel of a thumbnail is the mean of the original pixels, in RGBA order', () => {
  const red = [0, 0, 200, 0];
  const blue = [100, 0, 0, 0];
  const pixels = Uint8Array.from([red, blue, blue, red].flat());
  const { dataUrl, ...size } = stillOf({ width: 2, height: 2, pixels, hasAlpha: false }, { width: 5, height: 1 });
  const png = Buffer.from(dataUrl.split(',')[1] ?? '', 'base64');
  expect(size).toEqual({ width: 1, height: 1 });
  // After the filter byte 0, red is 400 / 4 and blue 200 / 4; alpha is 255 because the source has
  // none.
  expect([...inflateSync(png.subarray(png.indexOf('IDAT') + 4))]).toEqual([0, 100, 0, 50, 255]);
});

test('an incomplete icon is not read', () => {
  // A complete 2 by 1 icon comes first. The second claims 60,000 by 60,000 pixels but brings one,
  // so reading stops and the first is kept.
  const offered = Buffer.from(Uint32Array.from([2, 1, 0, 0, 60_000, 60_000, 0]).buffer);
  expect(iconOf(offered)).toMatchObject({ width: 2, height: 1 });
});
