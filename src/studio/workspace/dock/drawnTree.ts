/**
 * Turns a layout into what the dock draws: only the available panels, and whether each stack floats or is minimized.
 */

import { type DockNode, normalizeSplitWeights, type SplitNode, type WorkspaceLayout } from '../layout/layoutModel';
import { findLayoutNode } from '../layout/layoutTree';
import { isRequiredPanel, type PanelId } from '../layout/panels';

/**
 * There is at least one panel, and `shown` is one of them: pruning removes empty stacks and
 * replaces a selected panel that is gone.
 */
export type DrawnStack = {
  type: 'stack';
  id: string;
  panels: PanelId[];
  /** The panel whose tab is selected. */
  shown: PanelId;
  /**
   * Depends on the selected panel alone. Selecting another tab can turn the same stack into a
   * docked one.
   */
  isFloating: boolean;
  canMinimize: boolean;
  /** Only the bar is drawn. */
  isMinimized: boolean;
};
export type DrawnSplit = {
  type: 'split';
  id: string;
  axis: SplitNode['axis'];
  /**
   * One for each child, in the same order.
   */
  weights: number[];
  children: DrawnNode[];
};
export type DrawnNode = DrawnStack | DrawnSplit;

/** Removes panels that cannot be drawn, and splits that this leaves empty. */
export const pruneLayoutTree = (node: DockNode, hasPanel: (panelId: PanelId) => boolean): DockNode | undefined => {
  if (node.type === 'stack') {
    const panels = node.panels.filter(hasPanel);
    const [first] = panels;
    // The stored node is copied, not changed. If the selected panel becomes available again, it is
    // therefore selected again.
    return first && { ...node, panels, activePanel: panels.includes(node.activePanel) ? node.activePanel : first };
  }
  // The weight travels with its child, because the positions shift as soon as one is removed.
  const kept = node.children.flatMap((child, index) => {
    const pruned = pruneLayoutTree(child, hasPanel);
    return pruned ? [{ pruned, weight: node.weights[index] }] : [];
  });
  // A single child takes the place of the split and keeps its own id. The drawn tree can thus have
  // a node from deeper down where the stored split has another split.
  if (kept.length < 2) return kept[0]?.pruned;
  return {
    ...node,
    weights: normalizeSplitWeights(kept.map(({ weight }) => weight)),
    children: kept.map(({ pruned }) => pruned),
  };
};

/**
 * `isRow` says whether the parent is a vertical split. The root has no parent, so it cannot be
 * minimized.
 */
const drawNode = (node: DockNode, floating: WorkspaceLayout['floating'], isRow: boolean): DrawnNode => {
  if (node.type === 'split') {
    const { id, axis, weights } = node;
    const children = node.children.map((child) => drawNode(child, floating, axis === 'vertical'));
    return { type: 'split', id, axis, weights, children };
  }
  const { id, panels, activePanel: shown } = node;
  const isFloating = floating[shown] !== undefined;
  // `collapsed` may be stored for any stack, but it only has an effect if this holds. A collapsed
  // stack that starts to float therefore keeps its mark.
  const canMinimize = isRow && !isFloating && !isRequiredPanel(shown);
  return {
    type: 'stack',
    id,
    panels,
    shown,
    isFloating,
    canMinimize,
    isMinimized: canMinimize && node.collapsed === true,
  };
};

export const drawLayoutTree = (
  { tree, floating }: Pick<WorkspaceLayout, 'tree' | 'floating'>,
  available: ReadonlySet<PanelId>,
): DrawnNode | undefined => {
  const pruned = pruneLayoutTree(tree, (panelId) => panelId !== 'output' && available.has(panelId));
  return pruned && drawNode(pruned, floating, false);
};

/**
 * Depth first, in the order of the children.
 */
export const drawnStacks = (node: DrawnNode): DrawnStack[] =>
  node.type === 'stack' ? [node] : node.children.flatMap(drawnStacks);

/**
 * The weights of the stored split after its drawn children were resized. Children that are not drawn keep their share.
 */
export const redistributeSplitWeights = (
  tree: DockNode,
  splitId: string,
  drawnWeights: readonly number[],
  drawnIds: readonly string[],
): number[] => {
  const split = findLayoutNode(tree, splitId);
  if (split?.type !== 'split') return [...drawnWeights];
  // Searches within each child, since a drawn node may come from deeper down than the stored child
  // that it stands for.
  const matched = drawnIds.map((id) => split.children.findIndex((child) => findLayoutNode(child, id)));
  // If an id is not found, or two belong to the same child, the weights cannot be assigned one to
  // one and are returned unchanged.
  if (matched.includes(-1) || new Set(matched).size < matched.length) return [...drawnWeights];

  const shares = normalizeSplitWeights(split.weights, split.children.length);
  // With stored weights of 0.4, 0.2 and 0.4 and the second child not drawn, the room is 0.8. Drawn
  // weights of 0.75 and 0.25 then become 0.6 and 0.2, and the second child keeps 0.2.
  const room = matched.reduce((sum, place) => sum + (shares[place] ?? 0), 0) || 1;
  const drawn = normalizeSplitWeights(drawnWeights);
  for (const [index, place] of matched.entries()) shares[place] = room * (drawn[index] ?? 0);
  return normalizeSplitWeights(shares);
};
