/** The sender's own threads delay its reports, so a single one is off by about this much. */
const JITTER_MS = 12;
const JITTER_WEIGHT = 0.1;

/**
 * An error beyond the jitter is time that a busy sender has lost. Reports on sound are too rare to correct it slowly.
 */
const correctionFor = (errorMs: number): number => {
  const jitter = Math.max(-JITTER_MS, Math.min(JITTER_MS, errorMs));
  return errorMs - jitter + jitter * JITTER_WEIGHT;
};

/** Converts the timestamps of one stream to times, so that sound and picture can be synced. */
export const createSenderClock = (ticksPerSecond: number) => {
  let reference: { timestamp: number; atMs: number } | undefined;
  let isReported = false;

  const timeOf = (timestamp: number): number | undefined => {
    if (!reference) return undefined;
    // The difference as a signed 32-bit number, because the stream's counter starts again after some hours.
    return reference.atMs + (((timestamp - reference.timestamp) | 0) * 1000) / ticksPerSecond;
  };
  return {
    timeOf,
    /** The sender's own report of when a moment was. */
    report: (timestamp: number, atMs: number) => {
      const known = isReported ? timeOf(timestamp) : undefined;
      reference = { timestamp, atMs: known === undefined ? atMs : known + correctionFor(atMs - known) };
      isReported = true;
    },
    /** Until the first report, the packet with the shortest delay gives the time. */
    guess: (timestamp: number, atMs: number) => {
      if (!isReported && atMs < (timeOf(timestamp) ?? Number.POSITIVE_INFINITY)) reference = { timestamp, atMs };
    },
  };
};
