/*
 * Checks how a late check postpones the stall verdict.
 */
import { expect, test } from 'vitest';
import { createPipelineStallDetector } from './stallDetector';

test('after the page was blocked, it gets time to report before a stall counts', () => {
  const detector = createPipelineStallDetector(0);
  detector.record(60, 0);
  // The check at 7000 comes 5000 ms late, so the grace time runs until 11,000.
  const decisions = [1000, 7000, 8000, 9000, 10_000, 11_000].map((now) => {
    detector.record(60, now);
    return detector.check(now).decision;
  });
  expect(decisions).toEqual(['healthy', 'grace', 'grace', 'grace', 'grace', 'stall']);
});
