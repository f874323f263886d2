/** A report is taken at a moment of the sender's own threads, so a single one is wrong by about this much. */
const TREMBLE_MS = 12;
const WEIGHT_OF_A_TREMBLE = 0.1;

/** More than a tremble is time that a busy sender has lost; reports on sound are too rare to creep after that. */
const correctionFor = (errorMs: number): number => {
  const tremble = Math.max(-TREMBLE_MS, Math.min(TREMBLE_MS, errorMs));
  return errorMs - tremble + tremble * WEIGHT_OF_A_TREMBLE;
};

/** Knows when a moment of one stream was, so that sound and picture can be put in step. */
export const createSenderClock = (ticksPerSecond: number) => {
  let reference: { timestamp: number; atMs: number } | undefined;
  let isReported = false;

  const timeOf = (timestamp: number): number | undefined => {
    if (!reference) return undefined;
    // The difference as a signed number of 32 bits, since the stream's counter begins again after some hours.
    return reference.atMs + (((timestamp - reference.timestamp) | 0) * 1000) / ticksPerSecond;
  };
  return {
    timeOf,
    /** The sender itself states when a moment was. */
    report: (timestamp: number, atMs: number) => {
      const known = isReported ? timeOf(timestamp) : undefined;
      reference = { timestamp, atMs: known === undefined ? atMs : known + correctionFor(atMs - known) };
      isReported = true;
    },
    /** Until the first report, the packet that was quickest on its way tells the time. */
    guess: (timestamp: number, atMs: number) => {
      if (!isReported && atMs < (timeOf(timestamp) ?? Number.POSITIVE_INFINITY)) reference = { timestamp, atMs };
    },
  };
};
