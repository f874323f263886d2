import { type Box, type Crop, cropInPixels, type Size } from '../composition';
import type { DrawingContext } from './context';

/**
 * A canvas in main memory: pictures travel between workers as pixels, and a canvas on the graphics card would have to
 * be read back for every frame. Set `hasAlpha` only for pictures that can be transparent: such a canvas must be cleared
 * before it is used again, and is slower to show.
 */
export const pixelContext = (canvas: OffscreenCanvas, hasAlpha = false): OffscreenCanvasRenderingContext2D => {
  const context = canvas.getContext('2d', { alpha: hasAlpha, willReadFrequently: true });
  if (!context) throw new Error('This browser cannot create a canvas.');
  return context;
};

export const openPixelCanvas = ({ width, height }: Size, hasAlpha?: boolean) =>
  pixelContext(new OffscreenCanvas(width, height), hasAlpha);

export const clearCanvas = (context: OffscreenCanvasRenderingContext2D): void =>
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);

/** Setting a canvas's size clears it and allocates new memory, even if the size is the same. */
export const ensureSize = (canvas: OffscreenCanvas, { width, height }: Size): void => {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
};

/**
 * Canvases that are used in turn. A frame or `createImageBitmap` shares its canvas's pixels. If it is closed before
 * that canvas's next turn, the memory is reused; otherwise the browser allocates more. Allocation is the slow part: 20
 * to 50 ms for a 1080p picture in a virtual machine, against 0.3 ms for copying it. Canvases with an alpha channel come
 * cleared.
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
    /** Frees the memory at once: in a worker that makes little garbage, the browser collects it late. */
    release: () => {
      for (const context of contexts.splice(0)) if (context) ensureSize(context.canvas, { width: 0, height: 0 });
    },
  };
};
export type CanvasRing = ReturnType<typeof createCanvasRing>;

export const wholeOf = ({ width, height }: Size): Box => ({ x: 0, y: 0, w: width, h: height });

/**
 * Draws one picture at any size. Down to half its size, the browser's fast filter takes every pixel into account. Below
 * that it drops thin lines, and small print on a shared screen would flicker, so the picture is halved first. That
 * happens once for everyone who draws it, on canvases that are kept: the browser's better filter allocates memory each
 * time.
 */
export const createScaler = (hasAlpha?: boolean) => {
  // A canvas of the page needs the half that it has drawn until the display's next frame, so there are several.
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
