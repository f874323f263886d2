const WIDTH = 340;
const TALLEST = 380;
const WINDOW_MARGIN = 16;
const GAP = 6;

type Rectangle = { left: number; top: number; bottom: number };
type Size = { width: number; height: number };

/** Beside its button, on the side with more room, and never outside the window. */
export const pickerPlace = (anchor: Rectangle, view: Size) => {
  const maxHeight = Math.min(TALLEST, view.height - 2 * WINDOW_MARGIN);
  const below = view.height - anchor.bottom - WINDOW_MARGIN;
  const opensDown = below >= maxHeight || below >= anchor.top;
  return {
    width: WIDTH,
    maxHeight,
    left: Math.max(WINDOW_MARGIN, Math.min(anchor.left, view.width - WIDTH - WINDOW_MARGIN)),
    top: opensDown ? anchor.bottom + GAP : Math.max(WINDOW_MARGIN, anchor.top - GAP - maxHeight),
  };
};
