/*
 * Checks the tree edits of layoutTree and the measurements of layoutGeometry on small docks.
 * Expected trees are compared as short strings made by `drawn`, which shows order, weights and the
 * selected tab at once. Most of the edits start from the one tree `three`, which the tests can
 * share because an edit returns a new tree. Removal is tested first, then insertion, and then
 * hiding and restoring, which combines both.
 */
import { expect, test } from 'vitest';
import { builtInWorkspaceLayout } from './builtInLayouts';
import { describeLayoutRegion, dropEdgeAt, isStageFitSplit, layoutStackRects, stageFitHeights } from './layoutGeometry';
import type { DockNode, SplitNode } from './layoutModel';
import {
  findLayoutNode,
  findPanelRestoreAnchor,
  insertPanelIntoStack,
  movePanelToDropTarget,
  redockPanel,
  removePanelFromTree,
  splitNodeWithPanel,
} from './layoutTree';
import type { PanelId } from './panels';

/**
 * The id is the first panel, and it stays the same when that panel leaves. So 'chat' still names
 * the right-hand stack after chat has been removed from it.
 */
const stack = (...panels: [PanelId, ...PanelId[]]): DockNode => ({
  type: 'stack',
  id: panels[0],
  panels,
  activePanel: panels[0],
});
/**
 * The fixed id 'columns' lets a test aim at the whole dock.
 */
const columns = (weights: number[], ...children: DockNode[]): SplitNode => ({
  type: 'split',
  id: 'columns',
  axis: 'horizontal',
  weights,
  children,
});

/** Writes a tree as "h(0.5 chat, 0.5 audio+scenes)", with the selected tab in capitals. */
const drawn = (node: DockNode | undefined): string => {
  if (!node) return 'nothing';
  if (node.type === 'stack')
    return node.panels.map((panel) => (panel === node.activePanel ? panel.toUpperCase() : panel)).join('+');
  // Weights are printed without rounding, so a stray float digit fails the comparison.
  return `${node.axis[0]}(${node.children.map((child, index) => `${node.weights[index]} ${drawn(child)}`).join(', ')})`;
};
const three = columns([0.2, 0.6, 0.2], stack('sources'), stack('preview', 'program'), stack('chat', 'audience'));

// In the first case the split has one child left and gives way to it, so the result is a bare
// stack and no "h(...)".
test.each([
  {
    name: 'the only panel of a stack',
    tree: columns([0.5, 0.5], stack('chat'), stack('audio')),
    panel: 'chat',
    left: 'AUDIO',
  },
  { name: 'the chosen tab', tree: stack('chat', 'audio'), panel: 'chat', left: 'AUDIO' },
  { name: 'another tab', tree: stack('chat', 'audio'), panel: 'audio', left: 'CHAT' },
  { name: 'the last panel', tree: stack('chat'), panel: 'chat', left: 'nothing' },
] as const)('removing $name', ({ tree, panel, left }) => {
  expect(drawn(removePanelFromTree(tree, panel))).toBe(left);
});

// Taking out sources leaves 0.6 and 0.2, which scale to 0.75 and 0.25. Dropping to the right of
// preview halves its 0.6 into 0.3 and 0.3. Dropping above sources puts a vertical split into the
// old 0.2 place. In the last case the removal takes the target stack away too, so nothing is left
// to drop beside.
test.each([
  {
    name: 'beside a tab',
    move: { panelId: 'sources', toStackId: 'chat', beforePanelId: 'audience' },
    left: 'h(0.75 PREVIEW+program, 0.25 chat+SOURCES+audience)',
  },
  {
    name: 'beside a tab that is not there',
    move: { panelId: 'sources', toStackId: 'chat', beforePanelId: 'audio' },
    left: 'h(0.75 PREVIEW+program, 0.25 chat+audience+SOURCES)',
  },
  {
    name: 'within its stack',
    move: { panelId: 'chat', toStackId: 'chat' },
    left: 'h(0.2 SOURCES, 0.6 PREVIEW+program, 0.2 audience+CHAT)',
  },
  {
    name: 'to the right, along the split',
    move: { panelId: 'audience', toStackId: 'preview', edge: 'right' },
    left: 'h(0.2 SOURCES, 0.3 PREVIEW+program, 0.3 AUDIENCE, 0.2 CHAT)',
  },
  {
    name: 'above, across the split',
    move: { panelId: 'audience', toStackId: 'sources', edge: 'top' },
    left: 'h(0.2 v(0.5 AUDIENCE, 0.5 SOURCES), 0.6 PREVIEW+program, 0.2 CHAT)',
  },
  {
    name: 'to an edge of the stack that it has to itself',
    move: { panelId: 'sources', toStackId: 'sources', edge: 'left' },
    left: 'nothing',
  },
] as const)('moving a panel $name', ({ move, left }) => {
  expect(drawn(movePanelToDropTarget(three, move))).toBe(left);
});

