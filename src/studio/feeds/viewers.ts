import { cropInPixels, fitCroppedSource, type Size } from '../composition';
import { ensureSize, opaqueContext, openOpaqueCanvas, placePicture, wholeOf } from '../drawing';
import type { HeldPicture } from './heldPicture';
import type { Delivery, Order, SurfaceShape } from './messages';

/** Somebody who shows a source. An intake serves the compositors before the page's surfaces. */
export type Viewer = {
  isLooking: () => boolean;
  show: (picture: HeldPicture, sequence: number) => void;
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

export const createSurfaceViewer = (canvas: OffscreenCanvas) => {
  const context = opaqueContext(canvas);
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
      picture.drawInto(context, shape.crop);
    },
    close: () => ensureSize(canvas, { width: 0, height: 0 }),
  };
};

/** `onWantsMore`: something is wanted that the last delivery does not hold. */
export const createCompositorViewer = (port: MessagePort, onWantsMore: () => void): Viewer => {
  const scaled = openOpaqueCanvas({ width: 1, height: 1 });
  let order: Order = { edition: 0, wants: [] };

  port.onmessage = ({ data }: MessageEvent<Order>) => {
    const known = new Set(order.wants.map(({ key }) => key));
    order = data;
    if (order.wants.some(({ key }) => !known.has(key))) onWantsMore();
  };

  return {
    isLooking: () => order.wants.length > 0,
    show: (picture, sequence) => {
      const source = picture.size();
      const delivery: Delivery = { edition: order.edition, sequence, bitmaps: [], placed: {} };
      const scalings: string[] = [];
      for (const { key, layer, stage } of order.wants) {
        const placement = source && placePicture(layer, stage, source);
        delivery.placed[key] = null;
        if (!placement) continue;
        const size = { width: placement.picture.w, height: placement.picture.h };
        const scaling = JSON.stringify([size, placement.crop]);
        if (!scalings.includes(scaling)) {
          ensureSize(scaled.canvas, size);
          picture.drawInto(scaled, placement.crop);
          scalings.push(scaling);
          delivery.bitmaps.push(scaled.canvas.transferToImageBitmap());
        }
        delivery.placed[key] = { placement, bitmap: scalings.indexOf(scaling) };
      }
      port.postMessage(delivery, delivery.bitmaps);
    },
    close: () => port.close(),
  };
};
