import { type Box, centreOf } from '../composition';
import type { DrawingContext } from './ownLayer';
import type { PicturePlacement } from './picturePlacement';

/**
 * Draws the picture of a layer where `placePicture` has put it. `image` holds just the part that shows (a bitmap of the
 * size of `placement.picture` is copied 1:1), or the whole picture, of which `part` is that part in its pixels.
 */
export const drawPicture = (
  context: DrawingContext,
  { box, rotation, picture, isMirrored, hasBlackBars }: PicturePlacement,
  image: CanvasImageSource,
  part?: Box,
): void => {
  const isTurned = rotation % 360 !== 0;
  if (isTurned || isMirrored) context.save();
  if (isTurned) {
    const pivot = centreOf(box);
    context.translate(pivot.x, pivot.y);
    context.rotate((rotation * Math.PI) / 180);
    context.translate(-pivot.x, -pivot.y);
  }
  if (hasBlackBars) {
    context.fillStyle = '#000';
    context.fillRect(box.x, box.y, box.w, box.h);
  }
  if (isMirrored) {
    context.translate(2 * picture.x + picture.w, 0);
    context.scale(-1, 1);
  }
  if (part) context.drawImage(image, part.x, part.y, part.w, part.h, picture.x, picture.y, picture.w, picture.h);
  else context.drawImage(image, picture.x, picture.y, picture.w, picture.h);
  if (isTurned || isMirrored) context.restore();
};
