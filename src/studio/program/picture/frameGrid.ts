import { clockZero } from '../../../clockZero';

/** The page's time, of which it has just said when it was zero. */
export const clockSince = (epoch: number) => {
  const aheadMs = clockZero() - epoch;
  return () => aheadMs + performance.now();
};

/** The number of the frame in which a moment lies. A moment that is a frame's own time belongs to it. */
export const slotAt = (atMs: number, fps: number): number => Math.floor((atMs * fps) / 1000 + 1e-6);

/**
 * Calls `tick` once for each frame, with the frame's own time. All grids of one clock meet, so a slower one fits into a
 * faster one. Frames whose time has passed are left out, never caught up on.
 */
export const startGrid = (now: () => number, fps: () => number, tick: (atMs: number) => void): (() => void) => {
  let lastAtMs = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout>;

  const run = () => {
    const rate = fps();
    const slot = slotAt(now(), rate);
    const atMs = (slot * 1000) / rate;
    timer = setTimeout(run, Math.ceil(((slot + 1) * 1000) / rate - now()));
    if (atMs <= lastAtMs) return;
    lastAtMs = atMs;
    tick(atMs);
  };
  timer = setTimeout(run);
  return () => clearTimeout(timer);
};
