import type { Size } from '../../composition';
import { type CanvasRing, createCanvasRing } from '../../drawing';
import type { BitrateFiller } from './bitrateFiller';
import { drawFitted } from './drawFitted';
import { paintGrain } from './grain';
import type { ViewedFrame } from './messages';

/** A picture that stands still is sent again this often, for a viewer that starts late, such as the monitor's page. */
const REPEATS_AFTER_US = 1_000_000;

/** Five copies wait until they are due, and encoders hold a few more while they read them. */
const COPIES_IN_USE = 10;

/**
 * Every frame leaves this long after its own time, however long it took to draw. The sound has the same delay, so the
 * two stay in step.
 */
const LEAVES_AFTER_MS = 75;

/**
 * A composed picture, and its copies in other sizes: one for each size, made on demand. They are kept as pixels, not as
 * frames: a frame made from another frame reaches a track with the timestamp of the first.
 */
export const holdPicture = (bitmap: ImageBitmap, sourceCount: number) => {
  const copies = new Map<string, OffscreenCanvas>();
  return {
    bitmap,
    sourceCount,
    inSize: (size: Size, canvases: CanvasRing): ImageBitmap | OffscreenCanvas => {
      if (size.width === bitmap.width && size.height === bitmap.height) return bitmap;
      const name = `${size.width}x${size.height}`;
      const known = copies.get(name);
      // The view that made it may have gone, and its canvases with it.
      if (known?.width === size.width) return known;
      const context = canvases.next(size);
      drawFitted(context, bitmap);
      copies.set(name, context.canvas);
      return context.canvas;
    },
  };
};
export type Picture = ReturnType<typeof holdPicture>;

export type Sink = {
  /** False if the frame was not sent. */
  send: (picture: Picture, size: Size, timestamp: number) => boolean;
  close: () => void;
};

/** Only the track that is published has a filler. */
export const createTrackSink = (pacer: MessagePort, filler?: BitrateFiller): Sink => {
  const scaled = createCanvasRing(COPIES_IN_USE);
  const grained = createCanvasRing(COPIES_IN_USE);

  const withGrain = ({ bitmap }: Picture, size: Size): OffscreenCanvas => {
    const context = grained.next(size);
    drawFitted(context, bitmap);
    paintGrain(context);
    return context.canvas;
  };

  return {
    send: (picture, size, timestamp) => {
      const source = filler?.needsGrain(picture.sourceCount) ? withGrain(picture, size) : picture.inSize(size, scaled);
      const frame = new VideoFrame(source, { timestamp: timestamp + LEAVES_AFTER_MS * 1000, alpha: 'discard' });
      pacer.postMessage(frame, [frame]);
      return true;
    },
    close: () => {
      pacer.postMessage('end');
      pacer.close();
      scaled.release();
      grained.release();
    },
  };
};

/** A viewer scales and encodes in a worker of its own. While it is busy it gets nothing, so nothing piles up. */
export const createViewerSink = (port: MessagePort): Sink => {
  let isBusy = false;
  let last: { picture: Picture; size: Size; timestamp: number } | undefined;
  port.onmessage = () => {
    isBusy = false;
  };
  return {
    send: (picture, size, timestamp) => {
      if (last?.picture === picture && last.size === size && timestamp - last.timestamp < REPEATS_AFTER_US) return true;
      if (isBusy) return false;
      isBusy = true;
      last = { picture, size, timestamp };
      const viewed: ViewedFrame = { frame: new VideoFrame(picture.bitmap, { timestamp }), size };
      port.postMessage(viewed, [viewed.frame]);
      return true;
    },
    close: () => port.close(),
  };
};
