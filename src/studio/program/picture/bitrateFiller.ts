/** The fields that the filler reads of the sender's "outbound-rtp" statistics. */
export type SentVideo = {
  timestamp?: number;
  bytesSent?: number;
  targetBitrate?: number;
  qualityLimitationReason?: string;
};

/** Platforms report a poor connection when a stream falls below this share of its bitrate. */
const STARVING_BELOW = 0.4;

const sentKbpsBetween = (before: SentVideo | undefined, after: SentVideo): number | undefined => {
  if (before?.timestamp === undefined || after.timestamp === undefined) return undefined;
  const elapsedMs = after.timestamp - before.timestamp;
  const bytes = (after.bytesSent ?? 0) - (before.bytesSent ?? 0);
  return elapsedMs > 0 && bytes >= 0 ? (bytes * 8) / elapsedMs : undefined;
};

/** If the connection is the limit, the encoder's own target counts: grain would not make the connection faster. */
const targetKbpsOf = ({ targetBitrate = 0, qualityLimitationReason }: SentVideo, maxKbps: number): number => {
  const encoderKbps = Math.max(0, targetBitrate / 1000);
  return qualityLimitationReason === 'bandwidth' && encoderKbps > 0 ? encoderKbps : Math.max(encoderKbps, maxKbps);
};

/** Decides when a picture is too still to use its bitrate. It then gets faint grain, which keeps the encoder fed. */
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
    /** Grain raises the measured bitrate, so it stays until the picture has another number of sources. */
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
