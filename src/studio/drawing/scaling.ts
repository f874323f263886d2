import { type Box, type Crop, cropInPixels, type Size } from '../composition';
import type { DrawingContext } from './context';

/**
 * A canvas that stays in the processor's memory. Pictures travel between workers as pixels, and a canvas on the graphics
 * card would be read back for every frame. Only pictures that can be transparent need one `hasAlpha`: it must be cleared
 * before it is used again, and costs more wherever it is shown.
 */
export const pixelContext = (canvas: OffscreenCanvas, hasAlpha = false): OffscreenCanvasRenderingContext2D => {
  const context = canvas.getContext('2d', { alpha: hasAlpha, willReadFrequently: true });
  if (!context) throw new Error('This browser gives no canvas to draw on.');
  return context;
};

export const openPixelCanvas = ({ width, height }: Size, hasAlpha?: boolean) =>
  pixelContext(new OffscreenCanvas(width, height), hasAlpha);

export const clearCanvas = (context: OffscreenCanvasRenderingContext2D): void =>
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);

/** Setting a size empties a canvas and takes new memory, also when it is the same size. */
export const ensureSize = (canvas: OffscreenCanvas, { width, height }: Size): void => {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
};

/**
 * Canvases that are drawn on in turn. A frame or `createImageBitmap` shares a canvas's pixels; if it is closed when that
 * canvas's turn comes again, they are used again, and if not, the browser takes new ones. New memory is what costs:
 * 20 to 50 ms for a 1080p picture in a virtual machine, against 0.3 ms for copying it. Those that have an alpha channel come empty.
 */
export const createCanvasRing = (length: number, hasAlpha = false) => {
  const contexts: OffscreenCanvasRenderingContext2D[] = [];
  let turn = 0;
  return {
    next: (size: Size): OffscreenCanvasRenderingContext2D => {
      turn = (turn + 1) % length;
      const context = contexts[turn] ?? openPixelCanvas(size, hasAlpha);
      contexts[turn] = context;
      ensureSize(context.canvas, size);
      if (hasAlpha) clearCanvas(context);
      return context;
    },
    /** At once: a worker that makes little garbage collects it late. */
    release: () => {
      for (const context of contexts.splice(0)) if (context) ensureSize(context.canvas, { width: 0, height: 0 });
    },
  };
};
export type CanvasRing = ReturnType<typeof createCanvasRing>;

export const wholeOf = ({ width, height }: Size): Box => ({ x: 0, y: 0, w: width, h: height });

/**
 * Draws one picture in any size. Down to half its size every pixel takes part in the cheap filter. Below that the
 * filter drops thin lines, and small print on a shared screen would flicker, so the picture is halved first: once for
 * all who draw it, and into canvases that stay, where the browser's better filter takes new memory each time.
 */
export const createScaler = (hasAlpha?: boolean) => {
  // A canvas of the page holds the half that it has drawn until the display's next frame.
  const halves: CanvasRing[] = [];
  let steps: (OffscreenCanvas | ImageBitmap)[] = [];

  const halve = (picture: OffscreenCanvas | ImageBitmap): OffscreenCanvas => {
    const size = { width: Math.ceil(picture.width / 2), height: Math.ceil(picture.height / 2) };
    const ring = halves[steps.length - 1] ?? createCanvasRing(3, hasAlpha);
    halves[steps.length - 1] = ring;
    const context = ring.next(size);
    context.drawImage(picture, 0, 0, size.width, size.height);
    steps.push(context.canvas);
    return context.canvas;
  };

  return {
    load: (picture: OffscreenCanvas | ImageBitmap) => {
      steps = [picture];
    },
    draw: (context: DrawingContext, place: Box, crop?: Crop): void => {
      let [picture] = steps;
      if (!picture) return;
      let part = cropInPixels(crop, picture.width, picture.height);
      for (let step = 1; part.w > place.w * 2 && part.h > place.h * 2; step += 1) {
        picture = steps[step] ?? halve(picture);
        part = cropInPixels(crop, picture.width, picture.height);
      }
      context.drawImage(picture, part.x, part.y, part.w, part.h, place.x, place.y, place.w, place.h);
    },
  };
};
