import { type Box, type Crop, cropInPixels, fitBoxToPicture } from '../composition';
import type { DrawingContext } from './ownLayer';

/** The backdrop reaches beyond the box, where its blur would fade into the black around it. */
export const BACKDROP_SCALE = 1.12;

/** A picture of another shape than its box stands over a blurred copy of itself instead of between black bars. */
export const fitPictureWithBackdrop = (
  pictureWidth: number,
  pictureHeight: number,
  box: Box,
): { picture: Box; backdrop?: Box } => {
  if (!(pictureWidth > 0 && pictureHeight > 0 && box.w > 0 && box.h > 0)) return { picture: box };
  const picture = fitBoxToPicture(box, { width: pictureWidth, height: pictureHeight });
  if (box.w - picture.w < 1 && box.h - picture.h < 1) return { picture };
  const scale = Math.max(box.w / pictureWidth, box.h / pictureHeight) * BACKDROP_SCALE;
  const w = pictureWidth * scale;
  const h = pictureHeight * scale;
  return { picture, backdrop: { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h } };
};

const isUsable = ({ w, h }: Crop): boolean => w > 0 && w <= 1 && h > 0 && h <= 1;

/** Gives the rectangle of the sharp picture, or nothing when the image has no size yet. */
export const drawPictureWithBackdrop = (
  context: DrawingContext,
  image: CanvasImageSource,
  imageWidth: number,
  imageHeight: number,
  box: Box,
  crop?: Crop,
): Box | undefined => {
  if (!(imageWidth > 0 && imageHeight > 0)) return undefined;
  const part = cropInPixels(crop && isUsable(crop) ? crop : undefined, imageWidth, imageHeight);
  const { picture, backdrop } = fitPictureWithBackdrop(part.w, part.h, box);
  const draw = (place: Box) =>
    context.drawImage(image, part.x, part.y, part.w, part.h, place.x, place.y, place.w, place.h);
  context.save();
  context.beginPath();
  context.rect(box.x, box.y, box.w, box.h);
  context.clip();
  context.fillStyle = '#000';
  context.fillRect(box.x, box.y, box.w, box.h);
  if (backdrop) {
    context.filter = `blur(${Math.max(4, Math.round(Math.max(box.w, box.h) * 0.015))}px)`;
    draw(backdrop);
    context.filter = 'none';
    context.globalAlpha = 0.35;
    context.fillRect(box.x, box.y, box.w, box.h);
    context.globalAlpha = 1;
  }
  draw(picture);
  context.restore();
  return picture;
};
