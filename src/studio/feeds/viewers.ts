import { cropInPixels, fitCroppedSource, type Size } from '../composition';
import {
  type CanvasRing,
  clearCanvas,
  createCanvasRing,
  ensureSize,
  narrowPlacement,
  type PicturePlacement,
  pixelContext,
  placePicture,
  wholeOf,
} from '../drawing';
import type { HeldPicture } from './heldPicture';
import type { Delivery, FromReceiver, Order, SurfaceShape } from './messages';

/** Somebody who shows a source. An intake serves the compositors before the page's surfaces. */
export type Viewer = {
  isLooking: () => boolean;
  show: (picture: HeldPicture, sequence: number) => void | Promise<void>;
  close: () => void;
};

/** As many pixels as the display shows of the cropped part, and no more than the source has. */
export const surfaceSize = ({ room, crop, fit }: SurfaceShape, { width, height }: Size): Size => {
  const { destination } = fitCroppedSource({
    crop,
    sourceWidth: width,
    sourceHeight: height,
    destination: wholeOf(room),
    fit,
  });
  const part = cropInPixels(crop, width, height);
  const { w, h } = part.w < destination.w ? part : destination;
  return { width: Math.max(1, Math.round(w)), height: Math.max(1, Math.round(h)) };
};

export const createSurfaceViewer = (canvas: OffscreenCanvas, hasAlpha: boolean) => {
  const context = pixelContext(canvas, hasAlpha);
  let shape: SurfaceShape | undefined;
  return {
    reshape: (next: SurfaceShape) => {
      shape = next;
    },
    isLooking: () => !!shape && shape.room.width > 0 && shape.room.height > 0,
    show: (picture: HeldPicture) => {
      const source = picture.size();
      if (!shape || !source) return;
      ensureSize(canvas, surfaceSize(shape, source));
      if (hasAlpha) clearCanvas(context);
      picture.drawInto(context, shape.crop);
    },
    close: () => {
      shape = undefined;
      ensureSize(canvas, { width: 0, height: 0 });
    },
  };
};

/** A compositor shows one delivery and lets two wait, while the next is being drawn. */
const DELIVERIES_IN_USE = 4;

/**
 * One delivery is under way at a time, so nothing piles up before a compositor that is slow or hangs. `onBehind`: it
 * lacks the newest frame, or a size of it, and can take it now.
 */
export const createCompositorViewer = (port: MessagePort, onBehind: () => void): Viewer => {
  const rings = new Map<string, CanvasRing>();
  let order: Order = { edition: 0, wants: [] };
  let isUnderWay = false;
  let hasMissed = false;

  const keepRingsOf = (scalings: readonly string[]) => {
    for (const [scaling, ring] of rings) {
      if (scalings.includes(scaling)) continue;
      ring.release();
      rings.delete(scaling);
    }
  };

  const scale = (picture: HeldPicture, scaling: string, { picture: { w, h }, crop }: PicturePlacement) => {
    const ring = rings.get(scaling) ?? createCanvasRing(DELIVERIES_IN_USE, picture.hasAlpha());
    rings.set(scaling, ring);
    const context = ring.next({ width: w, height: h });
    picture.drawInto(context, crop);
    return createImageBitmap(context.canvas);
  };

  port.onmessage = ({ data }: MessageEvent<FromReceiver>) => {
    if (data === 'received') {
      isUnderWay = false;
      if (hasMissed) onBehind();
      return;
    }
    const known = new Set(order.wants.map(({ key }) => key));
    order = data;
    if (order.wants.length === 0) keepRingsOf([]);
    if (order.wants.some(({ key }) => !known.has(key))) onBehind();
  };

  return {
    isLooking: () => order.wants.length > 0,
    show: async (picture, sequence) => {
      hasMissed = isUnderWay;
      if (hasMissed) return;
      const { edition, wants } = order;
      const source = picture.size();
      const scaled = new Map<string, Promise<ImageBitmap>>();
      const placed: Delivery['placed'] = {};
      for (const { key, layer, stage } of wants) {
        const whole = source && placePicture(layer, stage, source);
        const placement = whole && narrowPlacement(whole, picture.part());
        placed[key] = null;
        if (!placement) continue;
        const scaling = JSON.stringify([placement.picture.w, placement.picture.h, placement.crop, picture.hasAlpha()]);
        if (!scaled.has(scaling)) scaled.set(scaling, scale(picture, scaling, placement));
        placed[key] = { placement, bitmap: [...scaled.keys()].indexOf(scaling) };
      }
      keepRingsOf([...scaled.keys()]);
      const delivery: Delivery = {
        edition,
        sequence,
        size: source,
        placed,
        bitmaps: await Promise.all(scaled.values()),
      };
      port.postMessage(delivery, delivery.bitmaps);
      isUnderWay = true;
    },
    close: () => {
      order = { edition: 0, wants: [] };
      keepRingsOf([]);
      port.close();
    },
  };
};
