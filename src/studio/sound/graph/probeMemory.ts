export const PROBE_PROCESSOR = 'level probes';

/** One node listens to this many signals: what costs the audio thread is the node, hardly the adding. */
export const PROBES_IN_A_BANK = 16;

/** Of 128 samples each, 43 ms: one look after the other misses nothing, and a bass note does not flicker. */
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

/** A mono signal stands on both sides, a probe without a signal is silent. Runs on the audio thread: no garbage. */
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
