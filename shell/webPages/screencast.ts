import { setTimeout as sleep } from 'node:timers/promises';
import type { PageSize } from './messages';

/** The wanted size of the pictures, and how many of them per second. */
export type View = PageSize & { fps: number };

type Frame = { data: string; sessionId: number };
type Given = {
  send: <Answer>(method: string, params?: object) => Promise<Answer>;
  /** Resolves when there is room for another picture. */
  deliver: (png: Buffer, isExact: boolean) => Promise<void>;
};

const SETTLED_AFTER_MS = 250;

/**
 * Sends the pictures of one page while somebody needs them. The browser's screencast sends one for each change. It is
 * fast but inexact: soft edges lose some colour, and the last step of a movement may be missing. So once the page stops
 * changing, one exact screenshot follows. A still page sends nothing.
 */
export const createScreencast = ({ send, deliver }: Given) => {
  let view: View | undefined;
  let isHeld = true;
  let isRunning = false;
  /** The browser numbers its screencasts from 1. Frames of an earlier one may still arrive. */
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
    // The page may have been closed meanwhile.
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
    /** Without a view, no pictures are sent. */
    look: (wanted: View | undefined) => {
      view = wanted;
      start();
    },
    /** Keeps the last picture while the next page is loading. */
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
      // Taking a screenshot makes the page paint the same picture again.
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
