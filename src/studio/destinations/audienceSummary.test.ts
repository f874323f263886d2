/*
 * Checks how raw viewer counts become the figures of the audience summary: current viewers,
 * shares, watch time, chart bars and the count of a single destination. The helper fills in an
 * otherwise empty input with a fixed clock of 90 seconds, so a test states just the fields that
 * matter to it and its times can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { summarizeAudience, viewersOf } from './audienceSummary';
import { platformDestination } from './records.fixture';

const summarize = (given: Partial<Parameters<typeof summarizeAudience>[0]>) =>
  summarizeAudience({
    viewCount: {},
    destinations: [],
    samples: [],
    isVero: true,
    peakViewers: 0,
    chatMessagesTotal: 0,
    reactionCount: 0,
    now: 90_000,
    ...given,
  });

test('viewers that belong to no destination are shown, too', () => {
  const { viewersNow, peak, byDestination } = summarize({
    viewCount: {
      Total: { count: 10 },
      a: { count: 4, platform: 'youtube', destinationId: 'UC1' },
      b: { count: 3, platform: 'all' },
    },
    destinations: [platformDestination()],
  });
  // The total of 10 exceeds the 4 viewers at the one listed row, so the remaining 6 become
  // "Other". The entry for "all" gets no row of its own. The peak given was 0, and the current
  // count lifts it to 10.
  expect([viewersNow, peak]).toEqual([10, 10]);
  expect(byDestination.map(({ name, count, share }) => [name, count, share])).toEqual([
    ['Other', 6, 0.6],
    ['YouTube · Harbour Nights', 4, 0.4],
  ]);
});

test('a viewer on two platforms counts once', () => {
  const { viewersNow, byDestination } = summarize({
    viewCount: { total: { count: 150 }, youtube: { count: 100 }, twitch: { count: 80 } },
  });
  // The rows add up to 180, more than the total of 150. Shares are parts of the larger number, so
  // together they make 1 and not 1.2.
  expect([viewersNow, ...byDestination.map(({ share }) => share * 180)]).toEqual([150, 100, 80]);
});

test('watch time, and its chart', () => {
  const samples = [
    { at: 60_000, count: 7 },
    { at: 0, count: 5 },
  ];
  const { watchMs, watchLabel, chart } = summarize({ samples });
  // The samples are sorted first: 5 viewers for 60 s, then 7 for the 30 s until now, which is 8.5
  // minutes and is rounded down. Bars stand 15 s apart from 0 to 90 s, so the first four show 5
  // and the last three 7.
  expect(watchMs).toBe(5 * 60_000 + 7 * 30_000);
  expect(watchLabel).toBe('8 min');
  expect(chart.bars.map(({ count }) => count)).toEqual([5, 5, 5, 5, 7, 7, 7]);
  expect(summarize({ samples, isVero: false }).watchMs).toBe(5 * 60_000);
  expect(summarize({ samples: [{ at: 0, count: 125 }], now: 60_000 }).watchLabel).toBe('2 h 05 min');
  expect(summarize({}).chart).toEqual({ bars: [], from: 90_000, to: 90_000, max: 0 });
});

test('the viewers of a platform belong to a destination only if it is the only one there', () => {
  const one = platformDestination();
  const other = platformDestination({ id: 'other', externalId: 'UC2' });
  const counts = { total: { count: 9, platform: 'youtube' }, youtube: { count: 7, platform: 'youtube' } };
  expect([viewersOf(one, [one], counts), viewersOf(one, [one, other], counts)]).toEqual([7, undefined]);
  // Selected during the broadcast, but not applied yet.
  expect(viewersOf(other, [one], counts)).toBeUndefined();
  // An entry that names the destination wins over the platform's count of 7, and its negative
  // count becomes 0.
  const exact = { ...counts, x: { count: -3, destinationId: 'UC2' } };
  expect(viewersOf(other, [one, other], exact)).toBe(0);
});
