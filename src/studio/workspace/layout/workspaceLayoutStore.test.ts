/*
 * Exercises the layout record as plain data: displays are summarized into a fingerprint, layouts
 * are kept per account under that fingerprint, and the record is read back through its normalizer.
 * Saving returns a new store instead of changing the given one, so a test has to carry the result
 * on. Storage is played by a small object, so the page's own storage is not touched.
 */
import { expect, test } from 'vitest';
import { builtInWorkspaceLayout } from './builtInLayouts';
import { fnv1aHex, summarizeDisplays } from './displays';
import { normalizeWorkspaceLayout, type WorkspaceLayout } from './layoutModel';
import {
  accountScopeOf,
  addUserPreset,
  emptyWorkspaceLayoutStore,
  loadWorkspaceLayoutStore,
  normalizeWorkspaceLayoutStore,
  resolveWorkspaceLayoutForDisplay,
  saveDisplayProfileLayout,
} from './workspaceLayoutStore';

/**
 * The three stand side by side: the monitor begins where the laptop ends, and the beamer at 1440 +
 * 2560 = 4000.
 */
const laptop = { id: 'eDP-1', bounds: { x: 0, y: 0, width: 1440, height: 900 }, internal: true };
const monitor = { id: 'DP-1', bounds: { x: 1440, y: 0, width: 2560, height: 1440 } };
const beamer = { id: 'HDMI-1', bounds: { x: 4000, y: 0, width: 1920, height: 1080 } };
/**
 * The normalizer fills in the rest, so a test names only the fields that it is about.
 */
const layout = (id: string, updatedAt = 1): WorkspaceLayout =>
  normalizeWorkspaceLayout({ schemaVersion: 1, id, name: id, origin: 'user', updatedAt });
const viewport = { width: 1440, height: 900, scaleFactor: 1 };

test('an account is known by the hash of its id', () => {
  expect(accountScopeOf('abc')).toBe('account-1a47e90b');
  // The number becomes text and the text is trimmed, so both are hashed as "42".
  expect(accountScopeOf(42)).toBe(accountScopeOf(' 42 '));
  expect([accountScopeOf('  '), accountScopeOf(undefined)]).toEqual(['account-anonymous', 'account-anonymous']);
});

test('the same displays are recognized by any name and in any order', () => {
  const { fingerprint } = summarizeDisplays([laptop, monitor], 'eDP-1');
  // Order, id and label all differ here, and the primary display is named by its new id, so none
  // of these may enter the fingerprint.
  expect(summarizeDisplays([monitor, { ...laptop, id: '7', label: 'Panel' }], '7').fingerprint).toBe(fingerprint);
  for (const other of [
    { ...monitor, rotation: 90 },
    { ...monitor, workArea: { ...monitor.bounds, height: 1400 } },
  ])
    expect(summarizeDisplays([laptop, other], 'eDP-1').fingerprint).not.toBe(fingerprint);
  // No displays at all still give a summary of one display, 1440 by 900 at scale 1.
  expect(summarizeDisplays([])).toMatchObject({
    fingerprint: `display-v1-${fnv1aHex('p:0,0,1440,900:0,0,1440,900:1:0:0')}`,
    displayCount: 1,
    scaleFactors: [1],
  });
  // Without a primary display, the leftmost one counts.
  expect(summarizeDisplays([monitor, laptop]).primaryWorkArea).toEqual(laptop.bounds);
});

// An unknown version, accounts in a list and a bare text each fail a different check.
test.each([{ schemaVersion: 3, accounts: {} }, { schemaVersion: 2, accounts: [] }, 'text'])(
  '%j is no store',
  (value) => {
    expect(normalizeWorkspaceLayoutStore(value)).toEqual(emptyWorkspaceLayoutStore());
  },
);

test('the newest 50 presets are kept, each once, and no built-in one', () => {
  const userPresets = [
    ...Array.from({ length: 60 }, (_, index) => layout(`preset-${index}`, index)),
    { ...layout('preset-59', 99), name: 'second' },
    builtInWorkspaceLayout('directing'),
  ];
  // The key loses its "!" when read, which is why the account is found as "account-1" below. The
  // second "preset-59" comes later in the list and is dropped although it is newer; of the dates 0
  // to 59, the newest 50 are 59 down to 10.
  const store = normalizeWorkspaceLayoutStore({ schemaVersion: 1, accounts: { 'account-1!': { userPresets } } });
  const kept = store.accounts['account-1']?.userPresets ?? [];
  expect([kept.length, kept[0]?.name, kept.at(-1)?.name]).toEqual([50, 'preset-59', 'preset-10']);
  expect(addUserPreset(store, 'account-1', layout('newest', 100)).accounts['account-1']?.userPresets[0]?.id).toBe(
    'newest',
  );
});

test('each arrangement of displays finds its layout, a new one that of the most similar', () => {
  const alone = summarizeDisplays([laptop], 'eDP-1');
  const atDesk = summarizeDisplays([laptop, monitor], 'eDP-1');
  let store = emptyWorkspaceLayoutStore();
  const keep = (display: typeof alone, id: string, activePresetId: string | null = null) => {
    const kept = activePresetId ? builtInWorkspaceLayout('directing') : layout(id);
    store = saveDisplayProfileLayout({
      store,
      accountScope: 'me',
      display,
      viewport,
      layout: kept,
      activePresetId,
      updatedAt: 5,
    });
  };
  const found = (displays: object[], scope = 'me') => {
    const { matched, layout: shown } = resolveWorkspaceLayoutForDisplay(
      store,
      scope,
      summarizeDisplays(displays, 'eDP-1'),
    );
    return `${matched} ${shown.id}`;
  };
  keep(alone, 'on-the-road');
  keep(atDesk, 'at-the-desk');
  expect(found([laptop])).toBe('exact on-the-road');
  expect(found([laptop, monitor])).toBe('exact at-the-desk');
  // Three displays were never saved, so the profile with the smallest distance is taken, here the
  // one with two.
  expect(found([laptop, monitor, beamer])).toBe('nearest at-the-desk');
  expect(found([laptop], 'somebody-else')).toBe('fallback balanced');
  // Saving for the same displays replaces their profile, so "on-the-road" is gone.
  keep(alone, 'directing', 'directing');
  expect(found([laptop])).toBe('exact directing');
});

test('a store of the former version is read, and a broken one counts as empty', () => {
  const storage = (held: Record<string, string>) => ({
    getItem: (key: string) => held[key] ?? null,
    setItem: () => {},
  });
  const former = JSON.stringify({ schemaVersion: 1, accounts: { me: {} } });
  // Only the former key holds something, so loading has to fall back to it; the empty account gets
  // its missing lists.
  expect(loadWorkspaceLayoutStore(storage({ 'varnelo-workspace-layout-v1': former }))).toMatchObject({
    schemaVersion: 2,
    accounts: { me: { userPresets: [] } },
  });
  // The text breaks off, so parsing throws and loading answers with an empty store.
  expect(loadWorkspaceLayoutStore(storage({ 'varnelo-workspace-layout-v2': '{"sch' }))).toEqual(
    emptyWorkspaceLayoutStore(),
  );
});
