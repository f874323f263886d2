import { setTimeout as sleep } from 'node:timers/promises';
import type { PageSize } from './messages';

/** The size in which the pictures are wanted, and how many of them a second. */
export type View = PageSize & { fps: number };

type Frame = { data: string; sessionId: number };
type Given = {
  send: <Answer>(method: string, params?: object) => Promise<Answer>;
  /** Settles when there is room for another one. */
  deliver: (png: Buffer, isExact: boolean) => Promise<void>;
};

const SETTLED_AFTER_MS = 250;

/**
 * The pictures of one page, for as long as somebody wants them. The browser's screencast sends one for each change, fast
 * but rough: soft edges lose some of their colour on the way, and the last step of a movement may be dropped. So a page
 * that has come to rest is photographed once, which is exact. One that stands still sends nothing.
 */
export const createScreencast = ({ send, deliver }: Given) => {
  let view: View | undefined;
  let isHeld = true;
  let isRunning = false;
  /** The browser counts its screencasts from 1. Frames of an earlier one may still be under way. */
  let cast = 0;
  let lastData = '';
  let changes = 0;
  let dueAtMs = 0;
  let settling: NodeJS.Timeout | undefined;

  const tell = (method: string, params?: object) => {
    send(method, params).catch(() => {});
  };

  const photograph = async () => {
    const before = changes;
    // The page may have gone meanwhile.
    const shot = await send<{ data: string }>('Page.captureScreenshot', {
      format: 'png',
      optimizeForSpeed: true,
    }).catch(() => undefined);
    if (shot && isRunning && changes === before) await deliver(Buffer.from(shot.data, 'base64'), true);
  };

  const stop = () => {
    clearTimeout(settling);
    changes += 1;
    if (isRunning) tell('Page.stopScreencast');
    isRunning = false;
  };
  const start = () => {
    stop();
    if (!view || isHeld) return;
    isRunning = true;
    cast += 1;
    lastData = '';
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
      // A photograph makes the page paint once more.
      if (data === lastData) return tell('Page.screencastFrameAck', { sessionId });
      lastData = data;
      const now = performance.now();
      changes += 1;
      clearTimeout(settling);
      settling = setTimeout(photograph, SETTLED_AFTER_MS);
      dueAtMs = Math.max(dueAtMs + 1000 / view.fps, now);
      await Promise.all([deliver(Buffer.from(data, 'base64'), false), sleep(dueAtMs - now)]);
      tell('Page.screencastFrameAck', { sessionId });
    },
  };
};
