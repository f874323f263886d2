/*
 * Feeds damaged, outdated and oversized values to the layout normalizer and checks what it makes
 * of them. Small builders assemble raw trees, and the results are compared as short drawings, as
 * ids or as partial objects. The last test checks that built-in layouts pass through unchanged.
 */
import { expect, test } from 'vitest';
import { allBuiltInWorkspaceLayouts, builtInWorkspaceLayout } from './builtInLayouts';
import {
  type DockNode,
  layoutPanelIds,
  layoutStacks,
  minimalWorkspaceLayout,
  normalizeWorkspaceLayout,
} from './layoutModel';

const stack = (id: unknown, ...panels: unknown[]) => ({ type: 'stack', id, panels, activePanel: panels[0] });
/**
 * The axis also serves as the id, so nested splits of the same axis ask for the same id.
 */
const split = (axis: string, weights: unknown[], ...children: unknown[]) => ({
  type: 'split',
  id: axis,
  axis,
  weights,
  children,
});
/**
 * Fields in "more" come last and override the valid defaults, so a test names only what it breaks.
 */
const read = (tree: unknown, more = {}) =>
  normalizeWorkspaceLayout({ schemaVersion: 1, id: 'mine', name: 'Mine', tree, ...more });
/**
 * Holds both required panels, so the repair of missing monitors leaves such a tree alone.
 */
const monitors = stack('monitors', 'preview', 'program');

/** Writes a tree as "h(sources | v(chat, audio))". */
const drawn = (node: DockNode): string =>
  node.type === 'stack' ? node.panels.join('+') : `${node.axis[0]}(${node.children.map(drawn).join(' ')})`;

// A wrong schema version counts as unreadable even if its tree would be fine.
test.each([undefined, [], 'layout', { schemaVersion: 2, tree: monitors }])('%j is no layout', (value) => {
  const fallback = builtInWorkspaceLayout('directing');
  expect(normalizeWorkspaceLayout(value, fallback)).toEqual(fallback);
});

test.each([
  { name: 'nothing that can be shown', tree: stack('a', 'logs'), expected: 'preview+program' },
  {
    name: 'a lost monitor comes back beside the other',
    tree: split('horizontal', [], stack('a', 'chat'), stack('b', 'program')),
    expected: 'h(chat program+preview)',
  },
  {
    name: 'both lost monitors go into the first stack',
    tree: split('horizontal', [], stack('a', 'chat'), stack('b', 'audio')),
    expected: 'h(chat+preview+program audio)',
  },
  {
    name: 'a panel stands in one place',
    tree: split('horizontal', [], monitors, stack('a', 'chat'), stack('b', 'chat')),
    expected: 'h(preview+program chat)',
  },
  {
    name: 'rows in rows are rows',
    tree: split('vertical', [], monitors, split('vertical', [], stack('a', 'chat'), stack('b', 'audio'))),
    expected: 'v(preview+program chat audio)',
  },
  {
    name: 'columns in columns stay',
    tree: split('horizontal', [], monitors, split('horizontal', [], stack('a', 'chat'), stack('b', 'audio'))),
    expected: 'h(preview+program h(chat audio))',
  },
  {
    name: 'an earlier spelling of a panel',
    tree: split('horizontal', [], monitors, stack('a', 'live-controls')),
    expected: 'h(preview+program vero-controls)',
  },
])('$name', ({ tree, expected }) => {
  expect(drawn(read(tree).tree)).toBe(expected);
});

// Zero, negative and non-numeric weights each count as 1, which gives three thirds. The weights 1,
// 3 and 4 are divided by their sum of 8.
test.each([
  { weights: [0, -1, 'wide'], expected: [0.333333, 0.333333, 0.333333] },
  { weights: [1, 3, 4], expected: [0.125, 0.375, 0.5] },
])('weights $weights', ({ weights, expected }) => {
  expect(read(split('horizontal', weights, monitors, stack('a', 'chat'), stack('b', 'audio'))).tree).toMatchObject({
    weights: expected,
  });
});

test('node ids are safe and unique', () => {
  // The second "a" becomes "a-2". In "my node!" the space and the exclamation mark each become a
  // hyphen.
  const ids = layoutStacks(
    read(split('horizontal', [], monitors, stack('a', 'chat'), stack('a', 'audio'), stack('my node!', 'scenes'))).tree,
  );
  expect(ids.map(({ id }) => id)).toEqual(['monitors', 'a', 'a-2', 'my-node-']);
});

// Nine splits are nested, with the chat innermost. The outermost is read at depth 0 and the
// innermost at depth 8, so its children at depth 9 are cut. The other branches hold only "logs",
// which is no panel, so nothing remains and the minimal tree takes over.
test('an endless tree is cut', () => {
  let deep: unknown = stack('chat', 'chat');
  for (let depth = 0; depth < 9; depth += 1)
    deep = split(depth % 2 ? 'vertical' : 'horizontal', [], deep, depth ? stack(depth, 'logs') : monitors);
  expect(layoutPanelIds(read(deep).tree)).toEqual(['preview', 'program']);
});

test('floating panels stay inside the dock, and monitors never float', () => {
  // The audio width 2 is cut to 1, which leaves only 0 for x, whatever was given. Its missing y
  // becomes 0.1. A null rectangle gets all the defaults.
  const floating = { program: {}, logs: {}, chat: null, audio: { width: 2, height: 0.01, x: 5 } };
  expect(read(monitors, { floating }).floating).toEqual({
    chat: { x: 0.1, y: 0.1, width: 0.4, height: 0.4 },
    audio: { x: 0, y: 0.1, width: 1, height: 0.08 },
  });
});

test('impossible fields are repaired', () => {
  // The update time 3 lies before the creation time, so it is raised to 7. A name of only spaces
  // and a control character counts as blank.
  expect(read(monitors, { origin: 'cloud', createdAt: 7.4, updatedAt: 3, name: ' \u0007 ' })).toMatchObject({
    origin: 'user',
    createdAt: 7,
    updatedAt: 7,
    name: 'Minimal workspace',
  });
});

test('built-in layouts are valid as they are, and nobody can change them', () => {
  for (const layout of [...allBuiltInWorkspaceLayouts(), minimalWorkspaceLayout])
    expect(normalizeWorkspaceLayout(layout)).toEqual(layout);
  // Replacing the tree of one returned layout must not reach the next call's result.
  const balanced = builtInWorkspaceLayout('balanced');
  expect(balanced.tree).toMatchObject({ weights: [0.180556, 0.583333, 0.236111] });
  balanced.tree = monitors as DockNode;
  expect(builtInWorkspaceLayout('balanced').tree.id).toBe('balanced-root');
});
