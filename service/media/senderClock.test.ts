/*
 * Checks how timestamps become times: across a counter that wraps, before and after the first
 * report, and with reports that are off.
 */
import { expect, test } from 'vitest';
import { createSenderClock } from './senderClock';

test('the report gives the time of a sound, even when its counter has started again', () => {
  const clock = createSenderClock(48_000);
  expect(clock.timeOf(1)).toBeUndefined();
  // This is 480 ticks before the counter wraps, so timestamp 480 is 960 ticks, or 20 ms, later.
  clock.report(0xffff_ffff - 479, 5000);
  expect(clock.timeOf(480)).toBeCloseTo(5020);
  expect(clock.timeOf(0xffff_ffff - 959)).toBeCloseTo(4990);
});

test('before the first report the quickest packet gives the time, and afterwards no packet does', () => {
  const clock = createSenderClock(48_000);
  clock.guess(0, 1080);
  clock.guess(960, 1021);
  clock.guess(1920, 1090);
  // The second packet came before the 1100 that the first one predicts and took over: 1021 less 20
  // ms is 1001.
  expect(clock.timeOf(0)).toBeCloseTo(1001);
  clock.report(48_000, 2005);
  clock.guess(49_000, 0);
  expect(clock.timeOf(0)).toBeCloseTo(1005);
});

test('reports with jitter do not make the sound jump, and a slow clock is followed', () => {
  const clock = createSenderClock(48_000);
  // 100 ms too slow after 1000 seconds, and each report 10 ms early or late.
  for (let second = 0; second <= 1000; second += 5)
    clock.report(second * 48_000, second * 1000.1 + (second % 2 ? 10 : -10));
  expect(Math.abs((clock.timeOf(48_000_000) ?? 0) - 1_000_100)).toBeLessThan(10);
});

test('a sender that has lost time is in sync again with its next report', () => {
  const clock = createSenderClock(48_000);
  clock.report(0, 0);
  clock.report(5 * 48_000, 5100);
  // Of the error of 100 ms, 88 is corrected at once and a tenth of the other 12, which gives
  // 5089.2.
  expect(clock.timeOf(5 * 48_000)).toBeGreaterThan(5085);
});
