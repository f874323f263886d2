import { patch, type Store } from '../../store';
import { clamp, type DrawingStroke } from '../composition';
import { normalizeBrush, withoutNeedlessPoints } from '../drawing';
import type { StudioState } from '../runtime';

/** More would make every full redraw slow. */
const KEPT_STROKES = 400;

export const createDrawingTools = (store: Store<StudioState>) => ({
  setDrawingTool: (drawingTool: StudioState['drawingTool']) => patch(store, { drawingTool }),
  setDrawingColor: (drawingColor: string) => patch(store, { drawingColor }),
  setDrawingBrush: (brush: unknown) => patch(store, { drawingBrush: normalizeBrush(brush) }),
  setDrawingSize: (size: number) => {
    if (Number.isFinite(size)) patch(store, { drawingSize: clamp(Math.round(size), 2, 32) });
  },
  addDrawingStroke: (drawn: DrawingStroke) => {
    const stroke = { ...drawn, points: withoutNeedlessPoints(drawn.points) };
    store.update((state) => ({
      ...state,
      drawingStrokes: [...state.drawingStrokes, stroke].slice(-KEPT_STROKES),
    }));
  },
  clearDrawing: () => patch(store, { drawingStrokes: [] }),
});
