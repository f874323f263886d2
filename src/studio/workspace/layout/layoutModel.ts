/*
 * Defines the tree of stacks and splits that makes up a workspace layout, and rebuilds such a
 * layout from any value. normalizeWorkspaceLayout walks the raw tree depth first through
 * normalizeLayoutNode, which hands each node to readStack or readSplit, and the latter calls it
 * again for its children. One Reading object travels along, so panels and node ids stay unique
 * across the whole tree. Missing monitors are added only after the walk, when the surviving stacks
 * are known.
 */
import { fieldsOf, isRecord } from '../../../../bridge/reading';
import { clamp, finiteOr } from '../../composition';
import { type PanelId, readPanelId, requiredPanelIds } from './panels';
import { plainText, wholeOr } from './reading';

export type StackNode = {
  type: 'stack';
  id: string;
  /** The tabs in their order; never empty. */
  panels: PanelId[];
  /**
   * One of the stack's own panels; readStack takes the first tab if the given one is not among
   * them.
   */
  activePanel: PanelId;
  /**
   * Absent when the stack is open, never false, so open stacks have one form in the signature.
   */
  collapsed?: true;
};
export type SplitNode = {
  type: 'split';
  id: string;
  /** "horizontal": side by side. "vertical": one above the other. */
  axis: 'horizontal' | 'vertical';
  /** The share of each child; the sum is 1. */
  weights: number[];
  /**
   * At least two after normalization, since readSplit puts a single child in the place of its
   * split.
   */
  children: DockNode[];
};
export type DockNode = StackNode | SplitNode;

/** In fractions of the dock. */
export type FloatingRect = { x: number; y: number; width: number; height: number };

export type WorkspaceLayout = {
  schemaVersion: 1;
  id: string;
  name: string;
  origin: 'user' | 'project' | 'legacy' | 'built-in';
  tree: DockNode;
  /** From back to front. */
  floating: Partial<Record<PanelId, FloatingRect>>;
  createdAt: number;
  updatedAt: number;
};

const ORIGINS = ['user', 'project', 'legacy', 'built-in'] as const;
/**
 * The root has depth 0, so nine levels can be read.
 */
const DEEPEST = 8;
/**
 * Counts each record that is visited, even if it yields no node.
 */
const MOST_NODES = 64;

/** Used if a layout cannot be read at all. */
export const minimalWorkspaceLayout: WorkspaceLayout = {
  schemaVersion: 1,
  id: 'workspace-minimal',
  name: 'Minimal workspace',
  origin: 'built-in',
  tree: {
    type: 'stack',
    id: 'workspace-required-surfaces',
    panels: [...requiredPanelIds],
    activePanel: 'preview',
  },
  floating: {},
  createdAt: 0,
  updatedAt: 0,
};

export const cloneWorkspaceLayout = (layout: WorkspaceLayout): WorkspaceLayout => structuredClone(layout);

/**
 * Goes depth first in the order of the children. ensureRequiredSurfaces depends on that order for
 * its "first" stack.
 */
export const layoutStacks = (node: DockNode): StackNode[] =>
  node.type === 'stack' ? [node] : node.children.flatMap(layoutStacks);

export const layoutPanelIds = (node: DockNode): PanelId[] => layoutStacks(node).flatMap(({ panels }) => panels);

const usableWeight = (weight: unknown): number => {
  const given = finiteOr(weight, 1);
  return given > 0 ? given : 1;
};

/**
 * Returns `count` shares whose sum is 1. They have six decimals, so that an unchanged layout stays equal after saving.
 */
export const normalizeSplitWeights = (weights: readonly unknown[], count = weights.length): number[] => {
  // Missing weights count as 1 and surplus ones are ignored: [2, 1] for three children becomes 2,
  // 1, 1 and then 0.5, 0.25, 0.25.
  const usable = Array.from({ length: count }, (_, index) => usableWeight(weights[index]));
  const sum = usable.reduce((total, weight) => total + weight, 0);
  return usable.map((weight) => Number((weight / sum).toFixed(6)));
};

