/** After this much silence, the DAW may have begun something else. */
const PAUSE_MS = 250;
/** The mix buffers more than this before it plays a stream, so the delay is not noticed. */
const JUDGED_AFTER_MS = 80;
const TOLERATED_MS = 30;
/** Some DAWs render this far ahead, and then keep that distance. */
const MOST_AHEAD_MS = 250;
/** Two clocks always differ a little. The lead that builds up over hours is not an export. */
const FORGOTTEN_PER_MS = 1.01;

export type Verdict = 'wait' | 'heard' | 'too fast';

/**
 * Distinguishes playing from exporting. During an export, a DAW produces sound faster than it can be played, and only
 * scraps of it would go on air. Call it with the duration of the new sound.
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
      // A DAW plays in blocks, and never gets further ahead than with the first one.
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
    // The next sound is judged again.
    lastCameAtMs = Number.NEGATIVE_INFINITY;
    return 'too fast';
  };
};
