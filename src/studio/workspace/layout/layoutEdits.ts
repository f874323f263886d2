/** The operator's changes to a layout. Each returns a new layout, or the same one if nothing changes. */

import {
  type FloatingRect,
  layoutPanelIds,
  mapStacks,
  normalizeSplitWeights,
  normalizeWorkspaceLayout,
  type WorkspaceLayout,
} from './layoutModel';
import {
  mapSplits,
  movePanelToDropTarget,
  type PanelMove,
  type PanelRestoreAnchor,
  redockPanel,
  removePanelFromTree,
} from './layoutTree';
import { type PanelId, panelDefinition } from './panels';

const withoutFloating = ({ floating }: WorkspaceLayout, panelId: PanelId): WorkspaceLayout['floating'] => {
  const { [panelId]: _docked, ...others } = floating;
  return others;
};

/** Offsets each new floating panel, so that it does not cover the bar of the one before. */
const firstFloatingRect = (panelId: PanelId, floatingCount: number): FloatingRect => {
  const offset = 0.08 + 0.035 * (floatingCount % 5);
  const isNarrow = panelId === 'chat' || panelId === 'guest-room';
  return { x: offset, y: offset, width: isNarrow ? 0.32 : 0.38, height: panelId === 'audio' ? 0.3 : 0.46 };
};

export const choosePanel = (layout: WorkspaceLayout, stackId: string, panelId: PanelId): WorkspaceLayout => ({
  ...layout,
  tree: mapStacks(layout.tree, (stack) =>
    stack.id === stackId && stack.panels.includes(panelId) ? { ...stack, activePanel: panelId } : stack,
  ),
});

export const foldStack = (layout: WorkspaceLayout, stackId: string): WorkspaceLayout => ({
  ...layout,
  tree: mapStacks(layout.tree, (stack) => {
    if (stack.id !== stackId) return stack;
    const { collapsed, ...open } = stack;
    return collapsed ? open : { ...open, collapsed: true };
  }),
});

export const resizeSplit = (layout: WorkspaceLayout, splitId: string, weights: readonly number[]): WorkspaceLayout => ({
  ...layout,
  tree: mapSplits(layout.tree, (split) =>
    split.id === splitId ? { ...split, weights: normalizeSplitWeights(weights, split.children.length) } : split,
  ),
});

export const movePanel = (layout: WorkspaceLayout, move: PanelMove): WorkspaceLayout => {
  const tree = movePanelToDropTarget(layout.tree, move);
  return tree ? { ...layout, tree, floating: withoutFloating(layout, move.panelId) } : layout;
};

export const hidePanel = (layout: WorkspaceLayout, panelId: PanelId): WorkspaceLayout => {
  const tree = panelDefinition(panelId).hideable && removePanelFromTree(layout.tree, panelId);
  return tree ? { ...layout, tree, floating: withoutFloating(layout, panelId) } : layout;
};

export const showPanel = (layout: WorkspaceLayout, panelId: PanelId, place?: PanelRestoreAnchor): WorkspaceLayout => ({
  ...layout,
  tree: redockPanel(layout.tree, panelId, place),
  floating: withoutFloating(layout, panelId),
});

/** The last panel is in front. */
export const placeFloating = (layout: WorkspaceLayout, panelId: PanelId, rect: FloatingRect): WorkspaceLayout => ({
  ...layout,
  floating: { ...withoutFloating(layout, panelId), [panelId]: rect },
});

export const raiseFloating = (layout: WorkspaceLayout, panelId: PanelId): WorkspaceLayout => {
  const rect = layout.floating[panelId];
  return rect && Object.keys(layout.floating).at(-1) !== panelId ? placeFloating(layout, panelId, rect) : layout;
};

/** The panel keeps its place in the tree, so that it can return. */
export const floatPanel = (layout: WorkspaceLayout, panelId: PanelId): WorkspaceLayout => {
  if (!panelDefinition(panelId).floatable || !layoutPanelIds(layout.tree).includes(panelId)) return layout;
  return placeFloating(layout, panelId, firstFloatingRect(panelId, Object.keys(layout.floating).length));
};

/** Returns a panel to its place in the tree, or adds it to the given stack. */
export const dockPanel = (layout: WorkspaceLayout, panelId: PanelId, stackId?: string): WorkspaceLayout => {
  if (stackId !== undefined) return showPanel(layout, panelId, { nodeId: stackId, edge: 'center' });
  if (!layoutPanelIds(layout.tree).includes(panelId)) return showPanel(layout, panelId);
  return layout.floating[panelId] ? { ...layout, floating: withoutFloating(layout, panelId) } : layout;
};

const isOwn = ({ origin }: WorkspaceLayout): boolean => origin === 'user';

const markCustom = (layout: WorkspaceLayout, now: number): WorkspaceLayout =>
  normalizeWorkspaceLayout({
    ...layout,
    id: isOwn(layout) && layout.id.startsWith('custom-') ? layout.id : `custom-${now}`,
    name: isOwn(layout) ? layout.name : 'Custom workspace',
    origin: 'user',
    updatedAt: now,
  });

/** A layout that was changed by hand no longer counts as the preset that it came from. */
export const customLayout = (before: WorkspaceLayout, edited: WorkspaceLayout, now: number): WorkspaceLayout => {
  const custom = markCustom(edited, now);
  // A tree that is too deep would lose panels. In that case, only the other changes apply.
  const isWhole = layoutPanelIds(custom.tree).length >= layoutPanelIds(edited.tree).length;
  return isWhole ? custom : markCustom({ ...edited, tree: before.tree }, now);
};
