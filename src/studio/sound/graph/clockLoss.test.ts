/*
 * Replays a minute of looks, eight a second, against a simulated graph clock, and collects the
 * losses reported.
 */
import { expect, test } from 'vitest';
import { createClockComparison } from './clockLoss';

const STEP_MS = (1024 / 48_000) * 1000;

/** The losses that are reported in one minute, if the graph falls behind by this much between two seconds. */
const lossesWhen = (behind: { byMs: number; untilSecond?: number }) => {
  const { look } = createClockComparison();
  const losses: number[] = [];
  for (let nowMs = 0; nowMs < 60_000; nowMs += 125) {
    // A delay from 10.25 to 10.6 seconds touches only three of that second's eight looks, so their
    // minimum stays low.
    const isBehind = nowMs >= 10_250 && nowMs < (behind.untilSecond ?? 60) * 1000;
    const renderedMs = Math.floor((nowMs - (isBehind ? behind.byMs : 0)) / STEP_MS) * STEP_MS;
    const loss = look(nowMs, renderedMs);
    // Rounding to tens hides the clock's steps: 43 becomes 40.
    if (loss) losses.push(Math.round(loss.lostMs / 10) * 10);
  }
  return losses;
};

test.each([
  ["the steps of the graph's time are no loss", { byMs: 0 }, []],
  ['what it makes up for within the second is none', { byMs: 200, untilSecond: 10.6 }, []],
  ['what stays missing is told once', { byMs: 43 }, [40]],
])('%s', (_what, behind, losses) => {
  expect(lossesWhen(behind)).toEqual(losses);
});
