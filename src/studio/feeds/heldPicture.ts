import { freeBuffer } from '../../freeBuffer';
import { createPictureCache } from '../../pictureCache';
import { type Box, type Crop, fullCrop, intersectBoxes, normalizeCrop, type Size } from '../composition';
import { clearCanvas, createScaler, type DrawingContext, ensureSize, openPixelCanvas, partOfFrame } from '../drawing';
import { type FilterRunner, filtersNeedTransparency, type SourceFilter } from '../filters';

/** A phone held upright sends its frames sideways, with the rotation that puts them upright. */
type TurnedFrame = VideoFrame & { rotation?: number };

/** A viewer that has paused for longer must not get the old picture. */
const WATCHED_WITHIN_MS = 500;

const NO_SIZE = { width: 1, height: 1 };

export const sizeOfFrame = ({ displayWidth, displayHeight }: VideoFrame): Size => ({
  width: displayWidth,
  height: displayHeight,
});

/** True for RGBA, BGRA and I420A. */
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

type Shape = { hasAlpha: boolean; rotation?: number; part?: Crop };

/** Pixels on a canvas, scaled from there for everyone who shows them. */
const createPainting = () => {
  let canvases = openCanvases(false);
  /** The part of the picture that the pixels hold. The rest is invisible. */
  let held = fullCrop();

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
    paint: (pixels: ImageData, { hasAlpha, rotation, part = fullCrop() }: Shape) => {
      if (hasAlpha !== canvases.hasAlpha) canvases = openCanvases(hasAlpha);
      const { converted, scaler } = canvases;
      ensureSize(converted.canvas, pixels);
      converted.putImageData(pixels, 0, 0);
      scaler.load(rotation ? turned(rotation) : converted.canvas);
      held = part;
    },
    hasAlpha: () => canvases.hasAlpha,
    /** The pixels after the rotation. */
    readBack: (): ImageData => {
      const { width, height } = canvases.upright.canvas;
      return canvases.upright.getImageData(0, 0, width, height);
    },
    /** Fills a canvas with a part of the picture. For a transparent picture, the canvas must be empty. */
    drawInto: (context: DrawingContext, crop?: Crop) => {
      const wanted = normalizeCrop(crop);
      const seen = intersectBoxes(wanted, held);
      if (!seen) return;
      const { width, height } = context.canvas;
      const place = boxIn(seen, wanted);
      const onCanvas = { x: place.x * width, y: place.y * height, w: place.w * width, h: place.h * height };
      canvases.scaler.draw(context, onCanvas, boxIn(seen, held));
    },
  };
};
type Painting = ReturnType<typeof createPainting>;
export type ShownPicture = Pick<Painting, 'hasAlpha' | 'drawInto'>;

/**
 * A source's frame as RGBA, with and without filters. Drawing a frame converts it every time. Here it is converted once
 * for everyone who shows it, and each chain of filters runs once, if somebody shows it.
 */
export const createHeldPicture = (filters: FilterRunner) => {
  /** `taken` is the number of the picture that has been painted, `shownAtMs` the time when a viewer last got it. */
  const openEntry = () => ({ painting: createPainting(), taken: 0, shownAtMs: 0 });
  const own = openEntry();
  /**
   * Dragging a filter's slider makes a new chain many times a second, so each takes over the canvases of an unused one.
   */
  let spare: ReturnType<typeof openEntry> | undefined;
  const filtered = createPictureCache<ReturnType<typeof openEntry>>(1, (unused) => {
    spare = unused;
  });
  let pixels = new ImageData(1, 1);
  let upright: ImageData | undefined;
  let held: (Required<Shape> & { size: Size }) | undefined;
  let taken = 0;
  /** Pictures up to this number must not be shown again. */
  let forgotten = 0;

  const paintOwn = (shape: Required<Shape>): Painting => {
    if (own.taken !== taken) own.painting.paint(pixels, shape);
    own.taken = taken;
    return own.painting;
  };

  return {
    /** The size at which the source is meant to be seen. Its pixels may have another size. */
    size: () => held?.size,
    part: () => held?.part ?? fullCrop(),
    take: async (frame: TurnedFrame) => {
      const size = sizeOfFrame(frame);
      const { width, height } = frame.visibleRect ?? size;
      if (pixels.width !== width || pixels.height !== height) pixels = new ImageData(width, height);
      // RGBX pixels are copied as they are. If it were asked for RGBA, the browser would convert them.
      await frame.copyTo(pixels.data, { format: frame.format === 'RGBX' ? 'RGBX' : 'RGBA' });
      held = { size, hasAlpha: frameHasAlpha(frame), rotation: frame.rotation ?? 0, part: partOfFrame(frame) };
      taken += 1;
      if (upright) freeBuffer(upright.data.buffer);
      upright = undefined;
      filtered.next();
      filters.nextPicture();
    },
    forget: () => {
      held = undefined;
      forgotten = taken;
    },
    /**
     * `undefined` while there is no picture, or none that has been through its filters. If the filters have to wait
     * while somebody is watching, the last filtered picture stays.
     */
    shown: async (chain: readonly SourceFilter[] = []): Promise<ShownPicture | undefined> => {
      if (!held) return undefined;
      if (chain.length === 0) return paintOwn(held);
      const entry = filtered.use(JSON.stringify(chain), () => {
        const { painting } = spare ?? openEntry();
        spare = undefined;
        return { painting, taken: 0, shownAtMs: 0 };
      });
      const isWatched = performance.now() - entry.shownAtMs < WATCHED_WITHIN_MS;
      entry.shownAtMs = performance.now();
      if (entry.taken === taken) return entry.painting;
      if (held.rotation) upright ??= paintOwn(held).readBack();
      const result = await filters.run(upright ?? pixels, chain);
      if (!result) return isWatched && entry.taken > forgotten ? entry.painting : undefined;
      entry.painting.paint(result, { hasAlpha: held.hasAlpha || filtersNeedTransparency(chain) });
      entry.taken = taken;
      return entry.painting;
    },
  };
};
export type HeldPicture = ReturnType<typeof createHeldPicture>;
