/**
 * A ring buffer in shared memory, which carries stereo samples to the audio thread. One side writes, the other reads,
 * and neither ever waits.
 */
export type Ring = { counters: Int32Array; samples: Float32Array };

/** 0.68 s at 48 kHz. A power of two, so that positions stay right when a counter overflows after half a day. */
export const RING_FRAMES = 32_768;
export const RING_MASK = RING_FRAMES - 1;
const WRITTEN = 0;
const ENDED = 1;
const LAST_BLOCK_AT = 2;
const COUNTER_BYTES = 16;

export const createRingMemory = (): SharedArrayBuffer => new SharedArrayBuffer(COUNTER_BYTES + RING_FRAMES * 2 * 4);

export const viewRing = (memory: SharedArrayBuffer): Ring => ({
  counters: new Int32Array(memory, 0, COUNTER_BYTES / 4),
  samples: new Float32Array(memory, COUNTER_BYTES),
});

export const framesWritten = ({ counters }: Ring): number => Atomics.load(counters, WRITTEN);

export const writeToRing = (ring: Ring, interleaved: Float32Array, nowMs: number): void => {
  const written = framesWritten(ring);
  const newest = interleaved.subarray(Math.max(0, interleaved.length - ring.samples.length));
  const start = (written & RING_MASK) * 2;
  const untilEnd = ring.samples.length - start;
  ring.samples.set(newest.subarray(0, untilEnd), start);
  ring.samples.set(newest.subarray(untilEnd));
  // Update the counter only after the samples are written.
  Atomics.store(ring.counters, WRITTEN, written + newest.length / 2);
  Atomics.store(ring.counters, LAST_BLOCK_AT, nowMs);
};

/** Call this before `framesWritten`. A write between the two calls then does no harm. */
export const lastBlockAgeMs = ({ counters }: Ring, nowMs: number): number =>
  Math.max(0, (nowMs - Atomics.load(counters, LAST_BLOCK_AT)) | 0);

export const endRing = ({ counters }: Ring): void => {
  Atomics.store(counters, ENDED, 1);
};
export const hasEnded = ({ counters }: Ring): boolean => Atomics.load(counters, ENDED) === 1;
