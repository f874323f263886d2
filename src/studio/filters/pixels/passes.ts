/*
 * Turns a filter's settings into a `Pass`: bytes for the kernel, and a function that calls it.
 * What depends on settings, file and size is computed once in `passOf`, while the kernel goes
 * through the picture at each run. Addresses are known only at run time, so each `run` derives
 * them from `extra`. The byte layouts and argument orders here must match `pixels.assembly.ts`,
 * and change together with it.
 */
import type { FilterSettings } from '../catalogue';
import type { FilterFile } from '../files/filterFile';
import type { Lut } from '../files/lut';
import type { SourceFilter } from '../sourceFilters';
import { bendsColours, colourTables, LUMA } from './colourTables';
import { pictureOver } from './maskPicture';
import type { Pass, Places } from './pixelMemory';

type Size = { width: number; height: number };

/** One byte for each pixel, 255 where the person is. */
export type PersonMask = Size & { data: Uint8Array<ArrayBuffer> };

/**
 * One shared object, because the pixel memory compares `data` by identity to decide whether to
 * copy.
 */
const NO_DATA = new Uint8Array();
const share = (percent: unknown): number => Math.min(100, Math.max(0, Number(percent))) / 100;
/**
 * Views the whole buffer and ignores any offset, so it suits only arrays that fill their buffer.
 */
const bytesOf = ({ buffer }: { buffer: ArrayBuffer }) => new Uint8Array(buffer);

const mapColours = ({ kernel, from, to, pixels, extra }: Places) => kernel.mapColours(from, to, pixels, extra);

const KEY_COLOURS: Record<string, string> = { green: '#00b140', blue: '#0047bb' };

