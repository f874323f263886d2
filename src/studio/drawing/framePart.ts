import { type Box, type Crop, fullCrop, type Size } from '../composition';

/**
 * Of a mostly transparent picture, only the visible part is sent. A track keeps a frame's pixels and its duration, but
 * not where in the picture the pixels belong, so the duration encodes that. No real frame lasts that long: it is years.
 */
const OF_A_PART = 2 ** 50;
/** Enough for 4095 pixels. */
const FIELD = 2 ** 12;

/** The duration of a frame that holds this part, in whole pixels, of a picture of this size. */
export const durationOfPart = ({ x, y }: Pick<Box, 'x' | 'y'>, { width, height }: Size): number =>
  [height, width, y, x].reduce((sum, value) => sum * FIELD + value, OF_A_PART / FIELD ** 4);

/** The part of its picture that a frame holds. */
export const partOfFrame = ({ duration, codedWidth, codedHeight }: VideoFrame): Crop => {
  if (!duration || duration < OF_A_PART) return fullCrop();
  const field = (index: number) => Math.floor(duration / FIELD ** index) % FIELD;
  const width = field(2);
  const height = field(3);
  return { x: field(0) / width, y: field(1) / height, w: codedWidth / width, h: codedHeight / height };
};
