/*
 * Folds what is heard about the audience into new state: viewer counts, their history, reactions,
 * and the chat list. `withHeard` is the entry for an event. It merges a viewer report into the
 * known counts, drops destinations that have left, and only then takes a sample, so that the peak
 * and the history never include departed viewers. Nothing here changes its input; each step
 * returns a new object, or the old one if there is nothing to change.
 */
import type { UnknownRecord } from '../composition';
import { firstPresent, isTotal, totalViewers, type ViewCount, type ViewerSample } from '../destinations';
import type { ChatItem } from '../program';
import type { StudioState } from '../runtime';
import { type ChatEvent, countOf } from './chatEvent';

const MOST_ITEMS = 500;
const MOST_REACTIONS = 100;
const MOST_SAMPLES = 1800;

/** The part of the state that the audience fills. */
export type Audience = Pick<
  StudioState,
  'chatData' | 'chatArrivals' | 'viewCount' | 'reactionCount' | 'sessionAnalytics'
>;

export const noAudience = (): Audience => ({
  chatData: [],
  chatArrivals: 0,
  viewCount: {},
  reactionCount: 0,
  sessionAnalytics: { peakViewers: 0, chatMessagesTotal: 0, viewerSamples: [] },
});

/**
 * The key under which a count is stored is the destination, or the platform if no destination is
 * named. Two reports with the same key replace each other. Negative counts become 0.
 */
const reportedBy = (item: UnknownRecord): [string, ViewCount[string]] => {
  const platform = firstPresent(item.platform, item.platformName, item.destinationPlatform) || 'unknown';
  const destinationId = firstPresent(item.destinationId, item.destination, item.serviceId);
  const count = firstPresent(item.count, item.viewers, item.viewerCount, item.totalViewers, item.total, item.value);
  return [destinationId || platform, { count: Math.max(0, countOf(count)), platform, destinationId }];
};

/** The newest report counts. A total is valid until the next count of a single destination. */
const withReport = (viewCount: ViewCount, { viewerItems, explicitTotalViewers, hasTotalViewers }: ChatEvent) => {
  if (viewerItems.length > 0) {
    // Old totals go, while counts of other destinations stay. After youtube 40, kick 2 and a total
    // of 50, a report of kick 4 leaves youtube 40 and kick 4.
    const single = Object.entries(viewCount).filter(([key]) => !isTotal(key));
    return Object.fromEntries([...single, ...viewerItems.map(reportedBy)]);
  }
  if (!hasTotalViewers) return viewCount;
  return { ...viewCount, total: { count: explicitTotalViewers, platform: 'all', destinationId: 'total' } };
};

type Destinations = Pick<StudioState, 'destinations' | 'veroDestinationIds'>;

/** Leaves out the viewers of destinations that have left the broadcast. */
export const withoutDeparted = (
  viewCount: ViewCount,
  { destinations, veroDestinationIds }: Destinations,
): ViewCount => {
  if (veroDestinationIds.length === 0) return viewCount;
  const hasLeft = ([key, { platform = '', destinationId }]: [string, ViewCount[string]]): boolean => {
    // A match by id or external id is preferred. The platform decides only if there is none, and
    // then one destination of that platform still on air is enough to keep the entry. Entries that
    // match no destination stay.
    const own = destinations.filter(({ id, externalId }) => [id, externalId].includes(destinationId || key));
    const meant = own.length > 0 ? own : destinations.filter((one) => one.platform === platform.toLowerCase());
    return meant.length > 0 && !meant.some(({ id }) => veroDestinationIds.includes(id));
  };
  const entries = Object.entries(viewCount);
  const staying = entries.filter((entry) => !hasLeft(entry));
  return staying.length === entries.length ? viewCount : Object.fromEntries(staying);
};

/** Halves the number of samples. Their sum of viewers times duration stays the same. */
const thinned = (samples: readonly ViewerSample[]): ViewerSample[] =>
  samples.flatMap((one, index) => {
    // Samples are merged in pairs, and `next` tells how long the second one lasted. With 100 at 0
    // ms, 120 at 3000 ms and a third sample at 6000 ms, the pair becomes 110 at 0 ms. An odd index
    // is dropped because its pair has absorbed it, except at the very end.
    const [other, next] = samples.slice(index + 1);
    if (index % 2 === 1) return other ? [] : [one];
    // Without a third sample the duration of the pair is unknown, so both are kept. Equal times
    // would divide by zero.
    if (!other || !next || next.at === one.at) return [one];
    const watched = one.count * (other.at - one.at) + other.count * (next.at - other.at);
    return [{ at: one.at, count: watched / (next.at - one.at) }];
  });

/** Takes over new viewer counts, and adds a sample of their total. */
export const withViewers = (
  { sessionAnalytics }: Pick<Audience, 'sessionAnalytics'>,
  viewCount: ViewCount,
  at: number,
): Pick<Audience, 'viewCount' | 'sessionAnalytics'> => {
  const count = totalViewers(viewCount);
  const samples = [...sessionAnalytics.viewerSamples, { at, count }];
  return {
    viewCount,
    sessionAnalytics: {
      ...sessionAnalytics,
      peakViewers: Math.max(sessionAnalytics.peakViewers, count),
      viewerSamples: samples.length > MOST_SAMPLES ? thinned(samples) : samples,
    },
  };
};

/** Keeps few reactions, so that a flood of hearts does not push out what people have written. */
const newestOf = (items: readonly ChatItem[]): ChatItem[] => {
  // Counts while `filter` walks the list from the newest item on, so the oldest reactions are the
  // ones to go.
  let reactions = 0;
  const isKept = ({ type }: ChatItem) => {
    if (type === 'reaction') reactions += 1;
    return type !== 'reaction' || reactions <= MOST_REACTIONS;
  };
  return items.filter(isKept).slice(0, MOST_ITEMS);
};

/** An event with its new items. Items that the operator has hidden are counted, but not shown. */
export type Heard = { event: ChatEvent; items: readonly ChatItem[]; shown: readonly ChatItem[] };

export const withHeard = (
  audience: Audience,
  { event, items, shown }: Heard,
  destinations: Destinations,
  now: number,
): Audience => {
  // A count above 0 from the service replaces counting for this event, and can only raise the
  // number: after 9, a report of 7 with one new heart leaves 9.
  const { explicitReactionCount } = event;
  const ofType = (type: string) => items.filter((item) => item.type === type && !item.isCommentByStreamer).length;
  const hasViewers = event.viewerItems.length > 0 || event.hasTotalViewers;
  // Without a viewer report no sample is added, so chat messages alone do not fill the history.
  const counted = hasViewers
    ? withViewers(audience, withoutDeparted(withReport(audience.viewCount, event), destinations), now)
    : { viewCount: audience.viewCount, sessionAnalytics: audience.sessionAnalytics };
  const comments = ofType('comment');
  return {
    ...counted,
    ...(comments > 0 && {
      sessionAnalytics: {
        ...counted.sessionAnalytics,
        chatMessagesTotal: counted.sessionAnalytics.chatMessagesTotal + comments,
      },
    }),
    reactionCount:
      explicitReactionCount > 0
        ? Math.max(audience.reactionCount, explicitReactionCount)
        : audience.reactionCount + ofType('reaction'),
    chatData: shown.length > 0 ? newestOf([...shown, ...audience.chatData]) : audience.chatData,
    chatArrivals: audience.chatArrivals + shown.length,
  };
};
