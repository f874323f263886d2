import { inflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { bandsOf } from './bands';
import { screensOf } from './desktop';
import { drawPointer } from './pointer';
import { iconOf, stillOf } from './stillPictures';

test.each([
  [
    'changes far apart travel alone',
    [
      [500, 20],
      [0, 10],
    ],
    [
      [0, 10],
      [500, 20],
    ],
  ],
  [
    'rows that overlap travel once',
    [
      [100, 200],
      [150, 10],
      [290, 20],
    ],
    [[100, 210]],
  ],
  [
    'what happens on another display is left out',
    [
      [-300, 200],
      [1080, 50],
    ],
    [],
  ],
  [
    'what reaches over an edge is cut',
    [
      [-10, 20],
      [1070, 50],
    ],
    [
      [0, 10],
      [1070, 10],
    ],
  ],
])('%s', (_name, changes, bands) => {
  const changed = changes.map(([y = 0, height = 0]) => ({ y, height }));
  expect(bandsOf(changed, 1080).map(({ top, rows }) => [top, rows])).toEqual(bands);
});

test('a pointer at the right edge does not come in again on the left', () => {
  const halfWhite = new Uint8Array(2 * 2 * 4).fill(128);
  const rows = new Uint8Array(3 * 2 * 4).fill(100);
  drawPointer({ x: 2, y: 9, width: 2, height: 2, shape: 1, pixels: halfWhite }, rows, 3, { top: 10, rows: 2 });
  expect([...rows.filter((_value, at) => at % 4 === 0)]).toEqual([100, 100, 177, 100, 100, 100]);
});

test('a display keeps its id and name when another one comes before it', () => {
  const at = (id: string, x: number) => {
    const bounds = { x, y: 0, width: 1920, height: 1080 };
    return { id, bounds, workArea: bounds };
  };
  const [, before] = screensOf([at('DP-1.2', 1920), at('eDP-1', 0)]);
  const [, , after] = screensOf([at('DP-1.2', 3840), at('eDP-1', 0), at('HDMI-1', 1920)]);
  expect(before).toMatchObject({ id: 'screen:DP-1_2', name: 'Screen DP-1.2', target: { area: { x: 1920 } } });
  expect(after).toMatchObject({ id: before?.id, name: before?.name, target: { area: { x: 3840 } } });
});

test('a thumbnail has the mean colour of what it stands for, red first', () => {
  const [red, blue] = [
    [0, 0, 200, 0],
    [100, 0, 0, 0],
  ];
  const pixels = Uint8Array.from([red, blue, blue, red].flat());
  const { dataUrl, ...size } = stillOf({ width: 2, height: 2, pixels, hasAlpha: false }, { width: 5, height: 1 });
  const png = Buffer.from(dataUrl.split(',')[1] ?? '', 'base64');
  expect(size).toEqual({ width: 1, height: 1 });
  expect([...inflateSync(png.subarray(png.indexOf('IDAT') + 4))]).toEqual([0, 100, 0, 50, 255]);
});

test('an icon that claims more pixels than it brings is not read', () => {
  const offered = Buffer.from(Uint32Array.from([2, 1, 0, 0, 60_000, 60_000, 0]).buffer);
  expect(iconOf(offered)).toMatchObject({ width: 2, height: 1 });
});
