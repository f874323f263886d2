import { type Box, type Crop, fullCrop, intersectBoxes, normalizeCrop, type Size } from '../composition';
import { clearCanvas, createScaler, type DrawingContext, ensureSize, openPixelCanvas, partOfFrame } from '../drawing';

/** A phone that is held upright sends its frames lying, and says how they must be turned. */
type TurnedFrame = VideoFrame & { rotation?: number };

const NO_SIZE = { width: 1, height: 1 };

export const sizeOfFrame = ({ displayWidth, displayHeight }: VideoFrame): Size => ({
  width: displayWidth,
  height: displayHeight,
});

/** As RGBA, BGRA or I420A. */
export const frameHasAlpha = ({ format }: VideoFrame): boolean => format?.includes('A') ?? false;

const openCanvases = (hasAlpha: boolean) => ({
  hasAlpha,
  converted: openPixelCanvas(NO_SIZE, hasAlpha),
  upright: openPixelCanvas(NO_SIZE, hasAlpha),
  scaler: createScaler(hasAlpha),
});

/** A box in fractions of another one. */
const boxIn = (box: Box, whole: Box): Box => ({
  x: (box.x - whole.x) / whole.w,
  y: (box.y - whole.y) / whole.h,
  w: box.w / whole.w,
  h: box.h / whole.h,
});

/** A source's frame as RGBA. Drawing a frame converts it each time; this converts it once for all who show it. */
export const createHeldPicture = () => {
  let canvases = openCanvases(false);
  let pixels = new ImageData(1, 1);
  let heldSize: Size | undefined;
  let part = fullCrop();

  const turned = (rotation: number): OffscreenCanvas => {
    const { converted, upright, hasAlpha } = canvases;
    const { width, height } = converted.canvas;
    ensureSize(upright.canvas, rotation % 180 === 0 ? { width, height } : { width: height, height: width });
    upright.resetTransform();
    if (hasAlpha) clearCanvas(upright);
    upright.translate(upright.canvas.width / 2, upright.canvas.height / 2);
    upright.rotate((rotation * Math.PI) / 180);
    upright.drawImage(converted.canvas, -width / 2, -height / 2);
    return upright.canvas;
  };

  return {
    /** The size in which the source is meant to be seen. Its pixels may have another one. */
    size: () => heldSize,
    hasAlpha: () => canvases.hasAlpha,
    /** What is held of the picture. Nothing is to be seen of the rest. */
    part: () => part,
    take: async (frame: TurnedFrame) => {
      const size = sizeOfFrame(frame);
      const { width, height } = frame.visibleRect ?? size;
      if (pixels.width !== width || pixels.height !== height) pixels = new ImageData(width, height);
      // Pixels in this order are copied as they are. Asked for RGBA, the browser would convert them.
      await frame.copyTo(pixels.data, { format: frame.format === 'RGBX' ? 'RGBX' : 'RGBA' });
      const hasAlpha = frameHasAlpha(frame);
      if (hasAlpha !== canvases.hasAlpha) canvases = openCanvases(hasAlpha);
      const { converted, scaler } = canvases;
      ensureSize(converted.canvas, { width, height });
      converted.putImageData(pixels, 0, 0);
      scaler.load(frame.rotation ? turned(frame.rotation) : converted.canvas);
      heldSize = size;
      part = partOfFrame(frame);
    },
    /** Fills a canvas with a part of the picture. One with transparency must be empty. */
    drawInto: (context: DrawingContext, crop?: Crop) => {
      const wanted = normalizeCrop(crop);
      const held = intersectBoxes(wanted, part);
      if (!held) return;
      const { width, height } = context.canvas;
      const place = boxIn(held, wanted);
      const onCanvas = { x: place.x * width, y: place.y * height, w: place.w * width, h: place.h * height };
      canvases.scaler.draw(context, onCanvas, boxIn(held, part));
    },
  };
};
export type HeldPicture = ReturnType<typeof createHeldPicture>;
