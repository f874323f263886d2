import type { FrameClockTick } from '../../bridge/broadcast/ffmpegStream';

const USUAL_FPS = 60;
const HIGHEST_FPS = 120;

/** Tells a page when the next picture is due. A hidden page's own timers may be slowed down. */
export const createFrameClock = (tell: (tick: FrameClockTick) => void) => {
  let timer: NodeJS.Timeout | undefined;
  const stop = (): boolean => {
    const wasRunning = timer !== undefined;
    clearInterval(timer);
    timer = undefined;
    return wasRunning;
  };
  return {
    start: (fps: unknown) => {
      stop();
      const rate = Math.min(HIGHEST_FPS, Math.max(1, Number(fps) || USUAL_FPS));
      let sequence = 0;
      timer = setInterval(
        () => {
          sequence += 1;
          tell({ sequence, at: Date.now() });
        },
        Math.round(1000 / rate),
      ).unref();
    },
    /** False when it was not running. */
    stop,
  };
};
export type FrameClock = ReturnType<typeof createFrameClock>;
