import { cropInPixels, fitCroppedSource, type Size } from '../composition';
import {
  backdropSize,
  type CanvasRing,
  clearCanvas,
  createCanvasRing,
  drawOutOfFocus,
  ensureSize,
  filtersOf,
  narrowPlacement,
  type PicturePlacement,
  pixelContext,
  placePicture,
  wholeOf,
} from '../drawing';
import { filterChainSignature, type SourceFilter } from '../filters';
import type { HeldPicture, ShownPicture } from './heldPicture';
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

/** The page shows a source with 60 frames a second at 30: every second frame comes before this pause is over. */
const SURFACE_PAUSE_MS = 25;

type SurfaceGiven = {
  canvas: OffscreenCanvas;
  hasAlpha: boolean;
  /** The surface has left out the newest frame, and can take it now. */
  onBehind: () => void;
};

export const createSurfaceViewer = ({ canvas, hasAlpha, onBehind }: SurfaceGiven) => {
  const context = pixelContext(canvas, hasAlpha);
  let shape: SurfaceShape | undefined;
  let pausesUntilMs = 0;
  let catchingUp: ReturnType<typeof setTimeout> | undefined;
  return {
    reshape: (next: SurfaceShape) => {
      shape = next;
      pausesUntilMs = 0;
    },
    isLooking: () => !!shape && shape.room.width > 0 && shape.room.height > 0,
    show: async (picture: HeldPicture) => {
      clearTimeout(catchingUp);
      if (performance.now() < pausesUntilMs) {
        catchingUp = setTimeout(onBehind, SURFACE_PAUSE_MS);
        return;
      }
      pausesUntilMs = performance.now() + SURFACE_PAUSE_MS;
      const shown = await picture.shown(shape?.filters);
      const source = picture.size();
      if (!shape || !source || !shown) return;
      ensureSize(canvas, surfaceSize(shape, source));
      if (hasAlpha) clearCanvas(context);
      shown.drawInto(context, shape.crop);
    },
    close: () => {
      clearTimeout(catchingUp);
      shape = undefined;
      ensureSize(canvas, { width: 0, height: 0 });
    },
  };
};

/** A compositor shows one delivery and lets two wait, while the next is being drawn. */
const DELIVERIES_IN_USE = 4;

type CompositorGiven = {
  port: MessagePort;
  /** Before this time a source without a picture is not answered for: its first one may still come. */
  awaitedUntilMs: () => number;
  /** The compositor lacks the newest frame, or a size of it, and can take it now. */
  onBehind: () => void;
};

/** One delivery is under way at a time, so nothing piles up before a compositor that is slow or hangs. */
export const createCompositorViewer = ({ port, awaitedUntilMs, onBehind }: CompositorGiven): Viewer => {
  const rings = new Map<string, CanvasRing>();
  let order: Order = { edition: 0, wants: [] };
  let isUnderWay = false;
  let hasMissed = false;
  let answering: ReturnType<typeof setTimeout> | undefined;
  /** What the compositor shows now. */
  let delivered = new Set<string>();

  const keepRingsOf = (names: readonly string[]) => {
    for (const [name, ring] of rings) {
      if (names.includes(name)) continue;
      ring.release();
      rings.delete(name);
    }
  };

  const scale = (shown: ShownPicture, ringName: string, { picture: place, crop, isBackdrop }: PicturePlacement) => {
    const ring = rings.get(ringName) ?? createCanvasRing(DELIVERIES_IN_USE, shown.hasAlpha());
    rings.set(ringName, ring);
    const context = ring.next(isBackdrop ? backdropSize(place) : { width: place.w, height: place.h });
    if (isBackdrop) drawOutOfFocus(context, () => shown.drawInto(context, crop));
    else shown.drawInto(context, crop);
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
      const awaitedForMs = awaitedUntilMs() - performance.now();
      if (!source && awaitedForMs > 0) {
        clearTimeout(answering);
        answering = setTimeout(onBehind, awaitedForMs);
        return;
      }
      const placed: Delivery['placed'] = {};
      const looks: { key: string; placement: PicturePlacement; filters?: SourceFilter[]; shown: ShownPicture }[] = [];
      for (const { key, layer, stage } of wants) {
        const whole = source && placePicture(layer, stage, source);
        const placement = whole && narrowPlacement(whole, picture.part());
        const filters = filtersOf(layer);
        const shown = placement && (await picture.shown(filters));
        if (!placement) placed[key] = null;
        else if (shown) looks.push({ key, placement, filters, shown });
        // What has been seen stays until its filters are back. It must not vanish on air.
        else if (delivered.has(key)) return;
      }

      const scaled = new Map<string, { bitmap: Promise<ImageBitmap>; ring: string }>();
      for (const { key, placement, filters, shown } of looks) {
        const { w, h } = placement.picture;
        const scaling = JSON.stringify([w, h, placement.crop, placement.isBackdrop, shown.hasAlpha()]);
        const look = JSON.stringify([scaling, filters]);
        if (!scaled.has(look)) {
          // Under a hand on a slider the filters change all the time, and the canvases stay.
          const alike = [...scaled.values()].filter(({ ring }) => ring.startsWith(scaling)).length;
          const ring = `${scaling}${alike}`;
          scaled.set(look, { ring, bitmap: scale(shown, ring, placement) });
        }
        const bitmap = [...scaled.keys()].indexOf(look);
        placed[key] = { placement, bitmap, filters: filterChainSignature(filters) };
      }
      keepRingsOf([...scaled.values()].map(({ ring }) => ring));
      // Whoever waits for the filters of a source's first picture has seen nothing of it yet.
      if (wants.length > 0 && Object.keys(placed).length === 0) return;
      const delivery: Delivery = {
        edition,
        sequence,
        size: source,
        placed,
        bitmaps: await Promise.all([...scaled.values()].map(({ bitmap }) => bitmap)),
      };
      port.postMessage(delivery, delivery.bitmaps);
      delivered = new Set(looks.map(({ key }) => key));
      isUnderWay = true;
    },
    close: () => {
      clearTimeout(answering);
      order = { edition: 0, wants: [] };
      keepRingsOf([]);
      port.close();
    },
  };
};
