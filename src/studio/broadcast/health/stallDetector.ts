const VERO_MULTI_STALL_MS = 6000;
export const VERO_STALL_TICK_MS = 1000;
const GRACE_MS = 4000;
/** A check that comes this much too late shows that the page has stood still, and with it whoever reports. */
const TIMER_JANK_MS = 1500;

export type StallVerdict = {
  decision: 'healthy' | 'grace' | 'stall';
  /** Since the count last rose. */
  ageMs: number;
  timerDelayMs: number;
};

/** Follows the count of the frames that have left. A count that is reported and does not rise grows old. */
export const createPipelineStallDetector = (armedAt: number) => {
  // It is armed when the service has confirmed that pictures arrive.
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
