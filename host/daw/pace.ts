/** After such a silence the DAW may have begun something else. */
const PAUSE_MS = 250;
/** The mix keeps more than this in hand before it plays a stream, so nobody waits for the answer. */
const JUDGED_AFTER_MS = 80;
const TOLERATED_MS = 30;
/** Some DAWs work so far ahead, and then keep the pace. */
const MOST_AHEAD_MS = 250;
/** No two clocks agree. What a faster one gathers in hours is no export. */
const FORGOTTEN_PER_MS = 1.01;

export type Verdict = 'wait' | 'heard' | 'too fast';

/**
 * Tells music that is played from a song that is being exported: a DAW makes that faster than anybody could hear it, and
 * only scraps of it would go on air. Given how much has come since it was last asked.
 */
export const createPace = () => {
  let trial: { sinceMs: number; firstMs: number; cameMs: number } | undefined;
  let lastCameAtMs = Number.NEGATIVE_INFINITY;
  let lastAskedAtMs = 0;
  let aheadMs = 0;

  return (cameMs: number, nowMs: number): Verdict => {
    const passedMs = nowMs - lastAskedAtMs;
    lastAskedAtMs = nowMs;
    if (cameMs > 0) {
      // A DAW plays in blocks, and is never further ahead than it was with the first.
      if (nowMs - lastCameAtMs > PAUSE_MS) trial = { sinceMs: nowMs, firstMs: cameMs, cameMs: 0 };
      lastCameAtMs = nowMs;
    }
    if (trial) {
      trial.cameMs += cameMs;
      const sinceMs = nowMs - trial.sinceMs;
      if (sinceMs < JUDGED_AFTER_MS) return 'wait';
      aheadMs = Math.max(0, trial.cameMs - sinceMs);
      const hasPassed = aheadMs <= Math.min(trial.firstMs + TOLERATED_MS, MOST_AHEAD_MS);
      trial = undefined;
      if (hasPassed) return 'heard';
    } else {
      aheadMs = Math.max(0, aheadMs + cameMs - passedMs * FORGOTTEN_PER_MS);
      if (aheadMs <= MOST_AHEAD_MS) return 'heard';
    }
    // What comes next is on trial again.
    lastCameAtMs = Number.NEGATIVE_INFINITY;
    return 'too fast';
  };
};
