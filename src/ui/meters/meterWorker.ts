import { createMeterDrawing, type DrawMeter } from './drawMeter';
import { LEVELS_FOR_A_METER, type MeterColours, type MeterMessage } from './messages';

type DrawnMeter = {
  canvas: OffscreenCanvas;
  colours: MeterColours;
  channels: number;
  draw?: DrawMeter;
  /** The latest levels, for a meter that gets another size. */
  levels: Float32Array;
};

const meters = new Map<number, DrawnMeter>();

const redraw = ({ draw, channels, levels }: DrawnMeter) => {
  for (let channel = 0; channel < channels; channel += 1) {
    draw?.(channel, levels[channel * 2] ?? 0, levels[channel * 2 + 1] ?? 0);
  }
};

const act = (message: MeterMessage) => {
  if (message.kind === 'levels') {
    for (let at = 0; at < message.levels.length; at += LEVELS_FOR_A_METER) {
      const meter = meters.get(message.levels[at] ?? 0);
      if (!meter) continue;
      meter.levels = message.levels.subarray(at + 1, at + LEVELS_FOR_A_METER);
      redraw(meter);
    }
    return;
  }
  if (message.kind === 'remove') {
    meters.delete(message.id);
    return;
  }
  if (message.kind === 'add') {
    const { canvas, colours } = message;
    meters.set(message.id, { canvas, colours, channels: 0, levels: new Float32Array(LEVELS_FOR_A_METER - 1) });
    return;
  }
  const meter = meters.get(message.id);
  if (!meter) return;
  meter.channels = message.shape.channels;
  meter.draw = createMeterDrawing(meter.canvas, message.shape, meter.colours);
  redraw(meter);
};

self.addEventListener('message', ({ data }: MessageEvent<MeterMessage>) => act(data));