/**
 * State of a single normalization, changed in place by each reader. It must start fresh for each
 * layout, or panels of an earlier one would count as already placed.
 */
type Reading = { placed: Set<PanelId>; nodeIds: Set<string>; visited: number };

const newNodeId = (value: unknown, reading: Reading): string => {
  const given = plainText(value) || `workspace-node-${reading.visited}`;
  // Cutting comes first, and replacing never lengthens the text, so the id has at most 80
  // characters before a number is added.
  const id = given.slice(0, 80).replace(/[^\w:-]+/g, '-');
  let free = id;
  // Numbering starts at 2, so three nodes called "a" become "a", "a-2" and "a-3".
  for (let number = 2; reading.nodeIds.has(free); number += 1) free = `${id}-${number}`;
  reading.nodeIds.add(free);
  return free;
};

const readStack = (value: Record<string, unknown>, reading: Reading): StackNode | undefined => {
  const panels: PanelId[] = [];
  for (const entry of Array.isArray(value.panels) ? value.panels : []) {
    const panel = readPanelId(entry);
    // The set covers the whole tree, so the first stack in reading order keeps a repeated panel,
    // and later ones lose it.
    if (!panel || reading.placed.has(panel)) continue;
    reading.placed.add(panel);
    panels.push(panel);
  }
  const [first] = panels;
  // An empty stack vanishes before it takes an id, so it uses up no name.
  if (!first) return undefined;
  const active = readPanelId(value.activePanel);
  return {
    type: 'stack',
    id: newNodeId(value.id, reading),
    panels,
    activePanel: active && panels.includes(active) ? active : first,
    ...(value.collapsed === true && { collapsed: true }),
  };
};

type Child = { node: DockNode; weight: number };

/** Merges nested rows into one list, so that a handle between any two of them resizes both. */
const flattenRows = (children: Child[]): Child[] =>
  children.flatMap(({ node, weight }) =>
    node.type === 'split' && node.axis === 'vertical'
      ? node.children.map((child, index) => ({ node: child, weight: weight * (node.weights[index] ?? 0) }))
      : [{ node, weight }],
  );

const readSplit = (value: Record<string, unknown>, reading: Reading, depth: number): DockNode | undefined => {
  if (value.type !== 'split' || !Array.isArray(value.children)) return undefined;
  const given = Array.isArray(value.weights) ? value.weights : [];
  const kept: Child[] = [];
  // The index is that of the given list, so a weight stays with its child when an earlier one is
  // dropped. With weights 1, 2, 3 and an unreadable first child, 2 and 3 remain and become 0.4 and
  // 0.6.
  for (const [index, entry] of value.children.entries()) {
    // Children are read before the split takes its own id. If a child has the same id, the child
    // keeps it and the split gets the number.
    const node = normalizeLayoutNode(entry, reading, depth + 1);
    if (node) kept.push({ node, weight: usableWeight(given[index]) });
  }
  if (kept.length < 2) return kept[0]?.node;

  const axis = value.axis === 'vertical' ? 'vertical' : 'horizontal';
  // The shares must sum to 1 before rows are merged, because a nested row gets its parent's share
  // times its own. Two rows of 0.5, the second split in halves, become 0.5, 0.25 and 0.25.
  const shares = normalizeSplitWeights(kept.map(({ weight }) => weight));
  const shared = kept.map(({ node }, index) => ({ node, weight: shares[index] ?? 0 }));
  const children = axis === 'vertical' ? flattenRows(shared) : shared;
  return {
    type: 'split',
    id: newNodeId(value.id, reading),
    axis,
    weights: normalizeSplitWeights(children.map(({ weight }) => weight)),
    children: children.map(({ node }) => node),
  };
};

export const normalizeLayoutNode = (value: unknown, reading: Reading, depth: number): DockNode | undefined => {
  // Past either limit the node is dropped like an unreadable one, together with everything below
  // it. This also ends the recursion on a value that contains itself.
  if (!isRecord(value) || depth > DEEPEST || reading.visited >= MOST_NODES) return undefined;
  reading.visited += 1;
  return value.type === 'stack' ? readStack(value, reading) : readSplit(value, reading, depth);
};

