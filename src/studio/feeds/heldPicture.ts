import type { Crop, Size } from '../composition';
import { createScaler, type DrawingContext, ensureSize, openOpaqueCanvas, wholeOf } from '../drawing';

/** A phone that is held upright sends its frames lying, and says how they must be turned. */
type TurnedFrame = VideoFrame & { rotation?: number };

const NO_SIZE = { width: 1, height: 1 };

export const sizeOfFrame = ({ displayWidth, displayHeight }: VideoFrame): Size => ({
  width: displayWidth,
  height: displayHeight,
});

/** A source's frame as RGBA. Drawing a frame converts it each time; this converts it once for all who show it. */
export const createHeldPicture = () => {
  const converted = openOpaqueCanvas(NO_SIZE);
  const upright = openOpaqueCanvas(NO_SIZE);
  const scaler = createScaler();
  let pixels = new ImageData(1, 1);
  let heldSize: Size | undefined;

  const turned = (rotation: number): OffscreenCanvas => {
    const { width, height } = converted.canvas;
    ensureSize(upright.canvas, rotation % 180 === 0 ? { width, height } : { width: height, height: width });
    upright.resetTransform();
    upright.translate(upright.canvas.width / 2, upright.canvas.height / 2);
    upright.rotate((rotation * Math.PI) / 180);
    upright.drawImage(converted.canvas, -width / 2, -height / 2);
    return upright.canvas;
  };

  return {
    /** The size in which the source is meant to be seen. Its pixels may have another one. */
    size: () => heldSize,
    take: async (frame: TurnedFrame) => {
      const size = sizeOfFrame(frame);
      const { width, height } = frame.visibleRect ?? size;
      if (pixels.width !== width || pixels.height !== height) pixels = new ImageData(width, height);
      await frame.copyTo(pixels.data, { format: 'RGBA' });
      ensureSize(converted.canvas, { width, height });
      converted.putImageData(pixels, 0, 0);
      scaler.load(frame.rotation ? turned(frame.rotation) : converted.canvas);
      heldSize = size;
    },
    /** Fills a canvas with a part of the picture. */
    drawInto: (context: DrawingContext, crop?: Crop) => scaler.draw(context, wholeOf(context.canvas), crop),
  };
};
export type HeldPicture = ReturnType<typeof createHeldPicture>;
