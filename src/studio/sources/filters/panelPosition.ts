const KEY = 'varnelo-filters-panel-position-v1';

export type Point = { x: number; y: number };
type Size = { width: number; height: number };

/** At least this much of the panel stays in the window, so that it can always be moved back. */
const KEPT = { left: 132, right: 120, height: 64 };
const LEAST_TOP = 12;

/** Moves the panel into the window, for instance after use on a larger display. */
export const clampPanelPosition = ({ x, y }: Point, panel: Size, window: Size): Point => ({
  x: Math.min(window.width - KEPT.right, Math.max(KEPT.left - panel.width, x)),
  y: Math.min(window.height - Math.min(panel.height, KEPT.height), Math.max(LEAST_TOP, y)),
});

/** Undefined until the panel has been moved. */
export const readPanelPosition = (storage: Storage): Point | undefined => {
  try {
    const { x, y } = JSON.parse(storage.getItem(KEY) ?? '{}');
    return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : undefined;
  } catch {
    return undefined;
  }
};

export const writePanelPosition = (storage: Storage, { x, y }: Point): void => {
  try {
    storage.setItem(KEY, JSON.stringify({ x, y }));
  } catch {
    // The panel then opens at its usual place.
  }
};