const holdsMonitor = ({ panels }: StackNode): boolean => requiredPanelIds.some((panel) => panels.includes(panel));

/**
 * Builds new splits on the way but keeps the stack objects that "change" returns as they are. The
 * input tree is not modified.
 */
export const mapStacks = (node: DockNode, change: (stack: StackNode) => StackNode): DockNode =>
  node.type === 'stack' ? change(node) : { ...node, children: node.children.map((child) => mapStacks(child, change)) };

/** Adds a missing monitor beside the other one. */
export const ensureRequiredSurfaces = (tree: DockNode): DockNode => {
  const shown = layoutPanelIds(tree);
  const missing = requiredPanelIds.filter((panel) => !shown.includes(panel));
  if (missing.length === 0) return tree;
  const stacks = layoutStacks(tree);
  // Prefers the stack that already has a monitor, otherwise the first one. The comparison below is
  // by identity, which works because layoutStacks returns the tree's own objects. The active tab
  // of that stack stays as it was.
  const home = stacks.find(holdsMonitor) ?? stacks[0];
  return mapStacks(tree, (stack) => (stack === home ? { ...stack, panels: [...stack.panels, ...missing] } : stack));
};

export const normalizeFloatingRect = (value: unknown): FloatingRect => {
  const given = fieldsOf(value);
  // The size is settled first, because it limits the position: with width 0.4, an x of 0.9 is
  // moved back to 0.6, so the right edge ends at 1.
  const width = clamp(finiteOr(given.width, 0.4), 0.08, 1);
  const height = clamp(finiteOr(given.height, 0.4), 0.08, 1);
  return {
    x: clamp(finiteOr(given.x, 0.1), 0, 1 - width),
    y: clamp(finiteOr(given.y, 0.1), 0, 1 - height),
    width,
    height,
  };
};

const readFloating = (value: unknown): WorkspaceLayout['floating'] => {
  const floating: WorkspaceLayout['floating'] = {};
  for (const [key, rect] of Object.entries(fieldsOf(value))) {
    const panel = readPanelId(key);
    // Panels are added in the order of the given keys, which preserves what lies in front.
    if (panel && panel !== 'preview' && panel !== 'program') floating[panel] = normalizeFloatingRect(rect);
  }
  return floating;
};

/** Makes a valid layout from any value. It keeps what can be read, and repairs or replaces the rest. */
export const normalizeWorkspaceLayout = (
  value: unknown,
  fallback: WorkspaceLayout = minimalWorkspaceLayout,
): WorkspaceLayout => {
  // The fallback is cloned, so a caller that changes the result does not change the shared layout.
  if (!isRecord(value) || value.schemaVersion !== 1) return cloneWorkspaceLayout(fallback);
  const tree = normalizeLayoutNode(value.tree, { placed: new Set(), nodeIds: new Set(), visited: 0 }, 0);
  const createdAt = Math.max(0, wholeOr(value.createdAt, 0));
  return {
    schemaVersion: 1,
    id: (plainText(value.id) || fallback.id).slice(0, 100),
    name: (plainText(value.name) || fallback.name).slice(0, 100),
    origin: ORIGINS.find((origin) => origin === value.origin) ?? 'user',
    tree: ensureRequiredSurfaces(tree ?? structuredClone(minimalWorkspaceLayout.tree)),
    floating: readFloating(value.floating),
    createdAt,
    updatedAt: Math.max(createdAt, wholeOr(value.updatedAt, createdAt)),
  };
};

/** Two layouts that look the same have the same signature. */
export const layoutSignature = (layout: WorkspaceLayout): string => {
  // Id, name, origin and times are left out, while the active tab and the folded state count as
  // part of the tree. Normalizing first fixes the order of the keys within each node, on which
  // JSON.stringify depends.
  const { tree, floating } = normalizeWorkspaceLayout(layout);
  return JSON.stringify({ tree, floating });
};
