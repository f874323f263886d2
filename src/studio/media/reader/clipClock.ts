/** Where the sound of a clip is. `atMs` counts from `clockZero()`: a worker's clock has a zero of its own. */
export type ClockReading = { positionSec: number; atMs: number; rate: number; endSec: number; isRunning: boolean };

/** A reading is up to 20 ms off: the sound is made in blocks. Only a jump is further away. */
const JUMP_MS = 80;
/** Of how much a reading counts beside those before it. */
const LEAST_WEIGHT = 0.1;

/** Follows the readings of a clip's sound, and says where it is between them. */
export const createClipClock = () => {
  let last: ClockReading = { positionSec: 0, atMs: 0, rate: 1, endSec: 0, isRunning: false };
  /** When the clip would have been at its zero. */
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
    /** How long until the clip gets to a position; for ever while it stands, and past its end: its sound may stop late. */
    msUntil: (positionSec: number, nowMs: number): number =>
      last.isRunning && positionSec < last.endSec
        ? (positionSec * 1000) / last.rate + zeroAtMs - nowMs
        : Number.POSITIVE_INFINITY,
  };
};
