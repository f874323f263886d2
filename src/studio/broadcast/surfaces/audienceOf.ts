/*
 * Finds the viewer count of one destination. An entry with the destination's own id comes first;
 * an entry for its platform counts only if no other active destination shares that platform.
 */
import type { DestinationRecord } from '../../destinations';

type Entry = { count?: unknown; platform?: string; destinationId?: string };
type ViewCounts = Record<string, Entry | undefined>;

/**
 * A missing, unreadable or negative count becomes 0, and the text "12" becomes 12.
 */
const atLeastNone = (count: unknown): number => Math.max(0, Number(count) || 0);

/** Who watches at one destination. Nothing when that was not reported, or not for this one alone. */
export const viewersOf = (
  destination: DestinationRecord,
  active: readonly DestinationRecord[],
  viewCount: ViewCounts,
): number | undefined => {
  const entries = Object.entries(viewCount).flatMap(([key, entry]) =>
    entry && key.toLowerCase() !== 'total' ? [entry] : [],
  );
  const { id, externalId, platform } = destination;
  const own = entries.find(({ destinationId }) => destinationId && [id, externalId].includes(destinationId));
  if (own) return atLeastNone(own.count);
  const ofThisPlatform = active.filter((one) => one.platform === platform);
  // With two active YouTube channels, a count for YouTube could belong to either, so neither gets
  // it.
  if (ofThisPlatform.length !== 1 || ofThisPlatform[0]?.id !== id) return undefined;
  const ofPlatform = entries.find((entry) => entry.platform === platform);
  return ofPlatform && atLeastNone(ofPlatform.count);
};
