/*
 * Drives createWorkspaceLayout as a whole, with a storage, a service and a page made here and a
 * clock that moves only when told to. start creates a workspace and lets its first exchange with
 * the service finish; settle waits until later changes have been sent. Starting again with the
 * same storage plays a restart, and a new storage with the same service plays another computer.
 * The newer of two layouts wins, so several tests set the clock to decide which one that is.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StudioWindowRegistry } from '../../../../bridge/app/studioWindows';
import type { PageWindow } from './displays';
import { layoutPanelIds, layoutStacks } from './layoutModel';
import { createWorkspaceLayout } from './workspaceLayout';
import { normalizeWorkspaceLayoutStore } from './workspaceLayoutStore';

// start moves the clock on by 10 ms, so the first edit of a test happens at 1010. That is the
// number in ids such as "custom-1010".
beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
});
afterEach(() => {
  vi.useRealTimers();
});

const createStorage = () => {
  const held = new Map<string, string>();
  return {
    getItem: (key: string) => held.get(key) ?? null,
    setItem: (key: string, text: string) => void held.set(key, text),
  };
};

/** A small service. `isUp` false: it does not answer. `isReadable` false: it only accepts what is sent. */
const createService = () => {
  // isUp and isReadable are separate because a failed load followed by a successful save is the
  // dangerous case: it could overwrite a copy that was never read.
  const service = {
    isUp: true,
    isReadable: true,
    layout: null as object | null,
    writtenAt: null as string | null,
    saves: 0,
  };
  const down = { ok: false, message: 'No answer' } as const;
  // Object.assign extends this same object, so the methods of the bridge see a flag that a test
  // changes later. A copy would not follow.
  return Object.assign(service, {
    bridge: {
      load: async () =>
        service.isUp && service.isReadable
          ? ({ ok: true, layout: service.layout, updatedAt: service.writtenAt } as const)
          : down,
      save: async ({ layout }: { layout: object }) => {
        if (!service.isUp) return down;
        // The round trip through JSON detaches the held copy from the workspace's own objects, as
        // sending it would.
        service.layout = JSON.parse(JSON.stringify(layout));
        service.writtenAt = new Date(Date.now()).toISOString();
        service.saves += 1;
        return { ok: true, updatedAt: service.writtenAt } as const;
      },
    },
  });
};

const page: PageWindow = {
  innerWidth: 1440,
  innerHeight: 900,
  devicePixelRatio: 1,
  screen: { width: 1440, height: 900, availWidth: 1440, availHeight: 900 },
};

type Given = Partial<Parameters<typeof createWorkspaceLayout>[0]> & { service?: ReturnType<typeof createService> };

/**
 * Without a service the bridge is empty, so nothing is sent and the display read from the page
 * counts at once. A bridge passed by a test replaces the one built here.
 */
const start = async ({ service, ...given }: Given = {}) => {
  const workspace = createWorkspaceLayout({
    userId: 'ines',
    token: () => 'token',
    remoteContributionInvites: false,
    storage: createStorage(),
    page,
    bridge: { ...(service && { workspaceLayout: service.bridge }) },
    ...given,
  });
  // Long enough for the first load and its promises, but shorter than the 120 ms after which a
  // change is sent.
  await vi.advanceTimersByTimeAsync(10);
  return workspace;
};
/**
 * Outlasts the 120 ms delay, so that pending changes have gone out.
 */
const settle = () => vi.advanceTimersByTimeAsync(200);
type Workspace = Awaited<ReturnType<typeof start>>;
const shown = ({ state }: Workspace) => state.getState().layout;
const presetNames = ({ state }: Workspace) => state.getState().userPresets.map(({ name }) => name);

