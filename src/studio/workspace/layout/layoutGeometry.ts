import { clamp } from '../../composition';
import { type DockNode, type FloatingRect, normalizeSplitWeights, type StackNode } from './layoutModel';
import type { DropEdge } from './layoutTree';

/** The side of a stack to which a panel is dropped. In the middle third, both across and down, it becomes a tab. */
export const dropEdgeAt = (x: number, y: number, width: number, height: number, barHeight = 0): DropEdge => {
  if (barHeight > 0 && y < barHeight) return 'center';
  const across = width > 0 ? x / width : 0.5;
  const down = height > barHeight ? (y - barHeight) / (height - barHeight) : 0.5;
  const distances: [DropEdge, number][] = [
    ['left', across],
    ['right', 1 - across],
    ['top', down],
    ['bottom', 1 - down],
  ];
  const [edge, distance] = distances.reduce((nearest, side) => (side[1] < nearest[1] ? side : nearest));
  return distance < 1 / 3 ? edge : 'center';
};

export type StackRect = FloatingRect & { stack: StackNode };

const WHOLE: FloatingRect = { x: 0, y: 0, width: 1, height: 1 };

/** The place of each stack, in fractions of the dock. */
export const layoutStackRects = (tree: DockNode, within = WHOLE): StackRect[] => {
  if (tree.type === 'stack') return [{ stack: tree, ...within }];
  const weights = normalizeSplitWeights(tree.weights, tree.children.length);
  let passed = 0;
  return tree.children.flatMap((child, index) => {
    const share = weights[index] ?? 0;
    const start = passed;
    passed += share;
    return layoutStackRects(
      child,
      tree.axis === 'horizontal'
        ? { ...within, x: within.x + within.width * start, width: within.width * share }
        : { ...within, y: within.y + within.height * start, height: within.height * share },
    );
  });
};

export const describeLayoutRegion = ({ x, y, width, height }: FloatingRect): string => {
  const left = x < 0.01;
  const right = x + width > 0.99;
  const top = y < 0.01;
  const bottom = y + height > 0.99;
  if (left && right) {
    if (top && bottom) return 'The whole workspace';
    return top ? 'Across the top' : 'Across the bottom';
  }
  const column = left ? 'Left' : right ? 'Right' : 'Middle';
  if (top && bottom) return column;
  return `${column}, ${top ? 'top' : bottom ? 'bottom' : 'center'}`;
};

const BALANCED_STAGE_SHARE = 0.72;
/** Beside an upright picture, the mixer keeps its faders and their scales. */
const LEAST_BELOW_UPRIGHT = 300;

/**
 * Whether the monitors of this column get the height of their pictures. This ends when the operator moves the handle.
 */
export const isStageFitSplit = (splitId: string, weights: readonly number[]): boolean => {
  const [stage = 0, below = 0] = weights;
  if (splitId !== 'balanced-center' || weights.length !== 2) return false;
  return Math.abs(stage / (stage + below) - BALANCED_STAGE_SHARE) <= 0.0005;
};

type Measured = {
  columnHeight: number;
  handles: number;
  chrome: number;
  pictureWidth: number;
  /** Width by height. */
  pictureRatio: number;
};

export const stageFitHeights = ({
  columnHeight,
  handles,
  chrome,
  pictureWidth,
  pictureRatio,
}: Measured): [number, number] | undefined => {
  const usable = columnHeight - Math.max(0, handles);
  if (usable <= 0 || pictureWidth <= 0) return undefined;
  const least = usable / 4;
  const most = pictureRatio < 1 ? Math.min(usable - least, usable - LEAST_BELOW_UPRIGHT) : usable - least;
  const stage = clamp(Math.max(0, chrome) + pictureWidth / pictureRatio, least, Math.max(least, most));
  return [stage, usable - stage];
};
