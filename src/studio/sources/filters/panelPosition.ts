const KEY = 'varnelo-filters-panel-position-v1';

export type Point = { x: number; y: number };
type Size = { width: number; height: number };

/** So much of the panel can always be caught again: on the left, on the right, and from its upper edge down. */
const KEPT = { left: 132, right: 120, height: 64 };
const LEAST_TOP = 12;

/** A place that was chosen on a larger display comes back into the window. */
export const clampPanelPosition = ({ x, y }: Point, panel: Size, window: Size): Point => ({
  x: Math.min(window.width - KEPT.right, Math.max(KEPT.left - panel.width, x)),
  y: Math.min(window.height - Math.min(panel.height, KEPT.height), Math.max(LEAST_TOP, y)),
});

/** Nothing until it has been moved. */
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
    // Next time it stands at its usual place.
  }
};
