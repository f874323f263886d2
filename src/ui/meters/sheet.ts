import type { MeterColours, MeterMessage } from './messages';
import { layOutSheet, metersInView } from './sheetLayout';

/** The signal between silence (0) and full scale (1), and its recent peak. */
export type Level = { level: number; peak: number };

export type SheetMeter = { element: HTMLElement; channels: number; isLying: boolean; read: (channel: number) => Level };

/** Levels are rounded to a quarter of one of the 28 steps, so that invisible changes are not drawn. */
const FINENESS = 28 * 4;
const place = (part: number) => Math.round(Math.min(Math.max(part, 0), 1) * FINENESS) / FINENESS;

const levelsOf = (meters: readonly SheetMeter[]): number[] => {
  const levels: number[] = [];
  for (const { channels, read } of meters) {
    for (let channel = 0; channel < channels; channel += 1) {
      const { level, peak } = read(channel);
      levels.push(place(level), place(peak));
    }
  }
  return levels;
};

const coloursOf = (element: Element): MeterColours => {
  const style = getComputedStyle(element);
  const signal = style.getPropertyValue('--on');
  const panel = style.getPropertyValue('--panel');
  return {
    signal,
    quiet: `color-mix(in srgb, ${signal} 62%, ${panel})`,
    tooLoud: style.getPropertyValue('--alert'),
    peak: style.getPropertyValue('--ink'),
  };
};

type Given = {
  id: number;
  /** A positioned element: one meter, or a row of meters that may scroll sideways. */
  host: HTMLElement;
  tell: (message: MeterMessage, transfer?: Transferable[]) => void;
  onViewChanged: () => void;
};

/** A canvas over all the meters of `host`. It follows them when they move. */
export const createSheet = ({ id, host, tell, onViewChanged }: Given) => {
  const canvas = document.createElement('canvas');
  canvas.className = 'meter-sheet';
  canvas.ariaHidden = 'true';
  host.append(canvas);
  const offscreen = canvas.transferControlToOffscreen();
  tell({ kind: 'add', id, canvas: offscreen, colours: coloursOf(host) }, [offscreen]);

  const meters = new Set<SheetMeter>();
  let shown: SheetMeter[] = [];
  let isInView = true;
  let sentLayout = '';
  let sentLevels: number[] = [];
  /** The layouts that the worker has not drawn yet. */
  let undrawn = 0;

  const layOut = () => {
    const view = host.getBoundingClientRect();
    const measured = [...meters].map((meter) => ({ ...meter, box: meter.element.getBoundingClientRect() }));
    const inView = metersInView(measured, view);
    shown = inView;
    canvas.hidden = inView.length === 0;
    if (inView.length === 0) return;
    const { left, top, ...layout } = layOutSheet(inView, devicePixelRatio);
    canvas.style.left = `${left - view.left + host.scrollLeft}px`;
    canvas.style.top = `${top - view.top}px`;
    canvas.style.width = `${layout.width / layout.scale}px`;
    canvas.style.height = `${layout.height / layout.scale}px`;
    // Send the levels even if the layout is the same: other meters may now be in these places.
    sentLevels = levelsOf(shown);
    if (JSON.stringify(layout) === sentLayout) tell({ kind: 'levels', sheets: [{ id, levels: sentLevels }] });
    else {
      tell({ kind: 'layout', id, layout, levels: sentLevels });
      undrawn += 1;
      canvas.dataset.late = '';
    }
    sentLayout = JSON.stringify(layout);
  };

  const sizes = new ResizeObserver(layOut);
  /** The observer reports new elements before the next picture, so several changes lead to one layout. */
  const observeSizes = () => {
    sizes.disconnect();
    sizes.observe(host, { box: 'device-pixel-content-box' });
    // Also the parents: a meter is centered in its parent, and moves when the parent is resized.
    for (const { element } of meters) for (const box of [element, element.parentElement]) if (box) sizes.observe(box);
  };
  const order = new MutationObserver(observeSizes);
  order.observe(host, { childList: true });
  const view = new IntersectionObserver((entries) => {
    isInView = entries.at(-1)?.isIntersecting ?? false;
    onViewChanged();
  });
  view.observe(host);
  host.addEventListener('scroll', layOut, { passive: true });

  return {
    id,
    add: (meter: SheetMeter) => {
      meters.add(meter);
      observeSizes();
    },
    remove: (meter: SheetMeter) => {
      meters.delete(meter);
      observeSizes();
    },
    /** The worker has drawn a layout. */
    noteDrawn: () => {
      undrawn -= 1;
      if (undrawn === 0) delete canvas.dataset.late;
    },
    count: () => meters.size,
    isInView: () => isInView,
    isInDialog: host.closest('.dialog') !== null,
    /** Returns undefined if nothing has changed. */
    takeLevels: (): number[] | undefined => {
      if (!isInView) return undefined;
      const levels = levelsOf(shown);
      if (levels.every((level, index) => level === sentLevels[index])) return undefined;
      sentLevels = levels;
      return levels;
    },
    dispose: () => {
      for (const observer of [sizes, order, view]) observer.disconnect();
      host.removeEventListener('scroll', layOut);
      canvas.remove();
      tell({ kind: 'remove', id });
    },
  };
};
export type Sheet = ReturnType<typeof createSheet>;
