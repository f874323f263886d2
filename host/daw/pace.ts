/** After this much silence, the DAW may have begun something else. */
const PAUSE_MS = 250;
/** The mix buffers more than this before it plays a stream, so the delay is not noticed. */
const JUDGED_AFTER_MS = 80;
/**
 * A busy computer may hold up an export for a moment, and the sound before the pause would then pass for music. So while a
 * DAW exports, its sound is judged for longer.
 */
const JUDGED_AGAIN_AFTER_MS = 300;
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
  let trial: { sinceMs: number; forMs: number; firstMs: number; cameMs: number } | undefined;
  let isTooFast = false;
  let lastCameAtMs = Number.NEGATIVE_INFINITY;
  let lastAskedAtMs = 0;
  let aheadMs = 0;

  return (cameMs: number, nowMs: number): Verdict => {
    const passedMs = nowMs - lastAskedAtMs;
    lastAskedAtMs = nowMs;
    if (cameMs > 0) {
      const hasPaused = nowMs - lastCameAtMs > PAUSE_MS;
      const forMs = hasPaused ? JUDGED_AFTER_MS : JUDGED_AGAIN_AFTER_MS;
      // A DAW plays in blocks, and never gets further ahead than with the first one.
      if (hasPaused || (isTooFast && !trial)) trial = { sinceMs: nowMs, forMs, firstMs: cameMs, cameMs: 0 };
      lastCameAtMs = nowMs;
    }
    if (trial) {
      trial.cameMs += cameMs;
      const sinceMs = nowMs - trial.sinceMs;
      if (sinceMs < trial.forMs) return 'wait';
      aheadMs = Math.max(0, trial.cameMs - sinceMs);
      isTooFast = aheadMs > Math.min(trial.firstMs + TOLERATED_MS, MOST_AHEAD_MS);
      trial = undefined;
    } else if (!isTooFast) {
      aheadMs = Math.max(0, aheadMs + cameMs - passedMs * FORGOTTEN_PER_MS);
      isTooFast = aheadMs > MOST_AHEAD_MS;
    }
    return isTooFast ? 'too fast' : 'heard';
  };
};
