import { barAt, changedStretches } from './bar';
import type { MeterColours, MeterPlace, SheetLayout } from './messages';

const STEPS = 28;
/** From this part of the scale on, a signal is too loud. The same value is in `src/look`. */
const TOO_LOUD_FROM = 0.785;
/** These three are CSS pixels. */
const SEAM = 1;
const PEAK = 2;
const BETWEEN_CHANNELS = 2;

type Context = OffscreenCanvasRenderingContext2D;

const contextOf = (canvas: OffscreenCanvas): Context => {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('A meter cannot be drawn.');
  return context;
};

/** Draws the meter with all steps lit. `createBars` copies the lit part from it. */
const drawLitSteps = ({ width, height, isLying }: MeterPlace, scale: number, colours: MeterColours): ImageBitmap => {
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
  return canvas.transferToImageBitmap();
};

type DrawBar = (level: number, peak: number) => void;

/** Returns a function for each channel. It draws only the changes, because the browser updates the whole area around them. */
const createBars = (context: Context, place: MeterPlace, scale: number, colours: MeterColours): DrawBar[] => {
  const { x, y, width, height, channels, isLying } = place;
  const lit = drawLitSteps(place, scale, colours);
  const length = isLying ? width : height;
  const between = BETWEEN_CHANNELS * scale;
  const across = ((isLying ? height : width) - between * (channels - 1)) / channels;
  const thickness = Math.round(across);
  const mark = Math.round(PEAK * scale);

  return Array.from({ length: channels }, (_, channel) => {
    const side = Math.round(channel * (across + between));
    const stretch = (from: number, to: number, left = x, top = y): [number, number, number, number] =>
      isLying
        ? [left + from, top + side, to - from, thickness]
        : [left + side, top + length - to, thickness, to - from];
    let drawn = barAt(0, 0, length, mark);

    return (level, peak) => {
      const bar = barAt(level, peak, length, mark);
      for (const [from, to] of changedStretches(drawn, bar)) {
        // Not `clearRect`, after which the browser updates the whole canvas.
        context.globalCompositeOperation = 'destination-out';
        context.fillRect(...stretch(from, to));
        context.globalCompositeOperation = 'source-over';
        const litTo = Math.min(bar.end, to);
        if (litTo > from) context.drawImage(lit, ...stretch(from, litTo, 0, 0), ...stretch(from, litTo));
        const markFrom = Math.max(bar.mark[0], from);
        const markTo = Math.min(bar.mark[1], to);
        if (markTo > markFrom) context.fillRect(...stretch(markFrom, markTo));
      }
      drawn = bar;
    };
  });
};

export type DrawLevels = (levels: readonly number[]) => void;

export const createSheetDrawing = (canvas: OffscreenCanvas, layout: SheetLayout, colours: MeterColours): DrawLevels => {
  canvas.width = layout.width;
  canvas.height = layout.height;
  const context = contextOf(canvas);
  // Without any drawing, the canvas would keep showing its last picture.
  context.clearRect(0, 0, layout.width, layout.height);
  context.fillStyle = colours.peak;
  const bars = layout.places.flatMap((place) => createBars(context, place, layout.scale, colours));
  return (levels) => {
    for (const [index, draw] of bars.entries()) draw(levels[index * 2] ?? 0, levels[index * 2 + 1] ?? 0);
  };
};
