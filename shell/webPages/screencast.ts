import { setTimeout as sleep } from 'node:timers/promises';
import type { PageSize } from './messages';

/** The size in which the pictures are wanted, and how many of them a second. */
export type View = PageSize & { fps: number };

type Frame = { data: string; sessionId: number };
type Given = {
  tell: (method: string, params?: object) => void;
  /** Settles when the picture has left. */
  deliver: (png: Buffer) => Promise<void>;
};

/** Frames that follow each other closer than this may hide others. */
const BURST_MS = 200;
const SETTLED_AFTER_MS = 250;

/**
 * The pictures of one page, for as long as somebody wants them. A page that stands still sends none. The browser waits
 * for the answer to a frame and drops what the page paints meanwhile, which may be the end of a movement: the picture
 * that would then stay. So each movement is followed by a fresh start, whose first frame shows how the page stands.
 */
export const createScreencast = ({ tell, deliver }: Given) => {
  let view: View | undefined;
  let isHeld = true;
  let isRunning = false;
  /** The browser counts its screencasts from 1. Frames of an earlier one may still be under way. */
  let cast = 0;
  let lastAtMs = 0;
  let dueAtMs = 0;
  let settling: NodeJS.Timeout | undefined;

  const stop = () => {
    clearTimeout(settling);
    if (isRunning) tell('Page.stopScreencast');
    isRunning = false;
  };
  const start = () => {
    stop();
    if (!view || isHeld) return;
    isRunning = true;
    cast += 1;
    tell('Page.startScreencast', { format: 'png', maxWidth: view.width, maxHeight: view.height });
  };

  return {
    /** Nobody looks without a view. */
    look: (wanted: View | undefined) => {
      view = wanted;
      start();
    },
    /** Between two pages the last picture stays. */
    hold: () => {
      isHeld = true;
      stop();
    },
    release: () => {
      isHeld = false;
      start();
    },
    receive: async ({ data, sessionId }: Frame) => {
      if (!isRunning || !view || sessionId !== cast) return;
      const now = performance.now();
      clearTimeout(settling);
      if (now - lastAtMs < BURST_MS) settling = setTimeout(start, SETTLED_AFTER_MS);
      lastAtMs = now;
      dueAtMs = Math.max(dueAtMs + 1000 / view.fps, now);
      await Promise.all([deliver(Buffer.from(data, 'base64')), sleep(dueAtMs - now)]);
      tell('Page.screencastFrameAck', { sessionId });
    },
  };
};
