/*
 * Checks filters by what they do to a few pixels. `filtered` takes a filter through
 * `addSourceFilter`, `passOf` and a fresh pixel memory, so a test covers the prepared data, the
 * memory layout and the kernel together. Expected colours can be worked out by hand from the
 * settings.
 */
import { expect, test, vi } from 'vitest';
import { addSourceFilter } from '../sourceFilters';
import { type PersonMask, passOf } from './passes';
import { openPixelMemory } from './pixelMemory';

type Pixel = [red: number, green: number, blue: number, alpha: number];

vi.stubGlobal(
  'ImageData',
  class {
    constructor(readonly data: Uint8ClampedArray) {}
  },
);

/**
 * Two steps a side make 2 ** 3 = 8 entries of three channels, hence 24 numbers. All are 0, so this
 * table turns every colour black.
 */
const TABLE = { size: 2, colours: new Float32Array(24) };
const given = { file: { kind: 'lut' as const, table: TABLE }, person: () => ({}) as PersonMask };

/** An odd width and height: rows do not begin at whole groups of four pixels. */
const filtered = (kind: string, settings: object, pixels: Pixel[], width = pixels.length, more: object = given) => {
  const size = { width, height: pixels.length / width };
  const filter = addSourceFilter([], kind)[0];
  const pass =
    filter && passOf({ ...filter, settings: { ...filter.settings, ...settings } }, { ...given, ...more, size });
  if (!pass) throw new Error(`${kind} does nothing`);
  const memory = openPixelMemory(size.width, size.height);
  memory.load(Uint8ClampedArray.from(pixels.flat()));
  // `run` would catch the error and leave the pass out. Throwing again from its handler makes the
  // test fail instead.
  const onFailed = (error: unknown) => {
    throw error;
  };
  const { data } = memory.run([{ pass, onFailed }]);
  return pixels.map((_, at) => [...data.slice(at * 4, at * 4 + 4)] as Pixel);
};

const GREEN: Pixel = [0, 177, 64, 255];
/**
 * About half of each channel of `GREEN`: the same hue in shadow.
 */
const SHADED: Pixel = [0, 88, 32, 255];
const SKIN: Pixel = [200, 140, 120, 255];
const GREY: Pixel = [100, 100, 100, 128];

test('a green wall disappears with its shadows, and a person in front of it stays', () => {
  const [wall, shadow, skin, grey] = filtered('chromaKey', { spillReduction: 0 }, [GREEN, SHADED, SKIN, GREY]);
  expect([wall?.[3], shadow?.[3]]).toEqual([0, 0]);
  expect([skin, grey]).toEqual([SKIN, GREY]);
  // The excess of green is 200 - 0.5 * 100 - 0.5 * 100 = 100, and full spill reduction removes it
  // all. Half of alpha 255 is 127.5, which becomes 128.
  const [rim] = filtered('chromaKey', { similarity: 1, spillReduction: 100, opacity: 50 }, [[100, 200, 100, 255]]);
  expect(rim).toEqual([100, 100, 100, 128]);
  const [blue, green] = filtered('chromaKey', { keyColor: 'blue' }, [[0, 71, 187, 255], GREEN]);
  expect([blue?.[3], green?.[3]]).toEqual([0, 255]);
});

/**
 * Five pixels, so the last group of four is incomplete. Alpha 0 and 3 are among them, because
 * colours must survive under transparency, too.
 */
const ANY: Pixel[] = [[0, 1, 2, 3], [250, 128, 17, 255], GREEN, SKIN, [255, 255, 255, 0]];

