/**
 * The number of positions between two samples for which the table has a row. Weights between two rows are interpolated.
 */
export const PHASES = 256;
const HALF_TAPS = 16;
const KAISER_BETA = 8;

/** For each position between two samples, the weights of the samples around it. */
export type SincTable = { halfTaps: number; weights: Float32Array };

const besselI0 = (x: number): number => {
  let sum = 1;
  for (let k = 1, term = 1; term > sum * 1e-12; k += 1) {
    term *= (x / 2 / k) ** 2;
    sum += term;
  }
  return sum;
};

export const buildKaiserSincTable = (inputRate: number, outputRate: number): SincTable => {
  // With equal rates there is no aliasing, and the first row passes every sample unchanged.
  const cutoff = inputRate === outputRate ? 1 : Math.min(1, outputRate / inputRate) * 0.97;
  const halfTaps = HALF_TAPS * Math.ceil(inputRate / outputRate);
  const weights = new Float32Array((PHASES + 1) * 2 * halfTaps);
  for (let phase = 0; phase <= PHASES; phase += 1) {
    const row = Array.from({ length: 2 * halfTaps }, (_, tap) => {
      const distance = tap - (halfTaps - 1) - phase / PHASES;
      const angle = Math.PI * cutoff * distance;
      const window = besselI0(KAISER_BETA * Math.sqrt(Math.max(0, 1 - (distance / halfTaps) ** 2)));
      return (angle === 0 ? 1 : Math.sin(angle) / angle) * window;
    });
    const sum = row.reduce((all, weight) => all + weight);
    weights.set(
      row.map((weight) => weight / sum),
      phase * 2 * halfTaps,
    );
  }
  return { halfTaps, weights };
};