test('a layout returns after a restart, and another account sees the default', async () => {
  const storage = createStorage();
  const service = createService();
  const workspace = await start({ storage, service });
  workspace.movePanel({ panelId: 'chat', toStackId: 'balanced-audio', edge: 'right' });
  workspace.resizeSplit('balanced-root', [1, 2, 1]);
  await settle();
  // The two edits fall within one delay. The second restarts the timer, so both go out in a single
  // save.
  expect(service.saves).toBe(1);
  expect(normalizeWorkspaceLayoutStore(service.layout)).toEqual(service.layout);

  expect(shown(await start({ storage, service }))).toEqual(shown(workspace));
  // With an empty storage, the layout can only have come from the service.
  expect(shown(await start({ storage: createStorage(), service }))).toEqual(shown(workspace));
  expect(shown(await start({ userId: 'tomas', storage })).name).toBe('Balanced');
  await settle();
  expect(service.saves).toBe(1);
});

test('a preset saved while the service is down is there after a start with its older copy, and is sent then', async () => {
  const storage = createStorage();
  const service = createService();
  const first = await start({ storage, service });
  first.saveUserPreset('Morning show');
  await settle();
  service.isUp = false;
  // Dates the second preset 5000, after the first one from 1010, which puts it at the top of the
  // list.
  vi.setSystemTime(5000);
  first.saveUserPreset('Evening show');
  await settle();
  first.dispose();

  service.isUp = true;
  const second = await start({ storage, service });
  expect(presetNames(second)).toEqual(['Evening show', 'Morning show']);
  expect(shown(second).name).toBe('Evening show');
  // Only 10 ms have passed since the start, so the preset went out with the first exchange and not
  // after the delay for changes.
  expect(JSON.stringify(service.layout)).toContain('Evening show');
});

test('with 50 saved layouts there is no room for another, and all of them stay', async () => {
  const workspace = await start({ storage: createStorage() });
  // The clock stands still during the loop, yet each preset gets a later date than the last,
  // because nextDate goes one beyond all saved times. The 51st call returns before it adds
  // anything.
  for (let number = 1; number <= 51; number += 1) workspace.saveUserPreset(`Layout ${number}`);
  expect(presetNames(workspace)).toHaveLength(50);
  expect(presetNames(workspace)).toContain('Layout 1');
});

test('after a failed load, a drag does not overwrite the layout of another computer', async () => {
  const service = createService();
  const other = await start({ service });
  other.saveUserPreset('Theirs');
  await settle();

  service.isReadable = false;
  const workspace = await start({ service });
  // Makes the coming edit newer than the layout on the service, so that nothing but the failed
  // load holds it back.
  vi.setSystemTime(9000);
  workspace.removePanel('chat');
  await settle();
  expect(JSON.stringify(service.layout)).toContain('Theirs');

  service.isReadable = true;
  // This change starts another exchange, which can now read and merge. The weights are kept as
  // shares of their sum: 1, 2, 1 of 4 gives 0.25, 0.5, 0.25.
  workspace.resizeSplit('balanced-root', [1, 2, 1]);
  await settle();
  expect(presetNames(workspace)).toEqual(['Theirs']);
  expect(JSON.stringify(service.layout)).toContain('Theirs');
  // Nothing else is changed after the drag.
  expect(shown(workspace).tree).toMatchObject({ weights: [0.25, 0.5, 0.25] });
});

test('a layout that was saved with a future date can still be changed', async () => {
  const service = createService();
  vi.setSystemTime(9_000_000);
  const ahead = await start({ service });
  ahead.removePanel('chat');
  await settle();
  // The clock now lies far behind the saved date of 9,000,010. The next edit is therefore dated
  // 9,000,011 and not 2010, or the saved layout would win over it.
  vi.setSystemTime(2000);
  const workspace = await start({ service });
  workspace.togglePanel('chat');
  await settle();
  for (const seen of [workspace, await start({ service })]) expect(layoutPanelIds(shown(seen).tree)).toContain('chat');
});

test('a copy restored from a backup deletes nothing', async () => {
  const storage = createStorage();
  const service = createService();
  const workspace = await start({ storage, service });
  // Dated 500, before the save below. The preset is known to have been on the service, so its
  // absence from this copy would look like a deletion if the ids alone counted.
  const before = { layout: { schemaVersion: 2, accounts: {} }, writtenAt: new Date(500).toISOString() };
  workspace.saveUserPreset('Mine');
  await settle();
  Object.assign(service, before);
  expect(presetNames(await start({ storage, service }))).toEqual(['Mine']);
});

