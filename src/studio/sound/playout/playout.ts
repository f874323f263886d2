import type { ProcessorOptions } from './messages';
import { framesWritten, hasEnded, lastBlockAgeMs, RING_FRAMES, RING_MASK, type Ring } from './ring';
import { PHASES, type SincTable } from './sincTable';

const MOST_MARGIN_MS = 120;
const MARGIN_SHRINKS_MS_PER_SECOND = 0.1;
/** After a longer pause than this, the samples were not late: the program had nothing to play. */
const PAUSE_MS = 250;
/** A backlog larger than this is skipped. A smaller one is reduced by playing faster. */
const BACKLOG_MS = 100;
/**
 * A stream is often delayed just when it starts or resumes after a gap. In its first seconds, a small backlog is
 * skipped, too.
 */
const SETTLING_SECONDS = 3;
const SETTLING_BACKLOG_MS = 8;
const LONGEST_BLOCK_MS = 25;

const TOLERATED_MS = 2;
const PPM_PER_MS = 200;
/** Less than two cents of pitch, but ten times the difference between two quartz clocks. */
const MOST_PPM = 1000;

/** Indexes into the counts that all playouts of a graph share with the page. */
export const GAPS = 0;
export const SKIPS = 1;

/** How much faster to read, in parts per million, if this much more than the margin is waiting. */
const correctionFor = (excessMs: number): number =>
  Math.sign(excessMs) * Math.min(MOST_PPM, Math.max(0, Math.abs(excessMs) - TOLERATED_MS) * PPM_PER_MS);

type Given = ProcessorOptions & { ring: Ring; table: SincTable; inputRate: number; outputRate: number };

/**
 * Plays samples that run on another clock. No two clocks agree, so a plain buffer would run dry or overflow every few
 * minutes, with a click. This one reads very slightly faster or slower instead, so that the reserve stays the same for
 * hours. It runs on the audio thread and must not allocate memory.
 */
export const createPlayout = ({ ring, table, inputRate, outputRate, counts, burstMs, leastMarginMs }: Given) => {
  const { halfTaps, weights } = table;
  const { samples } = ring;
  const taps = 2 * halfTaps;
  const framesPerMs = inputRate / 1000;
  let position = 0;
  let fraction = 0;
  let isPlaying = false;
  let marginMs = leastMarginMs;
  let ppm = 0;
  /**
   * The reserve, summed over this second. Its mean is the delay; its minimum would depend on the load of the computer.
   */
  let inHandSum = 0;
  let watchedFrames = 0;
  let playedSeconds = 0;
  let dryMs = Number.POSITIVE_INFINITY;
  let knownWritten = 0;

  /** Adjusts the speed once a second. Returns the number of frames to skip now. */
  const watch = (inHand: number, frames: number): number => {
    inHandSum += inHand * frames;
    watchedFrames += frames;
    if (watchedFrames < outputRate) return 0;
    // The graph reads a whole burst at once, so on average half a burst waits in addition to the margin.
    const excessMs = inHandSum / watchedFrames / framesPerMs - marginMs - burstMs / 2;
    inHandSum = 0;
    watchedFrames = 0;
    playedSeconds += 1;
    if (excessMs > (playedSeconds <= SETTLING_SECONDS ? SETTLING_BACKLOG_MS : BACKLOG_MS)) {
      if (excessMs > BACKLOG_MS) Atomics.add(counts, SKIPS, 1);
      // The backlog may have begun during this second, and so be larger than its mean. Check again soon.
      playedSeconds = 0;
      return Math.round(excessMs * framesPerMs);
    }
    const wanted = correctionFor(excessMs);
    ppm = Math.abs(wanted - ppm) < 1 ? wanted : ppm + (wanted - ppm) * 0.3;
    marginMs = Math.max(leastMarginMs, marginMs - MARGIN_SHRINKS_MS_PER_SECOND);
    return 0;
  };

  const add = (left: Float32Array, right: Float32Array, step: number, fromGain: number, toGain: number) => {
    const frames = left.length;
    const isExact = step === 1 && fraction === 0;
    for (let frame = 0; frame < frames; frame += 1) {
      let leftSum = 0;
      let rightSum = 0;
      if (isExact) {
        const at = (position & RING_MASK) * 2;
        leftSum = samples[at] as number;
        rightSum = samples[at + 1] as number;
      } else {
        const phase = Math.floor(fraction * PHASES);
        const between = fraction * PHASES - phase;
        const first = position - halfTaps + 1;
        for (let tap = 0, row = phase * taps; tap < taps; tap += 1, row += 1) {
          const lower = weights[row] as number;
          const weight = lower + ((weights[row + taps] as number) - lower) * between;
          const at = ((first + tap) & RING_MASK) * 2;
          leftSum += (samples[at] as number) * weight;
          rightSum += (samples[at + 1] as number) * weight;
        }
      }
      const gain = fromGain + ((toGain - fromGain) * frame) / frames;
      left[frame] = (left[frame] as number) + leftSum * gain;
      right[frame] = (right[frame] as number) + rightSum * gain;
      const ahead = fraction + step;
      position = (position + Math.floor(ahead)) | 0;
      fraction = ahead - Math.floor(ahead);
    }
  };

  const noteArrival = (written: number) => {
    const arrived = (written - knownWritten) | 0;
    knownWritten = written;
    if (arrived === 0) return;
    if (dryMs < PAUSE_MS) {
      Atomics.add(counts, GAPS, 1);
      marginMs = Math.min(MOST_MARGIN_MS, marginMs * 1.5);
    }
    dryMs = Number.POSITIVE_INFINITY;
  };

  /** Adds one block to the two sides. Returns false once no more samples will come. */
  return (left: Float32Array, right: Float32Array, nowMs: number): boolean => {
    const ageMs = lastBlockAgeMs(ring, nowMs);
    const written = framesWritten(ring);
    noteArrival(written);
    // The number of waiting frames jumps with every delivery. Adding the frames that the source has produced since
    // makes it steady, however they are bundled.
    const unmade = (LONGEST_BLOCK_MS - Math.min(ageMs, PAUSE_MS)) * framesPerMs;
    const step = (inputRate / outputRate) * (1 + ppm / 1e6);
    const waiting = (written - position) | 0;
    const starts = !isPlaying;
    if (starts) {
      dryMs += (left.length * 1000) / outputRate;
      const wanted = Math.round((marginMs + burstMs) * framesPerMs + Math.max(0, unmade));
      if (waiting < wanted) return !hasEnded(ring);
      position = (written - wanted) | 0;
      inHandSum = 0;
      watchedFrames = 0;
      playedSeconds = 0;
    }
    const backlog = starts ? 0 : Math.min(watch(waiting - unmade, left.length), waiting - marginMs * framesPerMs);

    // Fade out while there is still a block left, and fade in afterwards: a gap is heard, but never a click.
    const runsDry = !starts && waiting < 2 * left.length * step + taps;
    const overflows = !starts && waiting > RING_FRAMES - taps;
    isPlaying = !runsDry && !overflows;
    const skips = isPlaying && backlog > 0;
    if (runsDry) dryMs = 0;
    if (overflows) Atomics.add(counts, SKIPS, 1);
    if (skips) {
      const behind = (position + backlog) | 0;
      add(left, right, step, 1, 0);
      position = behind;
    }
    add(left, right, step, starts || skips ? 0 : 1, isPlaying ? 1 : 0);
    return true;
  };
};
export type Playout = ReturnType<typeof createPlayout>;
