import { type Box, type Crop, fullCrop, type Size } from '../composition';

/**
 * A picture that is mostly transparent travels as the part of it that can be seen. A track keeps the pixels of a frame
 * and its duration, but forgets where in the picture they lie, so the duration says that. No other frame lasts for years.
 */
const OF_A_PART = 2 ** 50;
/** Enough for 4095 pixels. */
const FIELD = 2 ** 12;

/** The duration of a frame that holds this part, in whole pixels, of a picture of this size. */
export const durationOfPart = ({ x, y }: Pick<Box, 'x' | 'y'>, { width, height }: Size): number =>
  [height, width, y, x].reduce((sum, value) => sum * FIELD + value, OF_A_PART / FIELD ** 4);

/** What a frame holds of its picture. */
export const partOfFrame = ({ duration, codedWidth, codedHeight }: VideoFrame): Crop => {
  if (!duration || duration < OF_A_PART) return fullCrop();
  const [x = 0, y = 0, width = 1, height = 1] = [0, 1, 2, 3].map(
    (field) => Math.floor(duration / FIELD ** field) % FIELD,
  );
  return { x: x / width, y: y / height, w: codedWidth / width, h: codedHeight / height };
};