// Version 2 is the one written here, so unusable content under it may be replaced. Version 3 is
// not, and saving over it would destroy what a later Studio has stored.
test.each([
  { name: 'a broken copy is replaced', layout: { schemaVersion: 2, accounts: 'none' }, saves: 1 },
  { name: 'the copy of a later Studio is left alone', layout: { schemaVersion: 3, accounts: {} }, saves: 0 },
])('$name, and the layout in use stays', async ({ layout, saves }) => {
  const service = Object.assign(createService(), { layout });
  const workspace = await start({ service });
  workspace.removePanel('chat');
  await settle();
  expect(layoutPanelIds(shown(workspace).tree)).not.toContain('chat');
  expect(service.saves).toBe(saves);
});

test('each arrangement of displays keeps its layout', async () => {
  const display = (id: string, x: number) => {
    const bounds = { x, y: 0, width: 1920, height: 1080 };
    return { id, label: id, bounds, workArea: bounds, scaleFactor: 1, rotation: 0, internal: false, primary: x === 0 };
  };
  const one = [display('a', 0)];
  const two = [display('a', 0), display('b', 1920)];
  // Replaced by the workspace's own listener once it subscribes. From then on, a call plays a
  // change of displays.
  let plug = (_registry: StudioWindowRegistry): void => {};
  const windows = {
    listDisplays: async () => ({ ok: true, displays: one }) as const,
    onRegistryChanged: (listener: typeof plug) => {
      plug = listener;
      return () => {};
    },
  };
  const workspace = await start({ bridge: { windows } });
  workspace.removePanel('chat');
  plug({ windows: [], displays: two });
  // The second arrangement has no layout of its own yet and begins with the one in use.
  expect(layoutPanelIds(shown(workspace).tree)).not.toContain('chat');
  workspace.togglePanel('chat');
  workspace.beginCustomize();
  // The layout for two displays is saved before the switch. Otherwise the chat panel just added
  // would be missing when they return.
  plug({ windows: [], displays: one });
  expect(layoutPanelIds(shown(workspace).tree)).not.toContain('chat');
  expect(workspace.state.getState().customizing).toBe(false);
  plug({ windows: [], displays: two });
  expect(layoutPanelIds(shown(workspace).tree)).toContain('chat');
});

test('nothing is saved while nobody is signed in', async () => {
  const storage = createStorage();
  const service = createService();
  const workspace = await start({ userId: '', storage, service });
  workspace.removePanel('chat');
  workspace.saveUserPreset('Mine');
  await settle();
  expect(layoutPanelIds(shown(workspace).tree)).not.toContain('chat');
  // Edits still show on screen, but they reach neither the storage nor the service, and saving a
  // preset has no effect.
  expect([storage.getItem('varnelo-workspace-layout-v2'), service.saves, presetNames(workspace)]).toEqual([
    null,
    0,
    [],
  ]);
});

test('a choice of tab keeps the preset, a change of the arrangement makes it custom', async () => {
  const workspace = await start();
  const state = () => workspace.state.getState();
  workspace.applyPreset({ ...shown(workspace), id: 'balanced' });
  // Folding a stack goes through adjust, which leaves the preset active. Floating a panel below
  // goes through rearrange, which clears it and gives the layout a new id and name.
  workspace.toggleCollapsed('balanced-chat');
  expect([state().activePresetId, shown(workspace).name]).toEqual(['balanced', 'Balanced']);
  workspace.floatPanel('chat');
  expect([state().activePresetId, shown(workspace).id, shown(workspace).name]).toEqual([
    null,
    'custom-1010',
    'Custom workspace',
  ]);
  expect(shown(workspace).floating.chat).toEqual({ x: 0.08, y: 0.08, width: 0.32, height: 0.46 });
  workspace.dockPanel('chat', 'balanced-audio');
  expect(shown(workspace).floating).toEqual({});
  expect(layoutStacks(shown(workspace).tree).find(({ id }) => id === 'balanced-audio')?.panels).toEqual([
    'audio',
    'chat',
  ]);
});

