/*
 * Checks when the filler asks for grain, with samples whose time and byte differences give an
 * exact bitrate.
 */
import { expect, test } from 'vitest';
import { createBitrateFiller, type SentVideo } from './bitrateFiller';

const afterASecondOf = (kbps: number, entry: SentVideo = {}) => {
  const filler = createBitrateFiller();
  filler.record({ timestamp: 1000, bytesSent: 500_000 }, 4000);
  filler.record({ timestamp: 2000, bytesSent: 500_000 + kbps * 125, ...entry }, 4000);
  return filler;
};

// Starving begins below 0.4 of the target: 1600 of 4000 kbps, 2000 of 5000, 400 of 1000 under a
// bandwidth limit. Fewer bytes or equal timestamps give no bitrate.
test.each<{ kbps: number; entry?: SentVideo; grain: boolean }>([
  { kbps: 1500, grain: true },
  { kbps: 1700, grain: false },
  { kbps: 1700, entry: { targetBitrate: 5_000_000 }, grain: true },
  { kbps: 900, entry: { targetBitrate: 1_000_000, qualityLimitationReason: 'bandwidth' }, grain: false },
  { kbps: -100, grain: false },
  { kbps: 0, entry: { timestamp: 1000 }, grain: false },
])('$kbps of 4000 kbps with $entry: grain $grain', ({ kbps, entry, grain }) => {
  expect(afterASecondOf(kbps, entry).needsGrain(2)).toBe(grain);
});

test('grain stays after it has raised the bitrate, and ends when the sources change', () => {
  const filler = afterASecondOf(100);
  filler.needsGrain(2);
  filler.record({ timestamp: 3000, bytesSent: 2_000_000 }, 4000);
  // Grain began at 2 sources, so 3 ends it; 0 asks for it whatever the bitrate, and 1 ends that.
  expect([2, 3, 3, 0, 0, 1].map(filler.needsGrain)).toEqual([true, false, false, true, true, false]);
});
