import type { MeterMessage } from './messages';
import { createSheet, type Sheet, type SheetMeter } from './sheet';

/**
 * Draws all meters of the page in one worker. Measured for 20 stereo channels without a graphics card: gradients that
 * are cut by the style sheet kept the page thread from its work for more than half of the time, one canvas for each
 * channel on the page thread took 10 % of it, this takes less than 2 %.
 */

/**
 * Without a graphics card, the browser draws everything between the tips of the meters again. That takes up to 4 ms for
 * a wide mixer, so a few meters move with every second picture of the display, and many with every third.
 */
const paceFor = (meters: number): number => (meters <= 8 ? 1000 / 30 : 1000 / 20);

/** Behind a dialog that has meters of its own, the dimmed ones need only show that they live. */
const BEHIND_EVERY_MS = 250;

const sheets = new Map<HTMLElement, Sheet>();
let worker: Worker | undefined;
let lastId = 0;
let allPaintedAt = 0;
let pace: { everyMs: number; timer: ReturnType<typeof setInterval> } | undefined;

const startWorker = () => {
  const started = new Worker(new URL('./meterWorker.ts', import.meta.url), { type: 'module', name: 'meters' });
  started.onmessage = ({ data: id }: MessageEvent<number>) =>
    [...sheets.values()].find((sheet) => sheet.id === id)?.noteDrawn();
  return started;
};
const tell = (message: MeterMessage, transfer: Transferable[] = []) => {
  worker ??= startWorker();
  worker.postMessage(message, transfer);
};

const sheetsInFront = (): Sheet[] => {
  const inView = [...sheets.values()].filter((sheet) => sheet.isInView());
  const inDialog = inView.filter((sheet) => sheet.isInDialog);
  return inDialog.length > 0 ? inDialog : inView;
};

/** All sheets in one message, so that they change in the same picture. */
const paint = () => {
  const isTurnOfAll = performance.now() - allPaintedAt >= BEHIND_EVERY_MS;
  if (isTurnOfAll) allPaintedAt = performance.now();
  const changed = (isTurnOfAll ? [...sheets.values()] : sheetsInFront()).flatMap(({ id, takeLevels }) => {
    const levels = takeLevels();
    return levels ? { id, levels } : [];
  });
  if (changed.length > 0) tell({ kind: 'levels', sheets: changed });
};

const keepPace = () => {
  const meters = sheetsInFront().reduce((sum, sheet) => sum + sheet.count(), 0);
  const everyMs = meters > 0 ? paceFor(meters) : undefined;
  if (everyMs === pace?.everyMs) return;
  clearInterval(pace?.timer);
  pace = everyMs === undefined ? undefined : { everyMs, timer: setInterval(paint, everyMs) };
};

/** Keeps a meter drawn until it is told to stop. Meters with the same host share a canvas. */
export const paintMeter = (host: HTMLElement, meter: SheetMeter) => {
  const sheet = sheets.get(host) ?? createSheet({ id: ++lastId, host, tell, onViewChanged: keepPace });
  sheets.set(host, sheet);
  sheet.add(meter);
  keepPace();
  return () => {
    sheet.remove(meter);
    if (sheet.count() === 0) {
      sheet.dispose();
      sheets.delete(host);
    }
    keepPace();
  };
};
