import type { Size } from '../../composition';
import { ensureSize, openOpaqueCanvas } from '../../drawing';
import type { BitrateFiller } from './bitrateFiller';
import { drawFitted } from './drawFitted';
import { paintGrain } from './grain';
import type { ViewedFrame } from './messages';

/** A viewer that starts late, as the monitor's page, gets a picture that stands still this soon. */
const REPEATS_AFTER_US = 1_000_000;

/** A composed frame, and its copies in other sizes: one for each size, made when somebody asks for it. */
export const holdPicture = (frame: VideoFrame, sourceCount: number, context: OffscreenCanvasRenderingContext2D) => {
  const copies = new Map([[`${frame.displayWidth}x${frame.displayHeight}`, frame]]);
  return {
    frame,
    sourceCount,
    inSize: (size: Size): VideoFrame => {
      const name = `${size.width}x${size.height}`;
      const known = copies.get(name);
      if (known) return known;
      ensureSize(context.canvas, size);
      drawFitted(context, frame);
      const copy = new VideoFrame(context.canvas, { timestamp: frame.timestamp, alpha: 'discard' });
      copies.set(name, copy);
      return copy;
    },
    close: () => {
      for (const copy of copies.values()) copy.close();
    },
  };
};
export type Picture = ReturnType<typeof holdPicture>;

export type Sink = {
  /** False when the frame has not left. */
  send: (picture: Picture, size: Size, timestamp: number) => boolean;
  close: () => void;
};

export const createTrackSink = (frames: WritableStream<VideoFrame>, filler?: BitrateFiller): Sink => {
  const writer = frames.getWriter();
  const grained = openOpaqueCanvas({ width: 1, height: 1 });

  const withGrain = (frame: VideoFrame, size: Size): OffscreenCanvas => {
    ensureSize(grained.canvas, size);
    grained.drawImage(frame, 0, 0);
    paintGrain(grained);
    return grained.canvas;
  };

  return {
    send: (picture, size, timestamp) => {
      const copy = picture.inSize(size);
      const source = filler?.needsGrain(picture.sourceCount) ? withGrain(copy, size) : copy;
      const frame = new VideoFrame(source, { timestamp, alpha: 'discard' });
      writer.write(frame).catch(() => frame.close());
      return true;
    },
    close: () => writer.close().catch(() => {}),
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
      const viewed: ViewedFrame = { frame: picture.frame.clone(), size };
      port.postMessage(viewed, [viewed.frame]);
      return true;
    },
    close: () => port.close(),
  };
};
