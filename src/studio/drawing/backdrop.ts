import { type Box, type Crop, cropInPixels, fitBoxToPicture, type Size } from '../composition';
import { type DrawingContext, keepingState, openCanvas } from './context';

/** The backdrop is larger than its box, because its blur fades to black at the edges. */
export const BACKDROP_SCALE = 1.12;

/** A picture with another shape than its box gets a blurred copy of itself behind it, instead of black bars. */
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

/** At full resolution, this blur takes 80 ms for a 1080p frame. At an eighth of it, nobody sees a difference. */
const BLURRED_AT = 1 / 8;

/** A small copy of a part of a picture, blurred and darkened. It is stretched when it is drawn. */
const drawBlurred = (image: CanvasImageSource, part: Box, place: Box, blur: number): OffscreenCanvas => {
  const { canvas, context } = openCanvas(Math.ceil(place.w * BLURRED_AT), Math.ceil(place.h * BLURRED_AT));
  context.filter = `blur(${blur * BLURRED_AT}px)`;
  context.drawImage(image, part.x, part.y, part.w, part.h, 0, 0, canvas.width, canvas.height);
  context.filter = 'none';
  context.fillStyle = 'rgba(0, 0, 0, 0.35)';
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
};

/** For a picture that moves: `draw` fills the canvas, which is stretched over the backdrop's place. */
export const drawOutOfFocus = (context: DrawingContext, draw: () => void): void => {
  const { width, height } = context.canvas;
  // Draw the sharp picture first: without it, the blur would fade to black at the edges.
  draw();
  context.filter = `blur(${Math.max(1, Math.max(width, height) * 0.015)}px)`;
  draw();
  context.filter = 'none';
  context.fillStyle = 'rgba(0, 0, 0, 0.35)';
  context.fillRect(0, 0, width, height);
};

/** The size at which a backdrop is drawn. */
export const backdropSize = ({ w, h }: Box): Size => ({
  width: Math.max(1, Math.ceil(w * BLURRED_AT)),
  height: Math.max(1, Math.ceil(h * BLURRED_AT)),
});

const isUsable = ({ w, h }: Crop): boolean => w > 0 && w <= 1 && h > 0 && h <= 1;

/** Returns the rectangle of the sharp picture, or `undefined` while the image has no size. */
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
  keepingState(context, () => {
    context.beginPath();
    context.rect(box.x, box.y, box.w, box.h);
    context.clip();
    context.fillStyle = '#000';
    context.fillRect(box.x, box.y, box.w, box.h);
    if (backdrop) {
      const blur = Math.max(4, Math.round(Math.max(box.w, box.h) * 0.015));
      context.drawImage(drawBlurred(image, part, backdrop, blur), backdrop.x, backdrop.y, backdrop.w, backdrop.h);
    }
    context.drawImage(image, part.x, part.y, part.w, part.h, picture.x, picture.y, picture.w, picture.h);
  });
  return picture;
};
