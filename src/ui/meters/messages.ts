/** Colours of the look, as the page computes them. */
export type MeterColours = { signal: string; quiet: string; tooLoud: string; peak: string };

export type MeterShape = {
  /** The drawing in pixels of the display. */
  width: number;
  height: number;
  channels: number;
  isLying: boolean;
  /** Pixels of the display for each pixel of the page. */
  scale: number;
};

export type MeterMessage =
  | { kind: 'add'; id: number; canvas: OffscreenCanvas; colours: MeterColours }
  | { kind: 'shape'; id: number; shape: MeterShape }
  | { kind: 'remove'; id: number }
  /** For each meter that has changed: its id, then level and peak of its two channels. */
  | { kind: 'levels'; levels: Float32Array };

/** Numbers for one meter in `levels`. */
export const LEVELS_FOR_A_METER = 5;
