import { normalizeSplitWeights, type SplitNode } from '../layout/layoutModel';
import { isRequiredPanel } from '../layout/panels';
import type { DrawnNode } from './drawnTree';

/** The smallest size to which a panel can be dragged. On a monitor, faces must stay recognizable. */
const SMALLEST_PX = 72;
const SMALLEST_MONITOR_PX = { horizontal: 240, vertical: 36 + 135 };

export const smallestAlong = (node: DrawnNode, axis: SplitNode['axis']): number => {
  if (node.type === 'stack') return isRequiredPanel(node.shown) ? SMALLEST_MONITOR_PX[axis] : SMALLEST_PX;
  const sizes = node.children.map((child) => smallestAlong(child, axis));
  return node.axis === axis ? sizes.reduce((sum, size) => sum + size, 0) : Math.max(...sizes);
};

export type ResizeStart = {
  /** The sizes along the axis at the start of the drag. */
  sizes: readonly number[];
  /** The smallest size of each child. */
  smallest: readonly number[];
  minimized: readonly boolean[];
  weights: readonly number[];
  /** The handle is after this child. */
  handle: number;
};

/** The new weights of a split. Children shrink one after the other, beginning with the one next to the handle. */
export const resizedWeights = (
  { sizes, smallest, minimized, weights, handle }: ResizeStart,
  distance: number,
): number[] => {
  const isForward = distance > 0;
  const growing = isForward ? handle : handle + 1;
  const resized = [...sizes];
  let wanted = Math.abs(distance);
  for (
    let index = isForward ? handle + 1 : handle;
    index >= 0 && index < sizes.length && wanted > 0;
    index += isForward ? 1 : -1
  ) {
    const size = sizes[index] ?? 0;
    const given = minimized[index] ? 0 : Math.min(wanted, Math.max(0, size - (smallest[index] ?? 0)));
    resized[index] = size - given;
    wanted -= given;
  }
  const taken = Math.abs(distance) - wanted;
  if (!minimized[growing]) resized[growing] = (sizes[growing] ?? 0) + taken;

  // A minimized child keeps its weight until it is shown again.
  const shares = normalizeSplitWeights(weights);
  const sumOfShown = (values: readonly number[]) =>
    values.reduce((sum, value, index) => (minimized[index] ? sum : sum + value), 0);
  const room = sumOfShown(shares);
  const length = sumOfShown(resized) || 1;
  return shares.map((share, index) => (minimized[index] ? share : (room * (resized[index] ?? 0)) / length));
};

/** The share of each child. Minimized ones only have the height of their bar. */
export const shownShares = (weights: readonly number[], minimized: readonly boolean[]): number[] => {
  const room = weights.reduce((sum, weight, index) => (minimized[index] ? sum : sum + weight), 0) || 1;
  return weights.map((weight, index) => (minimized[index] ? 0 : weight / room));
};
