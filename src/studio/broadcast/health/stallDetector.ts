const VERO_MULTI_STALL_MS = 6000;
export const VERO_STALL_TICK_MS = 1000;
const GRACE_MS = 4000;
/** If a check comes this late, the whole page was blocked, and the reports with it. */
const TIMER_JANK_MS = 1500;

export type StallVerdict = {
  decision: 'healthy' | 'grace' | 'stall';
  /** The time since the count last rose. */
  ageMs: number;
  timerDelayMs: number;
};

/** Follows the number of sent frames, and reports a stall if it stops rising. */
export const createPipelineStallDetector = (armedAt: number) => {
  // It starts when the service has confirmed that pictures arrive.
  let progress = { count: 0, at: armedAt };
  let lastCheckAt = armedAt;
  let graceFrom = armedAt;
  return {
    record: (count: number, now: number) => {
      if (count > progress.count) progress = { count, at: now };
    },
    check: (now: number): StallVerdict => {
      const timerDelayMs = Math.max(0, now - lastCheckAt - VERO_STALL_TICK_MS);
      lastCheckAt = now;
      if (timerDelayMs > TIMER_JANK_MS) graceFrom = now;
      const ageMs = now - progress.at;
      if (ageMs < VERO_MULTI_STALL_MS) return { decision: 'healthy', ageMs, timerDelayMs };
      return { decision: now - graceFrom < GRACE_MS ? 'grace' : 'stall', ageMs, timerDelayMs };
    },
  };
};
