import type { SplitEdge } from '../layout/layoutTree';

type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

/** Finds the nearest box on one side. If several are equally near, the one with the longest common edge counts. */
export const nearestOnSide = (from: Box, boxes: readonly Box[], edge: SplitEdge): number => {
  const isAcross = edge === 'left' || edge === 'right';
  const distanceTo = (box: Box) =>
    ({
      left: from.left - box.right,
      right: box.left - from.right,
      top: from.top - box.bottom,
      bottom: box.top - from.bottom,
    })[edge];
  const facing = (box: Box) =>
    isAcross
      ? Math.min(from.bottom, box.bottom) - Math.max(from.top, box.top)
      : Math.min(from.right, box.right) - Math.max(from.left, box.left);
  const [nearest] = boxes
    .map((box, index) => ({ index, distance: Math.round(distanceTo(box)), facing: facing(box) }))
    .filter((box) => box.distance >= 0 && box.facing > 0)
    .sort((one, other) => one.distance - other.distance || other.facing - one.facing);
  return nearest?.index ?? -1;
};

/** The id of the stack next to the one that contains the element. */
export const stackBeside = (element: HTMLElement, edge: SplitEdge): string | undefined => {
  const own = element.closest('[data-workspace-stack-id]');
  const stacks = [...(own?.closest('.dock')?.querySelectorAll<HTMLElement>('[data-workspace-stack-id]') ?? [])];
  const boxes = stacks.map((stack) => stack.getBoundingClientRect());
  const found = own ? stacks[nearestOnSide(own.getBoundingClientRect(), boxes, edge)] : undefined;
  return found?.dataset.workspaceStackId;
};
