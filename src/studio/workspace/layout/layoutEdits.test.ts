/*
 * Runs the layout edits against one shared starting layout. The first table writes each result as
 * a short text and compares that; the second expects the very same object back when an edit has
 * nothing to do. Both depend on the starting layout staying unchanged from case to case.
 */
import { expect, test } from 'vitest';
import { builtInWorkspaceLayout } from './builtInLayouts';
import { dockPanel, floatPanel, foldStack, hidePanel, movePanel, raiseFloating, showPanel } from './layoutEdits';
import { layoutStacks, type WorkspaceLayout } from './layoutModel';

const rect = { x: 0.1, y: 0.1, width: 0.4, height: 0.4 };
/**
 * Both panels float and also keep their place in the tree. Chat is the last key, so it is in
 * front, which is why raising it must change nothing while raising the sources must reorder them.
 */
const start: WorkspaceLayout = { ...builtInWorkspaceLayout('balanced'), floating: { sources: rect, chat: rect } };

/** The stack that contains the chat, and the floating panels, the front one last. */
const seen = ({ tree, floating }: WorkspaceLayout): string => {
  // In "audio+chat, sources", chat is the second tab beside audio, and only the sources still
  // float.
  const stack = layoutStacks(tree).find(({ panels }) => panels.includes('chat'));
  return `${stack?.panels.join('+') ?? 'hidden'}${stack?.collapsed ? ' folded' : ''}, ${Object.keys(floating).join(' ')}`;
};

type Case = [name: string, edit: (layout: WorkspaceLayout) => WorkspaceLayout, after: string];
test.each<Case>([
  ['a panel that floats comes in front', (layout) => floatPanel(layout, 'audio'), 'chat, sources chat audio'],
  ['and once more', (layout) => raiseFloating(layout, 'sources'), 'chat, chat sources'],
  ['one that is docked is where it was', (layout) => dockPanel(layout, 'chat'), 'chat, sources'],
  ['or where it is wanted', (layout) => dockPanel(layout, 'chat', 'balanced-audio'), 'audio+chat, sources'],
  [
    'a moved panel no longer floats',
    (layout) => movePanel(layout, { panelId: 'chat', toStackId: 'balanced-audio' }),
    'audio+chat, sources',
  ],
  ['nor does a hidden one', (layout) => hidePanel(layout, 'chat'), 'hidden, sources'],
  [
    'one that is shown again has its place',
    (layout) => showPanel(hidePanel(layout, 'chat'), 'chat', { nodeId: 'balanced-health', edge: 'center' }),
    'stream-health+chat, sources',
  ],
  ['a stack is folded', (layout) => foldStack(layout, 'balanced-chat'), 'chat folded, sources chat'],
  ['and opened', (layout) => foldStack(foldStack(layout, 'balanced-chat'), 'balanced-chat'), 'chat, sources chat'],
])('%s', (_name, edit, after) => {
  // The copy is taken before the edit, so an edit that writes into its argument fails in its own
  // case.
  const before = structuredClone(start);
  expect(seen(edit(start))).toBe(after);
  expect(start).toEqual(before);
});

test.each<[name: string, edit: Case[1]]>([
  ['hiding a monitor', (layout) => hidePanel(layout, 'preview')],
  ['floating a monitor', (layout) => floatPanel(layout, 'program')],
  ['floating the controls', (layout) => floatPanel(layout, 'vero-controls')],
  ['raising the foremost', (layout) => raiseFloating(layout, 'chat')],
  ['docking what is docked', (layout) => dockPanel(layout, 'audio')],
  ['moving to a stack that has gone', (layout) => movePanel(layout, { panelId: 'chat', toStackId: 'gone' })],
])('%s changes nothing, and leaves the preset what it is', (_name, edit) => {
  // toBe compares identity, so an equal copy would fail. The edits promise the same object when
  // nothing changes.
  expect(edit(start)).toBe(start);
});
