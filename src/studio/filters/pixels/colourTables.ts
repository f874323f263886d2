import type { FilterSettings } from '../catalogue';

/** Each row gives a channel of the new colour, as shares of the old red, green and blue. Values range from 0 to 1. */
type Matrix = readonly (readonly [number, number, number])[];

/** The shares of red, green and blue in a colour's brightness. */
export const LUMA = [0.2126, 0.7152, 0.0722] as const;

const ONE = 65536;
const IDENTITY: Matrix = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
];

const within = (value: number, limit: number): number => Math.max(-limit, Math.min(limit, value));

/** The combined effect of gamma, contrast and brightness on a channel's value. */
const curveOf = ({ gamma, contrast, brightness }: FilterSettings): ((value: number) => number) => {
  const power = Number(gamma) / 100;
  const slope = within(Number(contrast), 100) / 100;
  const factor = slope < 0 ? 1 + 0.99 * slope : 1 + slope;
  const lift = within(Number(brightness), 100) / 100;
  return (value) => (value ** power - 0.5) * factor + 0.5 + lift;
};

const saturationMatrix = (percent: number): Matrix => {
  const kept = 1 + within(percent, 100) / 100;
  return IDENTITY.map((row) => row.map((own, channel) => own * kept + (LUMA[channel] ?? 0) * (1 - kept))) as never;
};

/** The rotation that browsers use for `hue-rotate`. */
const hueMatrix = (degrees: number): Matrix => {
  const cos = Math.cos((degrees * Math.PI) / 180);
  const sin = Math.sin((degrees * Math.PI) / 180);
  return [
    [0.213 + cos * 0.787 - sin * 0.213, 0.715 - cos * 0.715 - sin * 0.715, 0.072 - cos * 0.072 + sin * 0.928],
    [0.213 - cos * 0.213 + sin * 0.143, 0.715 + cos * 0.285 + sin * 0.14, 0.072 - cos * 0.072 - sin * 0.283],
    [0.213 - cos * 0.213 - sin * 0.787, 0.715 - cos * 0.715 + sin * 0.715, 0.072 + cos * 0.928 + sin * 0.072],
  ];
};

const product = (second: Matrix, first: Matrix): Matrix =>
  second.map((row) =>
    [0, 1, 2].map((channel) => row.reduce((sum, share, step) => sum + share * (first[step]?.[channel] ?? 0), 0)),
  ) as never;

/** The tables for `mapColours`: for each channel and each of its 256 values, what it adds to the new colour. */
export const colourTables = (settings: FilterSettings, opacityPercent: number): Int32Array<ArrayBuffer> => {
  const { saturation = 0, hue = 0 } = settings;
  const matrix = product(hueMatrix(Number(hue)), saturationMatrix(Number(saturation)));
  const curve = curveOf(settings);
  const tables = new Int32Array(4 * 256 * 4);
  for (let value = 0; value < 256; value += 1) {
    const bent = curve(value / 255) * 255 * ONE;
    for (const channel of [0, 1, 2])
      for (const [row, shares] of matrix.entries())
        tables[(channel * 256 + value) * 4 + row] = Math.round(bent * (shares[channel] ?? 0));
    // Every sum includes one entry of this table, so the half step for rounding is added here, too.
    tables.set([ONE / 2, ONE / 2, ONE / 2, value * (opacityPercent / 100) * ONE + ONE / 2], (3 * 256 + value) * 4);
  }
  return tables;
};

export const bendsColours = ({ gamma, contrast, brightness }: FilterSettings): boolean =>
  gamma !== 100 || contrast !== 0 || brightness !== 0;
