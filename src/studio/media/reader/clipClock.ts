/**
 * The position of a clip's sound. `atMs` counts from `clockZero()`, since a worker's clock starts at another time than
 * the page's.
 */
export type ClockReading = { positionSec: number; atMs: number; rate: number; endSec: number; isRunning: boolean };

/** The sound is made in blocks, so a reading is up to 20 ms off. A larger difference than this is a jump. */
const JUMP_MS = 80;
/** The least weight of a new reading against those before it. */
const LEAST_WEIGHT = 0.1;

/** Works out the position of a clip's sound between two readings. */
export const createClipClock = () => {
  let last: ClockReading = { positionSec: 0, atMs: 0, rate: 1, endSec: 0, isRunning: false };
  /** The time at which the clip would have been at position 0. */
  let zeroAtMs = 0;
  let count = 0;

  const zeroOf = ({ positionSec, atMs, rate }: ClockReading): number => atMs - (positionSec * 1000) / rate;

  return {
    read: (reading: ClockReading) => {
      const isSteady = last.isRunning && reading.isRunning && last.rate === reading.rate;
      const off = zeroOf(reading) - zeroAtMs;
      count = isSteady && Math.abs(off) < JUMP_MS ? count + 1 : 1;
      zeroAtMs += count === 1 ? off : off * Math.max(LEAST_WEIGHT, 1 / count);
      last = reading;
    },
    positionSec: (nowMs: number): number =>
      last.isRunning ? ((nowMs - zeroAtMs) / 1000) * last.rate : last.positionSec,
    /**
     * The time until the clip reaches a position. Infinite while it is paused, and past its end, as its sound may stop
     * late.
     */
    msUntil: (positionSec: number, nowMs: number): number =>
      last.isRunning && positionSec < last.endSec
        ? (positionSec * 1000) / last.rate + zeroAtMs - nowMs
        : Number.POSITIVE_INFINITY,
  };
};
