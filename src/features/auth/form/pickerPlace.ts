const WIDTH = 340;
const TALLEST = 380;
const WINDOW_MARGIN = 16;
const GAP = 6;

type Rectangle = { left: number; top: number; bottom: number };
type Size = { width: number; height: number };

/** Places the list above or below its button, where there is more room, and always inside the window. */
export const pickerPlace = (anchor: Rectangle, view: Size) => {
  const above = anchor.top - WINDOW_MARGIN;
  const below = view.height - anchor.bottom - WINDOW_MARGIN;
  const opensDown = below >= TALLEST + GAP || below >= above;
  return {
    width: WIDTH,
    maxHeight: Math.min(TALLEST, (opensDown ? below : above) - GAP),
    left: Math.max(WINDOW_MARGIN, Math.min(anchor.left, view.width - WIDTH - WINDOW_MARGIN)),
    ...(opensDown ? { top: anchor.bottom + GAP } : { bottom: view.height - anchor.top + GAP }),
  };
};
