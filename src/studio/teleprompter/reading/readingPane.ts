import type { ReadingPane, Teleprompter } from '../createTeleprompter';
import { type Marks, type Place, pathThrough, placeOfTop, topOf } from '../place';
import { pixelsPerSecond } from '../settings';
import { measureMarks } from './measureMarks';

const PANEL_WIDTH = 620;
/** That of a 4K display. */
const LARGEST_SCALE = 6.2;

type Given = { teleprompter: Teleprompter; stage: HTMLElement; flow: HTMLElement; isPresenter: boolean };

/**
 * Moves the text of one view. The browser's compositor does that, along a path that is known for the next seconds, so
 * the text neither stutters nor stops while the page is busy.
 */
export const createReadingPane = ({ teleprompter, stage, flow, isPresenter }: Given) => {
  let marks: Marks = [];
  const height = () => marks.at(-1)?.top ?? 0;
  let animation: Animation | undefined;

  const draw = () => {
    const { startsAtMs, path } = teleprompter.motion.getState();
    const lengthMs = path.at(-1)?.afterMs ?? 0;
    const frames = path.map(({ afterMs, place }) => ({
      translate: `0 ${-topOf(marks, place)}px`,
      offset: lengthMs > 0 ? afterMs / lengthMs : 1,
    }));
    const before = animation;
    flow.style.translate = frames.at(-1)?.translate ?? '';
    animation = lengthMs > 0 ? flow.animate(frames, { duration: lengthMs }) : undefined;
    // With a start time of its own it begins at once. Otherwise, the text would stand still until the next frame.
    if (animation) animation.startTime = performance.now() - (teleprompter.now() - startsAtMs);
    before?.cancel();
  };
  const measure = () => {
    marks = measureMarks(flow);
    teleprompter.renew();
  };
  const scale = () => (isPresenter ? Math.min(LARGEST_SCALE, Math.max(1, stage.clientWidth / PANEL_WIDTH)) : 1);
  /** The place that is so many pixels further. */
  const beside = (from: Place, pixels: number): Place => placeOfTop(marks, topOf(marks, from) + pixels);
  const pane: ReadingPane = {
    isPresenter,
    travel: (from, withinMs) => {
      if (height() === 0) return undefined;
      const { speed } = teleprompter.state.getState().settings;
      return pathThrough(marks, from, { pixelsPerSecond: pixelsPerSecond(speed) * scale(), withinMs });
    },
    pagesFrom: (from, pages) => beside(from, pages * stage.clientHeight),
  };

  const stopDrawing = teleprompter.motion.subscribe(draw);
  const leave = teleprompter.show(pane);
  // Measures again when the view changes its size, or a font has loaded.
  const observer = new ResizeObserver(measure);
  observer.observe(flow);
  return {
    measure,
    beside,
    dispose: () => {
      observer.disconnect();
      stopDrawing();
      leave();
      animation?.cancel();
    },
  };
};
