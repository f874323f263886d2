import type { MeterColours, MeterShape } from './messages';

const STEPS = 28;
/** The place of the fader's scale from which a signal is too loud, as the look draws it. */
const TOO_LOUD_FROM = 0.785;
/** Pixels of the page. */
const SEAM = 1;
const PEAK = 2;
const BETWEEN_CHANNELS = 2;

type Context = OffscreenCanvasRenderingContext2D;

const contextOf = (canvas: OffscreenCanvas): Context => {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('A meter cannot be drawn.');
  return context;
};

/** All steps lit. What a level shows is cut out of it. */
const drawLitSteps = ({ width, height, isLying, scale }: MeterShape, colours: MeterColours): OffscreenCanvas => {
  const canvas = new OffscreenCanvas(width, height);
  const context = contextOf(canvas);
  const length = isLying ? width : height;
  const colour = isLying ? context.createLinearGradient(0, 0, width, 0) : context.createLinearGradient(0, height, 0, 0);
  colour.addColorStop(0, colours.quiet);
  colour.addColorStop(TOO_LOUD_FROM, colours.signal);
  colour.addColorStop(TOO_LOUD_FROM, colours.tooLoud);
  context.fillStyle = colour;
  for (let step = 0; step < STEPS; step += 1) {
    const from = Math.round((step * length) / STEPS);
    const size = Math.round(((step + 1) * length) / STEPS) - from - Math.round(SEAM * scale);
    if (isLying) context.fillRect(from, 0, size, height);
    else context.fillRect(0, height - from - size, width, size);
  }
  return canvas;
};

export type DrawMeter = (channel: number, level: number, peak: number) => void;

export const createMeterDrawing = (canvas: OffscreenCanvas, shape: MeterShape, colours: MeterColours): DrawMeter => {
  const { width, height, channels, isLying, scale } = shape;
  canvas.width = width;
  canvas.height = height;
  const context = contextOf(canvas);
  const lit = drawLitSteps(shape, colours);
  const length = isLying ? width : height;
  const between = BETWEEN_CHANNELS * scale;
  const across = ((isLying ? height : width) - between * (channels - 1)) / channels;
  const mark = Math.round(PEAK * scale);

  return (channel, level, peak) => {
    const start = Math.round(channel * (across + between));
    const shown = Math.round(level * length);
    const top = Math.round(peak * length - mark / 2);
    context.fillStyle = colours.peak;
    if (isLying) {
      context.clearRect(0, start, length, across);
      if (shown > 0) context.drawImage(lit, 0, 0, shown, across, 0, start, shown, across);
      if (peak > 0) context.fillRect(top, start, mark, across);
      return;
    }
    context.clearRect(start, 0, across, length);
    if (shown > 0) context.drawImage(lit, 0, length - shown, across, shown, start, length - shown, across, shown);
    if (peak > 0) context.fillRect(start, length - top - mark, across, mark);
  };
};
