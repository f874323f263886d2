import { createSheetDrawing, type DrawLevels } from './drawMeter';
import type { MeterColours, MeterMessage } from './messages';

const sheets = new Map<number, { canvas: OffscreenCanvas; colours: MeterColours; draw?: DrawLevels }>();

const act = (message: MeterMessage) => {
  if (message.kind === 'levels') for (const { id, levels } of message.sheets) sheets.get(id)?.draw?.(levels);
  else if (message.kind === 'add') sheets.set(message.id, { canvas: message.canvas, colours: message.colours });
  else if (message.kind === 'remove') sheets.delete(message.id);
  else {
    const sheet = sheets.get(message.id);
    if (!sheet) return;
    sheet.draw = createSheetDrawing(sheet.canvas, message.layout, sheet.colours);
    sheet.draw(message.levels);
    self.postMessage(message.id);
  }
};

self.addEventListener('message', ({ data }: MessageEvent<MeterMessage>) => act(data));