const keyColourOf = ({ keyColor, customColor }: FilterSettings): [number, number, number] => {
  const colour = KEY_COLOURS[String(keyColor)] ?? String(customColor);
  // Expects a `#` and six hex digits: `#00b140` gives 0, 177 and 64.
  const value = Number.parseInt(colour.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
};

const chromaKey = (settings: FilterSettings): Pass => {
  const [red, green, blue] = keyColourOf(settings);
  // The same formula as for each pixel in `keyOut`, with the same factors and the same lower
  // limit, which keeps a black key from dividing by zero. Dividing by the brightness makes light
  // and dark shades of a colour agree.
  const luma = Math.max(red * LUMA[0] + green * LUMA[1] + blue * LUMA[2], 0.0255);
  const keyBlue = ((blue - luma) / luma) * 0.5389;
  const keyRed = ((red - luma) / luma) * 0.635;
  const softness = share(settings.smoothness);
  // Green wins a tie, then blue.
  const strongest = green >= Math.max(red, blue) ? 1 : blue >= red ? 2 : 0;
  const rim = [0, 1, 2].map((channel) => (channel === strongest ? 1 : -0.5));
  // In the order of the parameters of `keyOut`. Without softness, the huge factor makes a hard
  // edge and avoids a division by zero.
  const key = [keyBlue, keyRed, share(settings.similarity), softness > 0 ? 1 / softness : 1e9];
  const isBent = bendsColours(settings);
  return {
    data: isBent ? bytesOf(colourTables({ ...settings, saturation: 0, hue: 0 }, 100)) : NO_DATA,
    run: (places) => {
      const { kernel, from, to, pixels } = places;
      kernel.keyOut(from, to, pixels, ...key, share(settings.spillReduction), ...rim, share(settings.opacity));
      // Works in place on the result of `keyOut`. The tables were made with 100 percent opacity,
      // as `keyOut` has already applied it.
      if (isBent) mapColours({ ...places, from: to });
    },
  };
};

const colorCorrection = (settings: FilterSettings): Pass => ({
  data: bytesOf(colourTables(settings, share(settings.opacity) * 100)),
  run: mapColours,
});

const sharpen = ({ amount }: FilterSettings): Pass => ({
  data: NO_DATA,
  // Amount 100 gives 16384, which the kernel reads as 16384 / 32768, half of the difference.
  run: ({ kernel, from, to, width, height }) =>
    kernel.sharpen(from, to, width, height, Math.min(32767, share(amount) * 2 * 8192)),
});

const STEP_BYTES = 8;

/** Mixes in the old colours here, when the table is made, so that it costs nothing per pixel. */
const gradingData = ({ size, colours }: Lut, amount: number) => {
  // Eight numbers per entry: its own colour in the first four, the next entry towards red in the
  // last four.
  const grid = new Int16Array(size ** 3 * 8);
  for (let entry = 0; entry < size ** 3; entry += 1) {
    const place = [entry % size, Math.floor(entry / size) % size, Math.floor(entry / size ** 2)];
    for (const channel of [0, 1, 2]) {
      const old = (place[channel] ?? 0) / (size - 1);
      const graded = Math.round((old + ((colours[entry * 3 + channel] ?? 0) - old) * amount) * 255 * 64);
      grid[entry * 8 + channel] = graded;
      // Also fills the second half of the entry before. Where red is 0, that entry belongs to
      // another row.
      if (place[0] !== 0) grid[entry * 8 - 4 + channel] = graded;
    }
  }
  const steps = new Int32Array((256 * STEP_BYTES) / 4);
  for (let value = 0; value < 256; value += 1) {
    const place = (value / 255) * (size - 1);
    // The last cell begins at `size - 2`, so that it still has a neighbour. With size 3, value 255
    // lies at place 2: cell 1, share 1, stored as 32767 because 32768 does not fit into 16 bits.
    const cell = Math.min(size - 2, Math.floor(place));
    steps.set([cell * 16, Math.min(32767, Math.round((place - cell) * 32768))], value * 2);
  }
  const data = new Uint8Array(grid.byteLength + steps.byteLength);
  data.set(bytesOf(grid));
  data.set(bytesOf(steps), grid.byteLength);
  return { data, stepsAt: grid.byteLength };
};

const lut = ({ amount }: FilterSettings, table: Lut): Pass => {
  const { data, stepsAt } = gradingData(table, share(amount));
  return {
    data,
    run: ({ kernel, from, to, pixels, extra }) =>
      kernel.gradeColours(from, to, pixels, extra, extra + stepsAt, table.size),
  };
};

/** How much of the picture stays visible at each pixel of the mask. */
const coverOf = (mask: Uint8ClampedArray, { blendMode, opacity, invert }: FilterSettings) => {
  const strength = share(opacity);
  // One byte per pixel, rounded up to four, since the kernel loads four at once: five pixels take
  // 8 bytes.
  const cover = new Uint8Array(Math.ceil(mask.length / 16) * 4);
  for (let at = 0; at < mask.length; at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = mask.subarray(at, at + 4);
    const luma = (red * LUMA[0] + green * LUMA[1] + blue * LUMA[2]) / 255;
    const shown = (alpha / 255) * (blendMode === 'luminance' ? luma : 1);
    // At strength 0 this is 255 whatever the mask shows; at 0.5, a hidden pixel keeps 128.
    cover[at / 4] = Math.round(255 * (1 - strength + (invert ? 1 - shown : shown) * strength));
  }
  return cover;
};

const BLENDS = ['multiply', 'screen', 'add'];

const imageMask = (settings: FilterSettings, picture: ImageBitmap, size: Size): Pass => {
  // The index is the kernel's `mode`. Any other blend mode gives -1 and changes only alpha.
  const blend = BLENDS.indexOf(String(settings.blendMode));
  // `coverOf` applies the opacity itself, so the mask is drawn at full strength for it.
  const mask = pictureOver(picture, size, String(settings.fit), blend < 0 ? 1 : share(settings.opacity));
  if (blend < 0)
    return {
      data: coverOf(mask, settings),
      run: ({ kernel, from, to, pixels, extra }) => kernel.coverPixels(from, to, pixels, extra),
    };
  return {
    data: bytesOf(mask as Uint8ClampedArray<ArrayBuffer>),
    run: ({ kernel, from, to, pixels, extra }) => kernel.blendPixels(from, to, pixels, extra, blend),
  };
};

const BLUR_RADII: Record<string, number> = { weak: 0.008, medium: 0.017, strong: 0.03 };
const SAMPLES = 16;
const GOLDEN_ANGLE = 2.39996323;
const bytesUp = (count: number) => Math.ceil(count / 16) * 16;

/**
 * Blurs the room in a small copy. The larger the radius, the smaller the copy: so a strong blur takes no longer, and
 * sixteen samples are enough.
 */
const backgroundBlur = ({ strength }: FilterSettings, { width, height }: Size, person: () => PersonMask): Pass => {
  const radius = Math.max(2, height * (BLUR_RADII[String(strength)] ?? 0.017));
  // `shrinkRoom` reads four pixels at a time, so blocks need at least 4 a side. Beyond 16 a side,
  // its 16-bit sums would overflow. A strong blur at height 1080 has radius 32.4 and shift 3.
  const shift = Math.min(4, Math.max(2, Math.round(Math.log2(radius / 4))));
  const small = { width: Math.ceil(width / 2 ** shift), height: Math.ceil(height / 2 ** shift) };
  // No offset reaches farther than this, so samples near the border stay inside the padded copy.
  const margin = Math.ceil(radius / 2 ** shift) + 1;
  const paddedWidth = small.width + 2 * margin;
  // The square root spreads the samples evenly over the disc's area. Offsets are in bytes, 16 per
  // pixel, and hold only for this padded width.
  const offsets = Int32Array.from({ length: SAMPLES }, (_, sample) => {
    const distance = (Math.sqrt((sample + 0.5) / SAMPLES) * radius) / 2 ** shift;
    const angle = (sample + 0.5) * GOLDEN_ANGLE;
    return (Math.round(Math.sin(angle) * distance) * paddedWidth + Math.round(Math.cos(angle) * distance)) * 16;
  });

  // Space for a mask of up to 256 by 256. The sizes below follow the kernel's formats: 2 bytes per
  // share, 16 per room pixel, 8 per blurred pixel.
  const maskBytes = bytesUp(256 * 256);
  const personBytes = bytesUp(small.width * small.height * 2);
  const roomBytes = paddedWidth * (small.height + 2 * margin) * 16;
  const spreadBytes = bytesUp((small.width + 2) * small.height * 8 + 16);
  const lineBytes = 2 ** shift * 8 + bytesUp((small.width + 2) * 8) + 16;
  return {
    data: bytesOf(offsets),
    workspace: maskBytes + personBytes + roomBytes + spreadBytes + lineBytes,
    run: ({ kernel, from, to, extra, memory }) => {
      // Asked at each run, so a new mask needs no new pass.
      const found = person();
      // The areas lie one after the other, in the sizes that `workspace` adds up.
      const mask = extra + offsets.byteLength;
      const share = mask + maskBytes;
      const room = share + personBytes;
      const spread = room + roomBytes;
      // A fresh view each time, because growing the memory detaches the old buffer.
      new Uint8Array(memory.buffer, mask, found.data.length).set(found.data);
      // Each step needs the one before: the shares weight the shrunken room, the blur reads that
      // room, and `placeRoom` mixes the blur with the sharp picture.
      kernel.placePerson(mask, found.width, found.height, share, small.width, small.height);
      kernel.shrinkRoom(from, width, height, shift, share, room, small.width, small.height, margin);
      kernel.spreadRoom(room, share, spread, small.width, small.height, margin, extra, SAMPLES);
      kernel.placeRoom(from, to, width, height, shift, spread, small.width, small.height, spread + spreadBytes);
    },
  };
};

type Given = { size: Size; file?: FilterFile; person: () => PersonMask };

/** The pass that applies a filter to pictures of this size. `undefined` without the file that it needs. */
export const passOf = ({ kind, settings }: SourceFilter, { size, file, person }: Given): Pass | undefined => {
  switch (kind) {
    case 'chromaKey':
      return chromaKey(settings);
    case 'colorCorrection':
      return colorCorrection(settings);
    case 'sharpen':
      return sharpen(settings);
    case 'lut':
      return file?.kind === 'lut' ? lut(settings, file.table) : undefined;
    case 'imageMask':
      return file?.kind === 'image' ? imageMask(settings, file.picture, size) : undefined;
    case 'backgroundBlur':
      return backgroundBlur(settings, size, person);
    default:
      return undefined;
  }
};
