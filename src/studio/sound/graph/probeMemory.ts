export const PROBE_PROCESSOR = 'level probes';

/** The number of signals that one node measures. The audio thread spends its time on nodes, hardly on signals. */
export const PROBES_IN_A_BANK = 16;

/**
 * Blocks of 128 samples, 43 ms in all. That covers the time between two reads, and keeps the meter steady at a bass
 * note.
 */
const BLOCKS = 16;
const SIDES = 2;

export type Sides = readonly [left: number, right: number];

/** For each side of each probe, the mean squares of the latest blocks. The audio thread writes, the page reads. */
export const createProbeMemory = () =>
  new Float32Array(new SharedArrayBuffer(PROBES_IN_A_BANK * SIDES * BLOCKS * Float32Array.BYTES_PER_ELEMENT));

const startOf = (probe: number, side: number) => (probe * SIDES + side) * BLOCKS;

const meanSquare = (samples: Float32Array): number => {
  let sum = 0;
  for (let index = 0; index < samples.length; index += 1)
    sum += (samples[index] as number) * (samples[index] as number);
  return sum / samples.length;
};

/**
 * Notes one block of each signal. A mono signal counts for both sides, and a missing one is silent. Runs on the audio
 * thread, so it must not allocate memory.
 */
export const noteBlock = (memory: Float32Array, block: number, signals: readonly (readonly Float32Array[])[]) => {
  for (let probe = 0; probe < signals.length; probe += 1) {
    const left = signals[probe]?.[0];
    const right = signals[probe]?.[1];
    const power = left ? meanSquare(left) : 0;
    memory[startOf(probe, 0) + (block % BLOCKS)] = power;
    memory[startOf(probe, 1) + (block % BLOCKS)] = right ? meanSquare(right) : power;
  }
};

/** The root mean square of each side. */
export const readProbe = (memory: Float32Array, probe: number): Sides => {
  const read = (side: number) => {
    let sum = 0;
    for (let block = 0; block < BLOCKS; block += 1) sum += memory[startOf(probe, side) + block] ?? 0;
    return Math.sqrt(sum / BLOCKS);
  };
  return [read(0), read(1)];
};

export const clearProbe = (memory: Float32Array, probe: number) => {
  memory.fill(0, startOf(probe, 0), startOf(probe + 1, 0));
};
