/** What the filler reads of the sender's "outbound-rtp" entry. */
export type SentVideo = {
  timestamp?: number;
  bytesSent?: number;
  targetBitrate?: number;
  qualityLimitationReason?: string;
};

/** Platforms take a stream below this share of its bitrate for a poor connection. */
const STARVING_BELOW = 0.4;

const sentKbpsBetween = (before: SentVideo | undefined, after: SentVideo): number | undefined => {
  if (before?.timestamp === undefined || after.timestamp === undefined) return undefined;
  const elapsedMs = after.timestamp - before.timestamp;
  const bytes = (after.bytesSent ?? 0) - (before.bytesSent ?? 0);
  return elapsedMs > 0 && bytes >= 0 ? (bytes * 8) / elapsedMs : undefined;
};

/** Where the line is what limits, the encoder's own target counts: grain would not make the line wider. */
const targetKbpsOf = ({ targetBitrate = 0, qualityLimitationReason }: SentVideo, maxKbps: number): number => {
  const encoderKbps = Math.max(0, targetBitrate / 1000);
  return qualityLimitationReason === 'bandwidth' && encoderKbps > 0 ? encoderKbps : Math.max(encoderKbps, maxKbps);
};

/** Decides when a picture is too still to use its bitrate, and gets faint grain that keeps the encoder fed. */
export const createBitrateFiller = () => {
  let previous: SentVideo | undefined;
  let isStarving = false;
  let filledAtSourceCount: number | undefined;

  return {
    record: (entry: SentVideo, maxKbps: number): void => {
      const sentKbps = sentKbpsBetween(previous, entry);
      previous = entry;
      if (sentKbps !== undefined) isStarving = sentKbps < targetKbpsOf(entry, maxKbps) * STARVING_BELOW;
    },
    /** Grain raises the rate that it is judged by, so it stays until the picture has other sources. */
    needsGrain: (sourceCount: number): boolean => {
      const isFilled = filledAtSourceCount !== undefined;
      const needs = sourceCount === 0 || (isFilled ? filledAtSourceCount === sourceCount : isStarving);
      if (needs !== isFilled) {
        isStarving = false;
        filledAtSourceCount = needs ? sourceCount : undefined;
      }
      return needs;
    },
  };
};
export type BitrateFiller = ReturnType<typeof createBitrateFiller>;
