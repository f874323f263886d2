import { LEVELS_FOR_A_METER, type MeterColours, type MeterMessage } from './messages';

/**
 * Draws all meters of the page in one worker. Measured for 20 stereo channels without a graphics card: gradients that
 * are cut by the style sheet kept the page thread from its work for more than half of the time, one canvas for each
 * channel on the page thread took 10 % of it, this takes less than 2 %.
 */

/**
 * Without a graphics card every canvas costs the browser a picture of its own: 33 meters at 60 a second took half a
 * core. So a few meters move with the display, many move less often, and those that are scrolled away stand still.
 */
const MS_FOR_A_METER = 5;
const SLOWEST_MS = 60;
const inView = new Set<number>();

let worker: Worker | undefined;
let lastId = 0;
let changed: number[] = [];

const tell = (message: MeterMessage, transfer: Transferable[] = []) => {
  worker ??= new Worker(new URL('./meterWorker.ts', import.meta.url), { type: 'module', name: 'meters' });
  worker.postMessage(message, transfer);
};

const sendChanged = () => {
  const levels = new Float32Array(changed);
  changed = [];
  tell({ kind: 'levels', levels }, [levels.buffer]);
};

const coloursOf = (element: Element): MeterColours => {
  const style = getComputedStyle(element);
  const [signal, tooLoud, peak, panel] = ['--on', '--alert', '--ink', '--panel'].map((name) =>
    style.getPropertyValue(name),
  ) as [string, string, string, string];
  return { signal, tooLoud, peak, quiet: `color-mix(in srgb, ${signal} 62%, ${panel})` };
};

export type PaintedMeter = {
  /** True once for each picture that it should be drawn in; for all meters in the same one. */
  isDue: (nowMs: number) => boolean;
  /** Level and peak of each channel, from 0 to 1. What is shown in one tick is sent together. */
  show: (levels: readonly number[]) => void;
  remove: () => void;
};

/** Lays a drawing over the steps of a meter, always in its size. */
export const paintMeter = (element: HTMLElement, channels: number, isLying: boolean): PaintedMeter => {
  lastId += 1;
  const id = lastId;
  const canvas = document.createElement('canvas');
  element.append(canvas);
  const offscreen = canvas.transferControlToOffscreen();
  tell({ kind: 'add', id, canvas: offscreen, colours: coloursOf(element) }, [offscreen]);

  const observer = new ResizeObserver(([entry]) => {
    const box = entry?.devicePixelContentBoxSize[0];
    if (!box?.inlineSize || !box.blockSize) return;
    const shape = { width: box.inlineSize, height: box.blockSize, channels, isLying, scale: devicePixelRatio };
    tell({ kind: 'shape', id, shape });
  });
  observer.observe(canvas, { box: 'device-pixel-content-box' });

  const view = new IntersectionObserver((entries) => {
    if (entries.at(-1)?.isIntersecting) inView.add(id);
    else inView.delete(id);
  });
  view.observe(canvas);
  let lastTurn = 0;

  return {
    isDue: (nowMs) => {
      const before = lastTurn;
      lastTurn = Math.floor(nowMs / Math.min(SLOWEST_MS, inView.size * MS_FOR_A_METER));
      return inView.has(id) && lastTurn !== before;
    },
    show: (levels) => {
      if (changed.length === 0) queueMicrotask(sendChanged);
      for (let at = 0; at < LEVELS_FOR_A_METER; at += 1) changed.push(at === 0 ? id : (levels[at - 1] ?? 0));
    },
    remove: () => {
      observer.disconnect();
      view.disconnect();
      inView.delete(id);
      canvas.remove();
      tell({ kind: 'remove', id });
    },
  };
};
