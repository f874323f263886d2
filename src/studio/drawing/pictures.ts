import { type Box, centreOf } from '../composition';
import { type DrawingContext, keepingState, turnAbout } from './context';
import type { PicturePlacement } from './picturePlacement';

/**
 * Draws a layer's picture at the place that `placePicture` found. `image` is either only the visible part (a bitmap of
 * the size of `placement.picture` is copied 1:1), or the whole picture; then `part` is the visible part, in pixels.
 */
export const drawPicture = (
  context: DrawingContext,
  { box, rotation, picture, isMirrored }: PicturePlacement,
  image: CanvasImageSource,
  part?: Box,
): void =>
  keepingState(context, () => {
    if (rotation % 360 !== 0) turnAbout(context, centreOf(box), rotation);
    if (isMirrored) {
      context.translate(2 * picture.x + picture.w, 0);
      context.scale(-1, 1);
    }
    if (part) context.drawImage(image, part.x, part.y, part.w, part.h, picture.x, picture.y, picture.w, picture.h);
    else context.drawImage(image, picture.x, picture.y, picture.w, picture.h);
  });
