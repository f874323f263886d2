/** Colours of the look, as the page computes them. */
export type MeterColours = { signal: string; quiet: string; tooLoud: string; peak: string };

/** Where a meter lies on its sheet, in pixels of the display. */
export type MeterPlace = { x: number; y: number; width: number; height: number; channels: number; isLying: boolean };

export type SheetLayout = {
  width: number;
  height: number;
  /** Pixels of the display for each pixel of the page. */
  scale: number;
  places: MeterPlace[];
};

/** `levels` holds level and peak of each channel of each place, in their order. */
export type MeterMessage =
  | { kind: 'add'; id: number; canvas: OffscreenCanvas; colours: MeterColours }
  | { kind: 'layout'; id: number; layout: SheetLayout; levels: number[] }
  | { kind: 'remove'; id: number }
  | { kind: 'levels'; sheets: { id: number; levels: number[] }[] };
