import { FULL_CROP, sameCrop } from './crop';
import type { Crop } from './sources';
import { clamp, finiteOr } from './values';

export const BORDER_MAX_FRACTION = 0.42;
export const BORDER_MIN_FRACTION = 0.012;

export type Borders = { top: number; bottom: number; left: number; right: number };
export type Pixel = { r?: number; g?: number; b?: number };
type DetectOptions = { channelCeiling?: number; samplesPerLine?: number; maxFraction?: number };
type CropOptions = { minFraction?: number; maxTrimFraction?: number };

const samplePositions = (length: number, samples: number): number[] => {
  const count = Math.min(samples, length);
  return Array.from({ length: count }, (_, index) =>
    Math.min(length - 1, Math.floor(((index + 0.5) * length) / count)),
  );
};

const countDark = (lines: number, isDark: (line: number) => boolean): number => {
  let count = 0;
  while (count < lines && isDark(count)) count += 1;
  return count;
};

/** Counts the black lines at each edge of a picture. Reads a few pixels of each line, and stops at a bright one. */
export const detectBlackBorders = (
  read: (x: number, y: number) => Pixel | null | undefined,
  pictureWidth: number,
  pictureHeight: number,
  options: DetectOptions = {},
): Borders => {
  const width = Math.floor(finiteOr(pictureWidth, 0));
  const height = Math.floor(finiteOr(pictureHeight, 0));
  if (width < 2 || height < 2) return { top: 0, bottom: 0, left: 0, right: 0 };
  const ceiling = Math.max(0, finiteOr(options.channelCeiling, 14));
  const samples = Math.max(3, Math.floor(finiteOr(options.samplesPerLine, 24)));
  const fraction = clamp(finiteOr(options.maxFraction, BORDER_MAX_FRACTION), 0, 0.5);

  const isDark = (x: number, y: number): boolean => {
    const pixel = read(x, y);
    return !!pixel && [pixel.r, pixel.g, pixel.b].every((channel) => (channel ?? 255) <= ceiling);
  };
  const columns = samplePositions(width, samples);
  const rows = samplePositions(height, samples);
  const isRowDark = (y: number) => columns.every((x) => isDark(x, y));
  const isColumnDark = (x: number) => rows.every((y) => isDark(x, y));
  const mostRows = Math.floor(height * fraction);
  const mostColumns = Math.floor(width * fraction);
  return {
    top: countDark(mostRows, isRowDark),
    bottom: countDark(mostRows, (line) => isRowDark(height - 1 - line)),
    left: countDark(mostColumns, isColumnDark),
    right: countDark(mostColumns, (line) => isColumnDark(width - 1 - line)),
  };
};

/** Two bars of one picture may differ by this many lines, because the line where a bar ends can be partly dark. */
const UNEVEN_LINES = 1;

/**
 * Keeps only bars of the same width on opposite sides. A single black side may be the empty part of a window, such as a
 * terminal, where something appears later.
 */
export const evenBorders = ({ top, bottom, left, right }: Borders): Borders => {
  const evened = (one: number, other: number) => (Math.abs(one - other) <= UNEVEN_LINES ? Math.min(one, other) : 0);
  const down = evened(top, bottom);
  const across = evened(left, right);
  return { top: down, bottom: down, left: across, right: across };
};

/** The crop that removes black borders. `undefined` if they are thin, or so wide that they belong to the picture. */
export const bordersToCrop = (
  borders: Borders,
  width: number,
  height: number,
  { minFraction = BORDER_MIN_FRACTION, maxTrimFraction = BORDER_MAX_FRACTION }: CropOptions = {},
): Crop | undefined => {
  const fractionOf = (border: number, size: number) => {
    const fraction = Math.max(0, finiteOr(border, 0)) / Math.max(1, finiteOr(size, 1));
    return fraction < minFraction ? 0 : fraction;
  };
  const top = fractionOf(borders.top, height);
  const bottom = fractionOf(borders.bottom, height);
  const left = fractionOf(borders.left, width);
  const right = fractionOf(borders.right, width);
  const most = clamp(finiteOr(maxTrimFraction, BORDER_MAX_FRACTION), 0, 0.9);
  if (top + bottom > most || left + right > most) return undefined;
  const crop = { x: left, y: top, w: 1 - left - right, h: 1 - top - bottom };
  return sameCrop(crop, FULL_CROP) ? undefined : crop;
};
