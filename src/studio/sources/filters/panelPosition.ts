import { fieldsOf } from '../../../../bridge/reading';
import { keptValue } from '../../runtime';

type Point = { x: number; y: number };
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
export const panelPosition = keptValue('varnelo-filters-panel-position-v1', (stored): Point | undefined => {
  const { x, y } = fieldsOf(stored);
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
});
