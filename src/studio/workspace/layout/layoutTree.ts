/** The operator's changes to the tree of a layout. Each returns a new tree. */

import { clamp } from '../../composition';
import {
  type DockNode,
  layoutStacks,
  mapStacks,
  normalizeSplitWeights,
  type SplitNode,
  type StackNode,
} from './layoutModel';
import { type PanelId, panelDefinition } from './panels';

export type SplitEdge = 'left' | 'right' | 'top' | 'bottom';
/**
 * 'center' makes the panel a tab of the stack. The other edges give it a stack of its own beside
 * the target.
 */
export type DropEdge = SplitEdge | 'center';

/** The place of a hidden panel, so that it returns there. */
export type PanelRestoreAnchor = {
  /**
   * For 'center' this is the stack that held the panel. Otherwise it is a neighbor in the same
   * split, since a stack vanishes with its only panel.
   */
  nodeId: string;
  edge: DropEdge;
  /**
   * The tab that followed the panel. Without it the panel goes to the end.
   */
  beforePanelId?: PanelId;
  /**
   * The panel's share of its split, from 0 to 1. A former tab has none.
   */
  weight?: number;
  /** The split that has gone with the panel. Its monitors keep their fitted height only if the same one comes back. */
  splitId?: string;
};

/**
 * Calls within one millisecond give the same salt. Callers can pass their own for predictable ids.
 */
const newSalt = (): string => String(Date.now());

/**
 * Searches depth first and finds splits as well as stacks, so a caller that needs a stack has to
 * check the type.
 */
export const findLayoutNode = (tree: DockNode, nodeId: string): DockNode | undefined => {
  if (tree.id === nodeId) return tree;
  if (tree.type === 'stack') return undefined;
  for (const child of tree.children) {
    const found = findLayoutNode(child, nodeId);
    if (found) return found;
  }
  return undefined;
};

/**
 * Works from the leaves up: `change` gets a copy of the split whose children have already been
 * changed.
 */
export const mapSplits = (node: DockNode, change: (split: SplitNode) => SplitNode): DockNode =>
  node.type === 'stack' ? node : change({ ...node, children: node.children.map((child) => mapSplits(child, change)) });

/** Returns undefined if the panel was the last one. */
export const removePanelFromTree = (tree: DockNode, panelId: PanelId): DockNode | undefined => {
  if (tree.type === 'stack') {
    const panels = tree.panels.filter((panel) => panel !== panelId);
    const [first] = panels;
    // An emptied stack yields undefined, which tells the parent to drop it. The selection only
    // moves if the removed panel was the active one.
    return first && { ...tree, panels, activePanel: tree.activePanel === panelId ? first : tree.activePanel };
  }
  // Each weight travels with its node, so the two stay paired when a child drops out. A missing or
  // zero weight counts as 1.
  const kept = tree.children.flatMap((child, index) => {
    const node = removePanelFromTree(child, panelId);
    return node ? [{ node, weight: tree.weights[index] || 1 }] : [];
  });
  // A split with one child left is replaced by that child, and its id is lost. With none left the
  // result is undefined, and the parent drops it in turn.
  if (kept.length < 2) return kept[0]?.node;
  return {
    ...tree,
    children: kept.map(({ node }) => node),
    weights: normalizeSplitWeights(kept.map(({ weight }) => weight)),
  };
};

/** Returns undefined if there is no such stack. */
export const insertPanelIntoStack = (
  tree: DockNode,
  stackId: string,
  panelId: PanelId,
  beforePanelId?: PanelId,
): DockNode | undefined => {
  if (findLayoutNode(tree, stackId)?.type !== 'stack') return undefined;
  return mapStacks(tree, (stack) => {
    if (stack.id !== stackId) return stack;
    // Taking the panel out first keeps it from appearing twice when it moves within its stack, and
    // the index below then refers to the shortened list. A copy in another stack is not touched,
    // so callers remove the panel from the tree beforehand.
    const others = stack.panels.filter((panel) => panel !== panelId);
    // A missing or unknown neighbor gives -1, which means the end of the list.
    const found = beforePanelId ? others.indexOf(beforePanelId) : -1;
    return { ...stack, panels: others.toSpliced(found < 0 ? others.length : found, 0, panelId), activePanel: panelId };
  });
};

type SplitOptions = { salt?: string; weight?: number; splitId?: string };