test('monitors stay, and deleting the preset in use leaves the picture', async () => {
  const workspace = await start();
  // Both monitors are required panels, so neither hiding nor floating may take them out of the
  // tree.
  for (const panel of ['preview', 'program'] as const) workspace.togglePanel(panel);
  workspace.floatPanel('preview');
  expect(layoutPanelIds(shown(workspace).tree)).toContain('preview');
  workspace.saveUserPreset('  Café Talk!  ');
  const preset = shown(workspace);
  // The time also shows that the refused edits above changed nothing. A real edit at 1010 would
  // have moved this date on to 1011.
  expect(preset.id).toBe('user-cafe-talk-1010');
  workspace.deleteUserPreset(preset.id);
  expect([presetNames(workspace), workspace.state.getState().activePresetId]).toEqual([[], null]);
  // Deleting clears only the link to the preset; the layout on screen keeps even its id and name.
  expect(shown(workspace)).toEqual(preset);
});

test('no panel is lost when a tree becomes too deep', async () => {
  const workspace = await start({ remoteContributionInvites: true });
  // Neither panel is shown at the start, so toggling adds them. The guest room also needs the
  // invitation flag set above, or the call would be ignored.
  for (const panelId of ['audience', 'guest-room'] as const) workspace.togglePanel(panelId);
  const panels = layoutPanelIds(shown(workspace).tree);
  // Puts each panel beside or below the one before it.
  for (const [index, panelId] of panels.entries()) {
    // Looked up anew in each round, since every move can change the stacks. The first panel has no
    // predecessor and is placed against its own stack.
    const before = layoutStacks(shown(workspace).tree).find((stack) =>
      stack.panels.includes(panels[index - 1] ?? panelId),
    );
    workspace.movePanel({ panelId, toStackId: before?.id ?? '', edge: index % 2 ? 'right' : 'bottom' });
  }
  // Sorted on both sides, because the moves change the order and only the loss of a panel matters.
  expect(layoutPanelIds(shown(workspace).tree).sort()).toEqual(panels.sort());
});

test('layouts of an earlier version come after those of the service, and only once', async () => {
  const legacy = { studioScreenMode: 'studio', viewState: { chat: { visible: true } } };
  // Builds a fresh storage on each call, so that the import for one account cannot affect the
  // other.
  const former = () => {
    const storage = createStorage();
    storage.setItem('varnelo-desktop-studio-layout-v2', JSON.stringify(legacy));
    storage.setItem('varnelo-desktop-layout-presets-v1', JSON.stringify([{ name: 'Old talk', payload: legacy }]));
    return storage;
  };
  const service = createService();
  const elsewhere = await start({ service });
  elsewhere.removePanel('audio');
  await settle();

  // An import at this time would be dated later than the layout from elsewhere and would win if it
  // ran before the service had answered.
  vi.setSystemTime(9000);
  const workspace = await start({ storage: former(), service });
  expect(shown(workspace)).toEqual(shown(elsewhere));
  expect(presetNames(workspace)).toEqual(['Old talk']);

  const storage = former();
  // This service holds nothing, so the imported layout is the only one and appears on screen.
  const alone = await start({ userId: 'tomas', storage, service: createService() });
  expect([shown(alone).name, layoutPanelIds(shown(alone).tree)]).toEqual([
    'Migrated desktop workspace',
    ['preview', 'program', 'chat'],
  ]);
  alone.deleteUserPreset(alone.state.getState().userPresets[0]?.id ?? '');
  // A restart with the same storage must not bring the deleted preset back through a second
  // import.
  expect(presetNames(await start({ userId: 'tomas', storage }))).toEqual([]);
});
