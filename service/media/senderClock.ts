import type { SenderReport } from './rtcp';

/** A report is taken at a moment of the sender's own threads, so a single one is wrong by up to 20 ms. */
const WEIGHT_OF_A_REPORT = 0.1;

const ntpMs = (timestamp: bigint): number => Number((timestamp * 1000n) >> 32n);

/** Turns the timestamps of one stream into the sender's time, in which sound and picture can be compared. */
export const createSenderClock = (ticksPerSecond: number) => {
  let reference: { timestamp: number; atMs: number } | undefined;

  const timeOf = (timestamp: number): number | undefined => {
    if (!reference) return undefined;
    // The difference as a signed number of 32 bits, since the stream's clock begins again after 13 hours.
    return reference.atMs + (((timestamp - reference.timestamp) | 0) * 1000) / ticksPerSecond;
  };
  return {
    timeOf,
    report: ({ ntpTimestamp, rtpTimestamp }: SenderReport) => {
      const stated = ntpMs(ntpTimestamp);
      const known = timeOf(rtpTimestamp);
      const atMs = known === undefined ? stated : known + (stated - known) * WEIGHT_OF_A_REPORT;
      reference = { timestamp: rtpTimestamp, atMs };
    },
  };
};