/** Adds a panel beside a node. Returns undefined if there is no such node. */
export const splitNodeWithPanel = (
  tree: DockNode,
  targetId: string,
  panelId: PanelId,
  edge: SplitEdge,
  { salt = newSalt(), weight = 0, splitId }: SplitOptions = {},
): DockNode | undefined => {
  if (!findLayoutNode(tree, targetId)) return undefined;
  const axis: SplitNode['axis'] = edge === 'left' || edge === 'right' ? 'horizontal' : 'vertical';
  const isAfter = edge === 'right' || edge === 'bottom';
  // The default 0, or a value outside the range, means that no size was asked for.
  const hasWeight = weight > 0 && weight < 1;
  // The limits keep both sides visible: 0.95 becomes 0.85, and 0.02 becomes 0.08.
  const share = hasWeight ? clamp(weight, 0.08, 0.85) : 0.5;
  const stack: StackNode = { type: 'stack', id: `stack-${panelId}-${salt}`, panels: [panelId], activePanel: panelId };

  // The new split takes the target's place, and the target keeps its id. The old split id is
  // reused only while the tree has no such node, so that ids stay unique.
  const wrap = (target: DockNode): SplitNode => ({
    type: 'split',
    id: splitId && !findLayoutNode(tree, splitId) ? splitId : `split-${panelId}-${salt}`,
    axis,
    weights: isAfter ? [1 - share, share] : [share, 1 - share],
    children: isAfter ? [target, stack] : [stack, target],
  });
  const insertBeside = (split: SplitNode, target: number): SplitNode => {
    const shares = normalizeSplitWeights(split.weights, split.children.length);
    // With a wanted share all the others shrink in proportion: 0.75 and 0.25 beside a share of 0.2
    // become 0.6 and 0.2. Without one only the target gives up half, and the new stack gets the
    // other half.
    const left = hasWeight
      ? shares.map((given) => given * (1 - share))
      : shares.map((given, index) => (index === target ? given / 2 : given));
    const place = isAfter ? target + 1 : target;
    return {
      ...split,
      weights: normalizeSplitWeights(left.toSpliced(place, 0, hasWeight ? share : (left[target] ?? 0))),
      children: split.children.toSpliced(place, 0, stack),
    };
  };
  // A target inside a split of the same axis gets a new sibling there, which avoids nesting. It is
  // wrapped if it is the root or if its parent runs along the other axis, since then the recursion
  // reaches the node itself.
  const place = (node: DockNode): DockNode => {
    if (node.id === targetId) return wrap(node);
    if (node.type === 'stack') return node;
    const target = node.axis === axis ? node.children.findIndex(({ id }) => id === targetId) : -1;
    return target < 0 ? { ...node, children: node.children.map(place) } : insertBeside(node, target);
  };
  return place(tree);
};

/**
 * `beforePanelId` only counts for 'center', which is also the default edge.
 */
export type PanelMove = { panelId: PanelId; toStackId: string; edge?: DropEdge; beforePanelId?: PanelId };

/** Returns undefined if the move is impossible, such as dropping a stack's only panel next to itself. */
export const movePanelToDropTarget = (
  tree: DockNode,
  { panelId, toStackId, edge = 'center', beforePanelId }: PanelMove,
  salt = newSalt(),
): DockNode | undefined => {
  // The target is looked up in the tree without the panel. If its stack vanished with the panel,
  // both branches return undefined.
  const without = removePanelFromTree(tree, panelId);
  if (!without) return undefined;
  return edge === 'center'
    ? insertPanelIntoStack(without, toStackId, panelId, beforePanelId)
    : splitNodeWithPanel(without, toStackId, panelId, edge, { salt });
};

/**
 * Compares by identity, so `child` has to be a node of this very tree and not a copy.
 */
const parentOf = (tree: DockNode, child: DockNode): SplitNode | undefined => {
  if (tree.type === 'stack') return undefined;
  if (tree.children.includes(child)) return tree;
  for (const node of tree.children) {
    const parent = parentOf(node, child);
    if (parent) return parent;
  }
  return undefined;
};

/**
 * Call this before the panel is removed. It returns undefined for a panel that is not in the tree,
 * and for a lone stack with one panel, which has no neighbor.
 */
export const findPanelRestoreAnchor = (tree: DockNode, panelId: PanelId): PanelRestoreAnchor | undefined => {
  const stack = layoutStacks(tree).find(({ panels }) => panels.includes(panelId));
  if (!stack) return undefined;
  if (stack.panels.length > 1) {
    const following = stack.panels[stack.panels.indexOf(panelId) + 1];
    return { nodeId: stack.id, edge: 'center', ...(following && { beforePanelId: following }) };
  }
  const parent = parentOf(tree, stack);
  if (!parent) return undefined;
  const place = parent.children.indexOf(stack);
  const weight = normalizeSplitWeights(parent.weights, parent.children.length)[place] ?? 0;
  // Only a split of two collapses when one child goes. A larger one stays in the tree, so its id
  // need not be kept.
  const share = { weight, ...(parent.children.length === 2 && { splitId: parent.id }) };
  const isSideBySide = parent.axis === 'horizontal';
  const previous = parent.children[place - 1];
  // The earlier neighbor is preferred, and the panel returns after it. A first child has none, so
  // it returns before the next one.
  if (previous) return { nodeId: previous.id, edge: isSideBySide ? 'right' : 'bottom', ...share };
  const next = parent.children[place + 1];
  return next && { nodeId: next.id, edge: isSideBySide ? 'left' : 'top', ...share };
};

/** The stack for a panel without a former place: one that has panels of the same zone. */
export const defaultZoneStackId = (tree: DockNode, panelId: PanelId): string => {
  // If no stack has a panel of the same zone, the first stack of the tree is used.
  const { defaultZone } = panelDefinition(panelId);
  const stacks = layoutStacks(tree);
  const kindred = stacks.find(({ panels }) =>
    panels.some((panel) => panelDefinition(panel).defaultZone === defaultZone),
  );
  return (kindred ?? stacks[0] ?? tree).id;
};

/**
 * Always returns a tree. It tries the anchor first, then a stack of the panel's zone, and
 * otherwise leaves the panel out.
 */
export const redockPanel = (
  tree: DockNode,
  panelId: PanelId,
  anchor?: PanelRestoreAnchor,
  salt = newSalt(),
): DockNode => {
  // If this is the only panel, removal would leave no tree, so the old one is kept. Inserting into
  // its stack then does not duplicate the panel.
  const without = removePanelFromTree(tree, panelId) ?? tree;
  const restored =
    anchor &&
    (anchor.edge === 'center'
      ? insertPanelIntoStack(without, anchor.nodeId, panelId, anchor.beforePanelId)
      : splitNodeWithPanel(without, anchor.nodeId, panelId, anchor.edge, { ...anchor, salt }));
  return restored ?? insertPanelIntoStack(without, defaultZoneStackId(without, panelId), panelId) ?? without;
};
