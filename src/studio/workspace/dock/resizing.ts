import { normalizeSplitWeights } from '../layout/layoutModel';

/** What a drag of a handle leaves at least to each child. */
export const SMALLEST_CHILD_PX = 72;

export type ResizeStart = {
  /** Measured along the axis when the handle was taken. */
  sizes: readonly number[];
  minimized: readonly boolean[];
  weights: readonly number[];
  /** The handle stands after this child. */
  handle: number;
};

/** The weights of a split whose handle was moved: children give way one after the other, the nearest first. */
export const resizedWeights = ({ sizes, minimized, weights, handle }: ResizeStart, distance: number): number[] => {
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
    const given = minimized[index] ? 0 : Math.min(wanted, Math.max(0, size - SMALLEST_CHILD_PX));
    resized[index] = size - given;
    wanted -= given;
  }
  const taken = Math.abs(distance) - wanted;
  if (!minimized[growing]) resized[growing] = (sizes[growing] ?? 0) + taken;

  // A minimised child keeps its weight for the day on which it is shown again.
  const shares = normalizeSplitWeights(weights);
  const sumOfShown = (values: readonly number[]) =>
    values.reduce((sum, value, index) => (minimized[index] ? sum : sum + value), 0);
  const room = sumOfShown(shares);
  const length = sumOfShown(resized) || 1;
  return shares.map((share, index) => (minimized[index] ? share : (room * (resized[index] ?? 0)) / length));
};

/** How much of the room each child gets; minimised ones take the height of their bar. */
export const shownShares = (weights: readonly number[], minimized: readonly boolean[]): number[] => {
  const room = weights.reduce((sum, weight, index) => (minimized[index] ? sum : sum + weight), 0) || 1;
  return weights.map((weight, index) => (minimized[index] ? 0 : weight / room));
};
