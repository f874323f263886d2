import type { Box, Size } from '../composition';
import type { DrawingContext } from './context';

/**
 * A canvas without transparency that stays in the processor's memory. Pictures travel between workers as pixels, and a
 * canvas on the graphics card would be read back for every frame.
 */
export const opaqueContext = (canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D => {
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true });
  if (!context) throw new Error('This browser gives no canvas to draw on.');
  return context;
};

export const openOpaqueCanvas = ({ width, height }: Size) => opaqueContext(new OffscreenCanvas(width, height));

/** Setting a size empties a canvas and takes new memory, also when it is the same size. */
export const ensureSize = (canvas: OffscreenCanvas, { width, height }: Size): void => {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
};

/**
 * Down to half the size every pixel of the source takes part in the cheap filter. Below that it would drop thin lines,
 * and small print on a shared screen would flicker, so the picture is halved first.
 */
export const drawScaled = (context: DrawingContext, image: CanvasImageSource, part: Box, place: Box): void => {
  context.imageSmoothingQuality = part.w > place.w * 2 || part.h > place.h * 2 ? 'medium' : 'low';
  context.drawImage(image, part.x, part.y, part.w, part.h, place.x, place.y, place.w, place.h);
};

export const wholeOf = ({ width, height }: Size): Box => ({ x: 0, y: 0, w: width, h: height });
