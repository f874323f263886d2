import { clockZero } from '../../../clockZero';

/** The page's clock, read in a worker. `epoch` is the page's own `clockZero()`, taken just before. */
export const clockSince = (epoch: number) => {
  const aheadMs = clockZero() - epoch;
  return () => aheadMs + performance.now();
};

/** The number of the frame that is due at this time. A frame is due from its own time on. */
export const slotAt = (atMs: number, fps: number): number => Math.floor((atMs * fps) / 1000 + 1e-6);

/**
 * Calls `tick` once for each frame, with the frame's own time. All grids of one clock are aligned, so the frames of a
 * slower one coincide with frames of a faster one. Missed frames are skipped, never caught up on.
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
