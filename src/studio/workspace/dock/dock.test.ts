/*
 * Checks the calculations behind the dock without rendering anything: which panels are drawn, how
 * weights follow a resize, and which stack is next to another. The trees come from the built-in
 * "balanced" layout, and the sizes and boxes are written by hand. Helpers turn the results into
 * short text or whole numbers, so that the expected values stay readable.
 */
import { expect, test } from 'vitest';
import { builtInWorkspaceLayout } from '../layout/builtInLayouts';
import { mapStacks } from '../layout/layoutModel';
import { PANEL_IDS, type PanelId } from '../layout/panels';
import { type DrawnNode, drawLayoutTree, drawnStacks, redistributeSplitWeights } from './drawnTree';
import { nearestOnSide } from './neighbours';
import { resizedWeights, shownShares, smallestAlong } from './resizing';

const balanced = builtInWorkspaceLayout('balanced');
const drawWith = (...panels: PanelId[]) => drawLayoutTree(balanced, new Set(panels));
/**
 * Writes a tree as text, with the first letter of the axis before the children: "v(preview audio)"
 * is a vertical split with preview above audio.
 */
const shape = (node?: DrawnNode): string =>
  !node ? 'nothing' : node.type === 'stack' ? node.shown : `${node.axis[0]}(${node.children.map(shape).join(' ')})`;

// The panel "output" is not drawn even if it is available. A split with one child left gives way
// to that child, so chat alone has no split around it.
test('only available panels take up space', () => {
  expect(shape(drawWith('output'))).toBe('nothing');
  expect(shape(drawWith('chat'))).toBe('chat');
  expect(shape(drawWith('preview', 'audio', 'chat'))).toBe('h(v(preview audio) chat)');
});

// Each stack is marked as collapsed here, so those missing from the result were held open by a
// rule. Chat is missing because it floats.
test('rows can be folded, monitors and floating panels cannot', () => {
  const tree = mapStacks(balanced.tree, (stack) => ({ ...stack, collapsed: true }));
  const floating = { chat: { x: 0, y: 0, width: 0.4, height: 0.4 } };
  const drawn = drawLayoutTree({ tree, floating }, new Set(PANEL_IDS.filter((id) => id !== 'vero-controls')));
  const folded = drawn ? drawnStacks(drawn).filter(({ isMinimized }) => isMinimized) : [];
  expect(folded.map(({ shown }) => shown)).toEqual(['sources', 'scenes', 'audio', 'destinations', 'stream-health']);
});

// The second child, with 0.15, is not drawn. The other three share the remaining 0.85: half of it
// is 0.425, and a quarter is 0.2125.
test('a panel that is not drawn keeps its share when the others are resized', () => {
  const ids = ['balanced-destinations', 'balanced-health', 'balanced-chat'];
  expect(redistributeSplitWeights(balanced.tree, 'balanced-right', [0.5, 0.25, 0.25], ids)).toEqual([
    0.425, 0.15, 0.2125, 0.2125,
  ]);
  // For an unknown split the weights come back as they were given.
  expect(redistributeSplitWeights(balanced.tree, 'gone', [0.5, 0.5], ids)).toEqual([0.5, 0.5]);
});

/**
 * Rounds to thousandths, so that floating-point errors do not matter.
 */
const apart = (weights: number[]) => weights.map((weight) => Math.round(weight * 1000));
test.each([
  { name: 'neighbours give way in turn', sizes: [700, 200, 100], handle: 0, distance: 500, expected: [856, 72, 72] },
  { name: 'and to the other side', sizes: [300, 200, 500], handle: 1, distance: -300, expected: [128, 72, 800] },
  {
    name: 'what is small already gives nothing',
    sizes: [900, 50, 50],
    handle: 0,
    distance: 90,
    expected: [900, 50, 50],
  },
])('$name', ({ sizes, handle, distance, expected }) => {
  const start = { sizes, smallest: [72, 72, 72], handle, minimized: [false, false, false], weights: sizes };
  // In the first case, the neighbour can give 200 - 72 = 128 and the next one 100 - 72 = 28. The
  // handle thus moves by 156 instead of 500, and 700 grows to 856.
  expect(apart(resizedWeights(start, distance))).toEqual(expected);
});

test('a handle never makes a monitor too small for its picture', () => {
  const drawn = drawWith('sources', 'preview', 'program', 'audio', 'chat');
  const columns = drawn?.type === 'split' ? drawn.children : [];
  // Preview and program are side by side and need 240 each, which makes 480. Audio below them
  // needs less, so it does not count.
  expect(columns.map((column) => smallestAlong(column, 'horizontal'))).toEqual([72, 480, 72]);
  // Along the other axis the monitors count once, with 36 + 135 = 171, and the 72 of audio is
  // added.
  expect(columns.map((column) => smallestAlong(column, 'vertical'))).toEqual([72, 171 + 72, 72]);
});

test('a minimized panel keeps its weight, but takes no space', () => {
  const minimized = [false, true, false, false];
  const weights = [0.25, 0.25, 0.25, 0.25];
  // The three open children have 900 pixels and a weight of 0.75 together. The third grows to 400,
  // which gives 0.75 * 400 / 900 = 0.333, and the last one keeps 200, or 0.167. The 32 pixels of
  // the bar are left out.
  const resized = resizedWeights({ sizes: [300, 32, 300, 300], smallest: [], handle: 2, minimized, weights }, 100);
  expect(apart(resized)).toEqual([250, 250, 333, 167]);
  expect(apart(shownShares(weights, minimized))).toEqual([333, 0, 333, 333]);
});

test('a panel that is moved by keys goes to the stack with the longest common edge', () => {
  const box = (left: number, top: number, width: number, height: number) => ({
    left,
    top,
    right: left + width,
    bottom: top + height,
  });
  // Two columns: a tall box, and three rows with the largest in the middle.
  const boxes = [box(0, 0, 100, 300), box(104, 0, 100, 48), box(104, 52, 100, 198), box(104, 254, 100, 46)] as const;
  const to = (from: number, edge: 'left' | 'right' | 'top' | 'bottom') =>
    nearestOnSide(boxes[from] ?? boxes[0], boxes, edge);
  // From the tall box, all three rows are 4 away, so the common edge of 198 decides. A box does
  // not find itself, as its distance to itself is negative, and -1 means that there is nothing on
  // that side.
  expect([to(0, 'right'), to(3, 'left'), to(3, 'top'), to(1, 'bottom'), to(0, 'left'), to(0, 'bottom')]).toEqual([
    2, 0, 2, 2, -1, -1,
  ]);
});
