import { patch, type Store } from '../../store';
import { clamp, type DrawingStroke } from '../composition';
import { normalizeBrush, withoutNeedlessPoints } from '../drawing';
import type { Notices, StudioState } from '../runtime';

/** More would make every full redraw slow. */
const KEPT_STROKES = 400;

type Given = {
  store: Store<StudioState>;
  /** Ends the step of undo before. */
  endStep: () => void;
  notices?: Pick<Notices, 'showNoticeModal'>;
};

export const createDrawingTools = ({ store, endStep, notices }: Given) => ({
  setDrawingTool: (drawingTool: StudioState['drawingTool']) => patch(store, { drawingTool }),
  setDrawingColor: (drawingColor: string) => patch(store, { drawingColor }),
  setDrawingBrush: (brush: unknown) => patch(store, { drawingBrush: normalizeBrush(brush) }),
  setDrawingSize: (size: number) => {
    if (Number.isFinite(size)) patch(store, { drawingSize: clamp(Math.round(size), 2, 32) });
  },
  addDrawingStroke: (drawn: DrawingStroke) => {
    const stroke = { ...drawn, points: withoutNeedlessPoints(drawn.points) };
    const { drawingStrokes } = store.getState();
    // In handwriting, strokes follow one another so fast that undo would take back a whole line.
    endStep();
    patch(store, { drawingStrokes: [...drawingStrokes, stroke].slice(-KEPT_STROKES) });
    // Told before the first one disappears, since viewers may be reading it.
    if (drawingStrokes.length === KEPT_STROKES - 1)
      notices?.showNoticeModal({
        title: 'The drawing is full',
        text: 'Each further stroke removes the oldest one. “Erase all” begins a new drawing.',
        isInCorner: true,
      });
  },
  clearDrawing: () => patch(store, { drawingStrokes: [] }),
});
