/** The colors of `src/look`, as the page computes them. */
export type MeterColours = { signal: string; quiet: string; tooLoud: string; peak: string };

/** The place of a meter on its sheet, in device pixels. */
export type MeterPlace = { x: number; y: number; width: number; height: number; channels: number; isLying: boolean };

export type SheetLayout = {
  width: number;
  height: number;
  /** Device pixels per CSS pixel. */
  scale: number;
  places: MeterPlace[];
};

/** `levels` has the level and the peak of each channel, in the order of the places. */
export type MeterMessage =
  | { kind: 'add'; id: number; canvas: OffscreenCanvas; colours: MeterColours }
  | { kind: 'layout'; id: number; layout: SheetLayout; levels: number[] }
  | { kind: 'remove'; id: number }
  | { kind: 'levels'; sheets: { id: number; levels: number[] }[] };
