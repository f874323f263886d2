/*
 * Turns the viewer counts by key and the samples taken during a broadcast into the figures and
 * chart bars of an audience summary. The current number of viewers comes from a reported total if
 * there is one, otherwise from the sum of the entries; what the rows do not explain becomes a row
 * "Other". Samples are cleaned and sorted once, and both watch time and chart then rely on that
 * order and on the same end time. The count for a single destination is looked up separately,
 * under stricter rules, and may be undefined.
 */
import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import { findPlatform } from '../../../bridge/broadcast/platformTable';
import { firstPresent } from './records/texts';
import type { ViewerSample } from './state';

export type ViewCounts = Record<string, { count?: unknown; platform?: string; destinationId?: string } | undefined>;

export type AudienceInput = {
  viewCount: ViewCounts;
  destinations: readonly DestinationRecord[];
  samples: readonly ViewerSample[];
  isVero: boolean;
  peakViewers: number;
  chatMessagesTotal: number;
  reactionCount: number;
  now?: number;
};
export type AudienceShare = { key: string; name: string; platform: string; count: number; share: number };
export type ViewerChart = { bars: ViewerSample[]; from: number; to: number; max: number };
export type AudienceSummary = {
  viewersNow: number;
  peak: number;
  watchMs: number;
  watchLabel: string;
  messages: number;
  reactions: number;
  byDestination: AudienceShare[];
  chart: ViewerChart;
};

const BAR_MS = 15_000;
/**
 * Upper limit for the chart. From about 12 minutes on, the bars move further apart instead of
 * growing in number: one hour would need 241 bars at 15 s, and gets 48 that are about 77 s apart.
 */
const MOST_BARS = 48;

/** Also names platforms to which only other devices of the account can send. */
export const audiencePlatformLabel = (key: string): string =>
  findPlatform(key)?.name ?? (key ? key.charAt(0).toUpperCase() + key.slice(1) : 'Other');

/**
 * Accepts whatever was reported: "12" gives 12, while text that is no number, a missing count and
 * -3 all give 0.
 */
const nonNegative = (count: unknown): number => Math.max(0, Number(count) || 0);

/** Whether a count is the service's own total, and not that of a destination. */
export const isTotal = (key: string): boolean => key.toLowerCase() === 'total';

/** Prefers the service's own total, which counts people only once if they watch on two platforms. */
export const totalViewers = (viewCount: ViewCounts): number => {
  // A total whose count is not a number is passed over, and the entries are added up instead.
  const total = Object.entries(viewCount).find(([key, entry]) => isTotal(key) && typeof entry?.count === 'number');
  if (total) return nonNegative(total[1]?.count);
  return Object.values(viewCount).reduce((sum, entry) => sum + nonNegative(entry?.count), 0);
};

/** The viewers at one destination. Undefined if they were not reported, or only together with those of others. */
export const viewersOf = (
  destination: DestinationRecord,
  active: readonly DestinationRecord[],
  viewCount: ViewCounts,
): number | undefined => {
  const entries = Object.entries(viewCount).flatMap(([key, entry]) => (entry && !isTotal(key) ? [entry] : []));
  const { id, externalId, platform } = destination;
  // An entry may name the destination by the record's own id or by the platform's id for it.
  const own = entries.find(({ destinationId }) => destinationId && [id, externalId].includes(destinationId));
  if (own) return nonNegative(own.count);
  const ofThisPlatform = active.filter((one) => one.platform === platform);
  // A count for the whole platform can be credited only if this destination is the single active
  // one there. With two channels it would be shown twice, and a destination that is not active
  // would get the viewers of another.
  if (ofThisPlatform.length !== 1 || ofThisPlatform[0]?.id !== id) return undefined;
  const ofPlatform = entries.find((entry) => entry.platform === platform);
  return ofPlatform && nonNegative(ofPlatform.count);
};

const watchLabel = (watchMs: number): string => {
  const minutes = Math.floor(watchMs / 60_000);
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${String(minutes % 60).padStart(2, '0')} min`;
};

/**
 * Expects samples in ascending order of time: the first one sets the start, and findLast takes the
 * latest count known at each bar. A start after endsAt gives a single bar.
 */
const chartOf = (samples: readonly ViewerSample[], endsAt: number): ViewerChart => {
  const [first] = samples;
  if (!first) return { bars: [], from: endsAt, to: endsAt, max: 0 };
  const from = first.at;
  const to = Math.max(endsAt, from);
  // One more bar than there are steps, so that both ends get one: 90 s make 6 steps and 7 bars.
  const barCount = to === from ? 1 : Math.min(MOST_BARS, Math.max(2, Math.ceil((to - from) / BAR_MS) + 1));
  const bars = Array.from({ length: barCount }, (_, index) => {
    const at = barCount === 1 ? to : from + ((to - from) * index) / (barCount - 1);
    return { at, count: Math.round(samples.findLast((sample) => sample.at <= at)?.count ?? 0) };
  });
  return { bars, from, to, max: Math.max(...bars.map(({ count }) => count)) };
};

export const summarizeAudience = (input: AudienceInput): AudienceSummary => {
  const { viewCount, destinations, isVero, now = Date.now() } = input;
  const rows = Object.entries(viewCount)
    .filter(([key, entry]) => !isTotal(key) && entry?.platform !== 'all')
    .map(([key, entry]) => {
      const platform = entry?.platform || 'other';
      // Without a destinationId, the key itself is tried as the id of a destination.
      const id = entry?.destinationId || key;
      const destination = destinations.find((candidate) => candidate.id === id || candidate.externalId === id);
      const label = firstPresent(destination?.destinationName, destination?.accountName, destination?.name);
      const name = [audiencePlatformLabel(platform), label].filter(Boolean).join(' · ');
      return { key, name, platform, count: nonNegative(entry?.count) };
    });
  const sum = rows.reduce((total, { count }) => total + count, 0);
  const viewersNow = totalViewers(viewCount);
  // Also catches entries for "all", which get no row: without a reported total, 4 viewers on
  // YouTube and 3 for "all" give 7 now, and 3 of them under "Other".
  if (viewersNow > sum) rows.push({ key: 'other', name: 'Other', platform: 'other', count: viewersNow - sum });

  const samples = input.samples
    .map(({ at, count }) => ({ at, count: nonNegative(count) }))
    .sort((one, other) => one.at - other.at);
  // While on air, the last count holds until now. Afterwards it ends with its own sample, or watch
  // time would go on growing after the show.
  const endsAt = isVero ? now : (samples.at(-1)?.at ?? now);
  // Each count is taken to hold until the next sample. The lower limit of 0 covers a last sample
  // that is later than the clock.
  const watchMs = samples.reduce(
    (total, { at, count }, index) => total + Math.max(0, (samples[index + 1]?.at ?? endsAt) - at) * count,
    0,
  );

  return {
    viewersNow,
    peak: Math.max(nonNegative(input.peakViewers), viewersNow),
    watchMs,
    watchLabel: watchLabel(watchMs),
    messages: nonNegative(input.chatMessagesTotal),
    reactions: nonNegative(input.reactionCount),
    byDestination: rows
      .map((row) => ({ ...row, share: row.count / Math.max(1, sum, viewersNow) }))
      .sort((one, other) => other.count - one.count),
    chart: chartOf(samples, endsAt),
  };
};
