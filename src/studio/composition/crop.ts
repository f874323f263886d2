/*
 * Repairs crops and converts between three measures: fractions of a picture, pixels of that
 * picture, and boxes on the canvas. Every calculation here first passes its crop through
 * normalizeCrop, so missing or broken values are settled in one place and later divisions have no
 * zero divisor. On this rest the functions that undo a crop, fit a cropped picture into a box, and
 * style an element that holds the whole picture.
 */
import type { Box, Size } from './frame';
import type { Crop } from './sources';
import { clamp, finiteOr } from './values';

export const MIN_CROP_SIZE = 0.0001;
export const FULL_CROP: Readonly<Crop> = Object.freeze({ x: 0, y: 0, w: 1, h: 1 });
/**
 * A new object each time, for callers that need a crop they can change; the shared constant is
 * frozen.
 */
export const fullCrop = (): Crop => ({ ...FULL_CROP });

export type Fit = 'contain' | 'cover';
export type PartialBox = Partial<Box> | null | undefined;

/**
 * A value that is missing or not finite becomes the least one too.
 */
const atLeast = (least: number, value: unknown): number => Math.max(least, finiteOr(value, least));

/** A box with sides of at least 1, so that it is safe to divide by them. */
export const solidBox = ({ x, y, w, h }: Partial<Box>): Box => ({
  x: finiteOr(x, 0),
  y: finiteOr(y, 0),
  w: atLeast(1, w),
  h: atLeast(1, h),
});

export const solidSize = ({ width, height }: Partial<Size>): Size => ({
  width: atLeast(1, width),
  height: atLeast(1, height),
});

export const normalizeCrop = (crop?: PartialBox, minimum = MIN_CROP_SIZE): Crop => {
  // The minimum is itself kept between MIN_CROP_SIZE and 1, or the upper limit 1 - least could
  // fall below 0.
  const least = clamp(finiteOr(minimum, MIN_CROP_SIZE), MIN_CROP_SIZE, 1);
  // The position is settled before the size and leaves room for the least size. The size is then
  // cut to what remains: x = 0.9 with w = 0.5 gives w = 0.1.
  const x = clamp(finiteOr(crop?.x, 0), 0, 1 - least);
  const y = clamp(finiteOr(crop?.y, 0), 0, 1 - least);
  return { x, y, w: clamp(finiteOr(crop?.w, 1), least, 1 - x), h: clamp(finiteOr(crop?.h, 1), least, 1 - y) };
};

export const sameCrop = (first?: PartialBox, second?: PartialBox, tolerance = 0.000001): boolean => {
  // Comparing repaired crops makes a missing crop equal to the full one.
  const a = normalizeCrop(first);
  const b = normalizeCrop(second);
  return (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(a[side] - b[side]) <= tolerance);
};

export const cropInPixels = (crop: PartialBox, width: number, height: number): Box => {
  const picture = solidSize({ width, height });
  const { x, y, w, h } = normalizeCrop(crop);
  return { x: x * picture.width, y: y * picture.height, w: w * picture.width, h: h * picture.height };
};

type Cropped = { id: string; crop?: Crop };
export type CropMap = Record<string, Crop>;

/**
 * Layers without a crop get the full one, so each id given has an entry.
 */
export const cropMap = (layers: readonly Cropped[]): CropMap =>
  Object.fromEntries(layers.map(({ id, crop }) => [id, normalizeCrop(crop)]));

/** Shows the whole picture again, without moving or rescaling the part that was visible. */
export const uncropBox = (box: Box, crop?: PartialBox): { box: Box; crop: Crop } => {
  const { x, y, w, h } = solidBox(box);
  const part = normalizeCrop(crop);
  return {
    box: { x: x - (part.x * w) / part.w, y: y - (part.y * h) / part.h, w: w / part.w, h: h / part.h },
    crop: fullCrop(),
  };
};

/** The largest box of the cropped picture's shape, centred in the given one. */
export const fitBoxToPicture = (box: Box, picture: Size, crop?: PartialBox): Box => {
  const { x, y, w, h } = solidBox(box);
  const part = cropInPixels(crop, picture.width, picture.height);
  const aspect = part.w / part.h;
  // If the box is wider than the picture's shape, the height is used in full and the width
  // shrinks; otherwise the other way round.
  const fitted = w / h > aspect ? { w: h * aspect, h } : { w, h: w / aspect };
  return { x: x + (w - fitted.w) / 2, y: y + (h - fitted.h) / 2, ...fitted };
};

type FitOptions = { crop?: PartialBox; sourceWidth: number; sourceHeight: number; destination: Box; fit?: Fit };

/** `source` is in pixels of the picture. With "cover", the returned `destination` is larger than the given one. */
export const fitCroppedSource = ({ crop, sourceWidth, sourceHeight, destination, fit }: FitOptions) => {
  const source = cropInPixels(crop, sourceWidth, sourceHeight);
  const width = atLeast(0, destination.w);
  const height = atLeast(0, destination.h);
  const across = width / Math.max(0.0001, source.w);
  const down = height / Math.max(0.0001, source.h);
  // The smaller scale fits the whole crop inside, the larger leaves no gap. Without `fit` the crop
  // is contained.
  const scale = fit === 'cover' ? Math.max(across, down) : Math.min(across, down);
  const w = source.w * scale;
  const h = source.h * scale;
  return {
    source,
    destination: {
      x: finiteOr(destination.x, 0) + (width - w) / 2,
      y: finiteOr(destination.y, 0) + (height - h) / 2,
      w,
      h,
    },
  };
};

type PresentationOptions = Omit<FitOptions, 'destination'> & { wrapper: Box };

/** Lays out an element that shows the whole picture so that only the crop is seen. */
export const cropPresentationStyle = ({ wrapper, ...options }: PresentationOptions) => {
  const { x, y, w, h } = normalizeCrop(options.crop);
  const { destination } = fitCroppedSource({ ...options, destination: wrapper });
  // The element is laid out at the fitted size of the crop but holds the whole picture, so it is
  // enlarged until the cropped part has that size. A crop of 0.5 x 0.4 gives scales of 2 and 2.5.
  // They differ because the element has the crop's shape, so the picture must be stretched to fill
  // the element for its proportions to come out right.
  const scaleX = 1 / w;
  const scaleY = 1 / h;
  // In the order that CSS expects: top, right, bottom, left. Rounding can take the right and
  // bottom below 0, where an inset would reach outside the picture.
  const insets = [y, Math.max(0, 1 - x - w), Math.max(0, 1 - y - h), x].map((inset) => `${inset * 100}%`);
  // `left` and `top` move the element back by the enlarged part before the crop. That holds only
  // while scaling starts at the top left corner, hence the transform origin.
  return {
    scaleX,
    scaleY,
    width: destination.w,
    height: destination.h,
    left: destination.x - x * destination.w * scaleX,
    top: destination.y - y * destination.h * scaleY,
    transformOrigin: '0 0',
    clipPath: `inset(${insets.join(' ')})`,
  };
};