// Brightness 20 adds 0.2 * 255 = 51 to each channel. Gamma 200 squares: (200 / 255) ** 2 * 255 is
// about 157. Without saturation, each channel becomes the brightness, here 151. Turning pure red
// by 180 degrees gives a negative red, which ends at 0, and 0.426 * 255, about 109, for green and
// blue.
test.each([
  { settings: {}, from: SKIN, to: SKIN },
  { settings: { brightness: 20 }, from: SKIN, to: [251, 191, 171, 255] },
  { settings: { contrast: -100 }, from: SKIN, to: [128, 128, 127, 255] },
  { settings: { gamma: 200 }, from: SKIN, to: [157, 77, 56, 255] },
  { settings: { saturation: -100 }, from: SKIN, to: [151, 151, 151, 255] },
  { settings: { hue: 180 }, from: [255, 0, 0, 255], to: [0, 109, 109, 255] },
  { settings: { opacity: 50 }, from: GREY, to: [100, 100, 100, 64] },
] as { settings: object; from: Pixel; to: Pixel }[])(
  'colours with $settings: $from becomes $to',
  ({ settings, from, to }) => {
    const [result = []] = filtered('colorCorrection', settings, [from]);
    for (const [channel, value] of to.entries())
      expect(Math.abs((result[channel] ?? 0) - value)).toBeLessThanOrEqual(1);
  },
);

test('filters with neutral settings change no pixel', () => {
  const identity = { size: 3, colours: new Float32Array(81) };
  // Red changes fastest, then green, then blue: entry 5 is (1, 0.5, 0).
  for (let entry = 0; entry < 27; entry += 1)
    identity.colours.set([(entry % 3) / 2, (Math.floor(entry / 3) % 3) / 2, Math.floor(entry / 9) / 2], entry * 3);
  expect(filtered('colorCorrection', {}, ANY)).toEqual(ANY);
  expect(filtered('sharpen', { amount: 0 }, ANY)).toEqual(ANY);
  expect(filtered('lut', {}, ANY, 5, { file: { kind: 'lut', table: identity } })).toEqual(ANY);
  // The black table from `given` must have no effect at amount 0.
  expect(filtered('lut', { amount: 0 }, ANY)).toEqual(ANY);
});

test('a LUT changes the colours of a picture, fully or by half', () => {
  const colours = TABLE.colours.map((_, at) => (at % 3 === 0 ? 1 : 0));
  const red = { file: { kind: 'lut', table: { size: 2, colours } } };
  expect(filtered('lut', {}, [SKIN, GREY], 2, red)).toEqual([
    [255, 0, 0, 255],
    [255, 0, 0, 128],
  ]);
  expect(filtered('lut', { amount: 50 }, [[100, 100, 100, 255]], 1, red)).toEqual([[178, 50, 50, 255]]);
});

test('an edge gets sharper within its own row and column', () => {
  const line = (...values: number[]) => values.map((value): Pixel => [value, value, value, 255]);
  // Amount 50 adds a quarter of the difference. In the middle column that is (4 * 100 - 440) / 4 =
  // -10. On the right, the pixel stands in for its missing neighbour: (4 * 140 - 520) / 4 = 10.
  const sharpened = filtered(
    'sharpen',
    { amount: 50 },
    [...line(100, 100, 140), ...line(100, 100, 140), ...line(100, 100, 140)],
    3,
  );
  expect(sharpened.map(([value]) => value)).toEqual([100, 90, 150, 100, 90, 150, 100, 90, 150]);
});

test('the room is blurred, and the person is neither blurred nor smeared into it', () => {
  const width = 67;
  const height = 41;
  const isPerson = (at: number) => at % width >= 32;
  // Behind the person is a wall of fine stripes.
  const stripe = (at: number): Pixel => ((at % width) % 2 === 0 ? [0, 0, 0, 255] : [200, 200, 200, 255]);
  const pixels = Array.from(
    { length: width * height },
    (_, at): Pixel => (isPerson(at) ? [255, 0, 0, 255] : stripe(at)),
  );
  const data = Uint8Array.from(pixels, (_, at) => (isPerson(at) ? 255 : 0));
  const result = filtered('backgroundBlur', {}, pixels, width, { person: () => ({ width, height, data }) });
  const row = result.slice(20 * width, 21 * width);
  // The stripes average 100 in every channel. Red that leaked from the person would lift red above
  // green.
  for (const [red, green] of row.slice(2, 26)) {
    expect(Math.abs(red - 100)).toBeLessThan(16);
    expect(Math.abs(red - green)).toBeLessThan(8);
  }
  expect(row.slice(40)).toEqual(pixels.slice(20 * width + 40, 21 * width));
});