test('a panel beside the whole dock always makes a new split', () => {
  // The root has no parent split to join, so it is wrapped even though the axis is the same.
  expect(drawn(splitNodeWithPanel(three, 'columns', 'audio', 'right'))).toMatch(/^h\(0.5 h\(.*\), 0.5 AUDIO\)$/);
  // The wanted 0.05 is raised to the minimum of 0.08, which leaves 0.92 for the rest.
  expect(drawn(splitNodeWithPanel(three, 'columns', 'audio', 'bottom', { weight: 0.05 }))).toMatch(
    /^v\(0.92 .*, 0.08 AUDIO\)$/,
  );
  expect(drawn(splitNodeWithPanel(three, 'gone', 'audio', 'left'))).toBe('nothing');
  // 'columns' exists but is a split, and only a stack can take a tab.
  expect(drawn(insertPanelIntoStack(three, 'columns', 'audio'))).toBe('nothing');
});

test.each(['sources', 'chat', 'audience', 'preview'] as const)('%s comes back where it was hidden', (panel) => {
  const hidden = removePanelFromTree(three, panel) ?? three;
  // The anchor has to come from the tree before hiding, as the hidden tree no longer knows the
  // place.
  const shown = redockPanel(hidden, panel, findPanelRestoreAnchor(three, panel));
  // Capitals are ignored because a panel that returns becomes the selected tab: audience comes
  // back as chat+AUDIENCE.
  expect(drawn(shown).toLowerCase()).toBe(drawn(three).toLowerCase());
});

test('the monitors keep their fitted height when the mixer was hidden', () => {
  const { tree } = builtInWorkspaceLayout('balanced');
  const hidden = removePanelFromTree(tree, 'audio') ?? tree;
  const shown = redockPanel(hidden, 'audio', findPanelRestoreAnchor(tree, 'audio'));
  const center = findLayoutNode(shown, 'balanced-center') as SplitNode | undefined;
  // Both the id and the weights have to survive hiding and showing. A missing split gives
  // undefined, which fails the check as well.
  expect(center && isStageFitSplit(center.id, center.weights)).toBe(true);
});

test('a panel whose place is gone joins panels of the same zone', () => {
  const without = removePanelFromTree(three, 'chat') ?? three;
  // No node is called 'gone', so chat goes to the stack of audience, which shares its default
  // zone.
  expect(drawn(redockPanel(without, 'chat', { nodeId: 'gone', edge: 'left' }))).toContain('audience+CHAT');
  // Preview is of another zone, but its stack is the only one there is.
  expect(drawn(redockPanel(stack('preview'), 'chat'))).toBe('preview+CHAT');
});

// The box is 300 wide and 340 high. At half height the border between left and center lies between
// x = 90 and x = 110. Measured below the first 40, the point 60, 100 is equally near to the left
// and the top, and left is expected. At y = 39, just under that 40, even x = 2 counts as center.
test.each([
  [150, 170, 'center'],
  [90, 190, 'left'],
  [110, 190, 'center'],
  [60, 100, 'left'],
  [250, 190, 'right'],
  [150, 60, 'top'],
  [150, 330, 'bottom'],
  [2, 39, 'center'],
])('at %i, %i a dropped panel goes %s', (x, y, edge) => {
  expect(dropEdgeAt(x, y, 300, 340, 40)).toBe(edge);
});

// The numbers are fractions of the workspace. A column of full height gets no second word, so [0,
// 0, 0.2, 1] is plain "Left".
test.each([
  [[0, 0, 1, 1], 'The whole workspace'],
  [[0, 0.3, 1, 0.4], 'Across the bottom'],
  [[0, 0, 0.2, 1], 'Left'],
  [[0.2, 0.72, 0.58, 0.28], 'Middle, bottom'],
  [[0.8, 0.3, 0.2, 0.3], 'Right, center'],
] as const)('%j is "%s"', ([x, y, width, height], words) => {
  expect(describeLayoutRegion({ x, y, width, height })).toBe(words);
});

test('the stacks of a layout fill the dock', () => {
  const rects = layoutStackRects(builtInWorkspaceLayout('community').tree);
  // Areas are fractions of the dock, so a gap would pull the sum below 1.
  expect(rects.reduce((sum, { width, height }) => sum + width * height, 0)).toBeCloseTo(1, 4);
  expect(rects.find(({ stack: { id } }) => id === 'community-audience')).toMatchObject({ x: 0.7, y: 0.56 });
});

test('the monitors take the height of their pictures until the handle is moved', () => {
  expect(isStageFitSplit('balanced-center', [0.72, 0.28])).toBe(true);
  // A hundredth off the built-in weights already counts as a moved handle.
  expect(isStageFitSplit('balanced-center', [0.73, 0.27])).toBe(false);
  const wide = { pictureWidth: 1280, pictureRatio: 16 / 9 };
  // The handle leaves 1200 - 8 = 1192. The picture is 1280 / (16 / 9) = 720 high, and with 40 of
  // chrome that makes 760, so 432 remain.
  expect(stageFitHeights({ columnHeight: 1200, handles: 8, chrome: 40, ...wide })).toEqual([760, 432]);
  // Of the 992 available the monitors would want 760, but get three quarters, 744.
  expect(stageFitHeights({ columnHeight: 1000, handles: 8, chrome: 40, ...wide })).toEqual([744, 248]);
  const upright = { pictureWidth: 600, pictureRatio: 9 / 16 };
  // An upright picture would need about 1067 plus chrome, more than the whole column, and the part
  // below still keeps 300.
  expect(stageFitHeights({ columnHeight: 1000, handles: 8, chrome: 40, ...upright })).toEqual([692, 300]);
  expect(stageFitHeights({ columnHeight: 8, handles: 8, chrome: 40, ...wide })).toBeUndefined();
});
