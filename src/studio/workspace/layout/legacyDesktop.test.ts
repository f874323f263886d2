/*
 * Feeds small records in the old format to the migration and compares the columns, names, ids and
 * floating places that come out. The fixed clock and the 1000 by 500 window in `options` make
 * fallback ids and fractions predictable.
 */
import { expect, test } from 'vitest';
import { layoutPanelIds, type SplitNode } from './layoutModel';
import { legacyFloatingRect, migrateLegacyWorkspace, migrateLegacyWorkspaceList } from './legacyDesktop';

const options = { now: 5000, viewport: { width: 1000, height: 500 } };
const shown = { visible: true };

/** The panels of each column. A slash separates the parts of a split column. */
const columnsOf = (value: unknown): string[] => {
  const { tree } = migrateLegacyWorkspace(value, options);
  // A single column is not wrapped in a horizontal split, so it is listed as it is.
  const columns = tree.type === 'split' && tree.axis === 'horizontal' ? tree.children : [tree];
  return columns.map((column) =>
    (column.type === 'split' ? column.children : [column]).map((part) => layoutPanelIds(part).join('+')).join(' / '),
  );
};

// Text has to give the same columns as an empty record. `toString` is a name that every object
// inherits, so it checks that only listed keys count as panels. The monitors appear although no
// record mentions them.
test.each([
  { name: 'text', value: 'x', columns: columnsOf({}) },
  {
    name: 'what was shown',
    value: { viewState: { chat: shown, mixer: shown, scenes: { visible: false }, logs: shown, toString: shown } },
    columns: ['preview+program / audio', 'chat'],
  },
  {
    name: 'a minimized panel, and one that nobody knows',
    value: { payload: { viewState: { cameras: shown, guests: { minimized: true }, other: shown } } },
    columns: ['sources', 'preview+program'],
  },
])('of $name becomes today’s layout', ({ value, columns }) => {
  expect(columnsOf(value)).toEqual(columns);
});

test('with two screens Preview and Vero stand side by side', () => {
  const { tree } = migrateLegacyWorkspace({ studioScreenMode: 'studio', viewState: { scenes: shown } }, options);
  // Nothing lies below the stage here, so the center column is the stage split itself.
  const [left, stage] = (tree as SplitNode).children;
  expect([left && layoutPanelIds(left), stage]).toEqual([
    ['scenes'],
    expect.objectContaining({ id: 'legacy-director-stage', weights: [0.5, 0.5] }),
  ]);
  // Without any panels the built-in directing layout is used, with its name.
  expect(migrateLegacyWorkspace({ studioScreenMode: 'studio' }, options)).toMatchObject({
    name: 'Directing',
    origin: 'legacy',
  });
});

test('a detached panel keeps floating in its place, and a monitor stays docked', () => {
  const at = { detached: true, x: 100, y: 50, width: 300, height: 260 };
  const { floating } = migrateLegacyWorkspace({ panelLayouts: { chat: at, preview: at } }, options);
  // The pixels are divided by the window: 100 / 1000, 50 / 500, 300 / 1000 and 260 / 500.
  expect(floating).toEqual({ chat: { x: 0.1, y: 0.1, width: 0.3, height: 0.52 } });
  const fractions = { x: 0.2, y: 0.2, width: 0.5, height: 0.5 };
  expect(legacyFloatingRect(fractions, options.viewport, 'chat')).toEqual(fractions);
});

test('presets keep their names, and no two have the same id', () => {
  // 'talk' is already taken, so counting starts at 2. The entry without an id is numbered by its
  // position.
  const presets = migrateLegacyWorkspaceList([{ id: 'talk', name: 'Talk' }, { id: 'talk' }, {}], options, ['talk']);
  expect(presets.map(({ id, name }) => [id, name])).toEqual([
    ['talk-2', 'Talk'],
    ['talk-3', 'Migrated workspace 2'],
    ['legacy-workspace-3', 'Migrated workspace 3'],
  ]);
});
