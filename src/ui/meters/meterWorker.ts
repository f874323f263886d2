/*
 * Holds the drawing state of each canvas by id and changes it as messages arrive. A canvas stays
 * undrawn until its first layout, which builds the draw function that later levels reuse. Each
 * layout is answered with the id, from which the page counts the layouts still undrawn.
 */
import { createSheetDrawing, type DrawLevels } from './drawMeter';
import type { MeterColours, MeterMessage, SheetLayout } from './messages';

type Sheet = {
  canvas: OffscreenCanvas;
  colours: MeterColours;
  layout?: SheetLayout;
  levels: readonly number[];
  draw?: DrawLevels;
};

const sheets = new Map<number, Sheet>();

const drawWhole = (sheet: Sheet) => {
  if (!sheet.layout) return;
  sheet.draw = createSheetDrawing(sheet.canvas, sheet.layout, sheet.colours);
  // A new drawing starts from dark bars, so the stored levels have to be painted again.
  sheet.draw(sheet.levels);
};

const add = ({ id, canvas, colours }: Extract<MeterMessage, { kind: 'add' }>) => {
  const sheet: Sheet = { canvas, colours, levels: [] };
  sheets.set(id, sheet);
  // The driver of the graphics card has restarted, and everything that was drawn is lost.
  canvas.addEventListener('contextrestored', () => drawWhole(sheet));
};

const act = (message: MeterMessage) => {
  if (message.kind === 'add') add(message);
  else if (message.kind === 'remove') sheets.delete(message.id);
  else if (message.kind === 'levels') {
    for (const { id, levels } of message.sheets) {
      const sheet = sheets.get(id);
      // Stored even before a layout exists, since a restored context is repainted from them.
      if (sheet) sheet.levels = levels;
      sheet?.draw?.(levels);
    }
  } else {
    const sheet = sheets.get(message.id);
    if (!sheet) return;
    const { layout, levels } = message;
    // Changes the stored object in place, because the `contextrestored` listener holds the same
    // one.
    drawWhole(Object.assign(sheet, { layout, levels }));
    self.postMessage(message.id);
  }
};

self.addEventListener('message', ({ data }: MessageEvent<MeterMessage>) => act(data));
