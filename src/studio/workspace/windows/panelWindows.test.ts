import { afterEach, expect, test, vi } from 'vitest';
import type { StudioWindowRegistry } from '../../../../bridge/app/studioWindows';
import { createStore } from '../../runtime';
import { layoutPanelIds } from '../layout/layoutModel';
import { createWorkspaceLayout } from '../layout/workspaceLayout';
import { createPanelWindows } from './panelWindows';

// Each test stubs the global `window`, so it is restored before the next one.
afterEach(() => vi.unstubAllGlobals());

/**
 * The display at x 0 is the primary one. In `two`, the second starts at 1920, just where the first
 * ends.
 */
const display = (id: string, x: number) => {
  const bounds = { x, y: 0, width: 1920, height: 1080 };
  return { id, label: id, bounds, workArea: bounds, scaleFactor: 1, rotation: 0, internal: false, primary: x === 0 };
};
const one = [display('a', 0)];
const two = [display('a', 0), display('b', 1920)];

/**
 * Storage returns nothing and drops what is written, so each layout begins without a saved state
 * and tests cannot affect one another.
 */
const layoutOn = (windows: Parameters<typeof createWorkspaceLayout>[0]['bridge']['windows']) =>
  createWorkspaceLayout({
    userId: 'ines',
    token: () => '',
    remoteContributionInvites: false,
    storage: { getItem: () => null, setItem: () => {} },
    page: {
      innerWidth: 1440,
      innerHeight: 900,
      devicePixelRatio: 1,
      screen: { width: 1440, height: 900, availWidth: 1440, availHeight: 900 },
    },
    bridge: { windows },
  });

/** Opens a window for each panel that is not refused. */
const panelsOf = (layout: ReturnType<typeof layoutOn>, refused: ReadonlySet<string> = new Set()) => {
  const registry = createStore<StudioWindowRegistry>({ windows: [], displays: one });
  const open = async (surface: string, _place?: object, { instanceKey = '' } = {}) => {
    if (refused.has(instanceKey)) return false;
    // The window takes the panel's id as its own id, which lets the tests pass a panel name such
    // as "audience" where a window id is expected.
    const window = { windowId: instanceKey, surface, instanceKey } as StudioWindowRegistry['windows'][number];
    // The window must be in the registry before `open` resolves. `floatPanel` changes the layout
    // right afterwards, and a floating panel without a window would be docked at once.
    registry.update((known) => ({ ...known, windows: [...known.windows, window] }));
    return true;
  };
  // `isStarted` has to be true, since panels without windows are not docked before that. The empty
  // host closes nothing, so tests remove windows from the registry themselves.
  const panels = createPanelWindows({ windows: { open, registry, isStarted: () => true }, layout, host: {} });
  return { panels, registry };
};

test('a panel stays in its window while a display is gone, and leaves it when the operator docks it', async () => {
  vi.stubGlobal('window', { varnelo: { runtime: { kind: 'desktop' }, windows: { open: () => {} } } });
  // Replaced by the listener that the layout registers, so the test can plug and unplug displays
  // by calling it.
  let plug = (_registry: StudioWindowRegistry): void => {};
  const bridge = {
    listDisplays: async () => ({ ok: true, displays: one }) as const,
    onRegistryChanged: (listener: typeof plug) => {
      plug = listener;
      return () => {};
    },
  };
  const layout = layoutOn(bridge);
  const guessed = layout.state.getState().displays;
  // The displays asked from the bridge arrive later and replace the first object. Waiting for the
  // new identity keeps that answer from landing amid the steps below.
  await vi.waitFor(() => expect(layout.state.getState().displays).not.toBe(guessed));
  const registry = createStore<StudioWindowRegistry>({ windows: [], displays: one });
  const close = vi.fn(async () => ({ ok: true }) as const);
  const open = async () => {
    const window = { windowId: 'sw_chat', surface: 'community-chat', instanceKey: 'chat' };
    registry.update((known) => ({ ...known, windows: [window as StudioWindowRegistry['windows'][number]] }));
    return true;
  };
  const panels = createPanelWindows({ windows: { open, registry, isStarted: () => true }, layout, host: { close } });
  const isFloating = () => 'chat' in layout.state.getState().layout.floating;

  layout.removePanel('audience');
  plug({ windows: [], displays: two });
  await panels.floatPanel('chat');
  // Only the layout hears of this; the registry still holds the chat window. The panel stops
  // floating because of the displays, so its window is not closed, and it floats again once the
  // second display returns.
  plug({ windows: [], displays: one });
  expect([isFloating(), close.mock.calls]).toEqual([false, []]);
  plug({ windows: [], displays: two });
  expect([isFloating(), close.mock.calls]).toEqual([true, []]);
  layout.dockPanel('chat');
  // Docking leaves the displays unchanged, so this time the window is closed, exactly once.
  expect(close.mock.calls).toEqual([['sw_chat']]);
});

test('undone changes bring back a panel’s window, and a hidden panel returns from its window to the dock', async () => {
  vi.stubGlobal('window', { varnelo: { runtime: { kind: 'desktop' }, windows: { open: () => {} } } });
  const layout = layoutOn({});
  const { panels, registry } = panelsOf(layout);
  await panels.floatPanel('chat');
  const opened = layout.state.getState().layout;
  layout.dockPanel('chat');
  // Plays the part of the host, which would have removed the closed window. Otherwise
  // `restoreLayout` would find it and open nothing.
  registry.update((known) => ({ ...known, windows: [] }));
  await panels.restoreLayout(opened, null);
  expect(Object.keys(layout.state.getState().layout.floating)).toEqual(['chat']);

  layout.removePanel('audience');
  // `popoutPanel` opens a window without making the panel float, so the hidden panel is in no part
  // of the layout until `returnToStudio` docks it.
  await panels.popoutPanel('audience');
  await panels.returnToStudio('audience');
  expect(layoutPanelIds(layout.state.getState().layout.tree)).toContain('audience');
});

test('a saved layout comes back with its windows, and a panel whose window is refused is docked', async () => {
  vi.stubGlobal('window', { varnelo: { runtime: { kind: 'desktop' }, windows: { open: () => {} } } });
  const layout = layoutOn({});
  const refused = new Set<string>();
  const { panels, registry } = panelsOf(layout, refused);
  const floating = () => Object.keys(layout.state.getState().layout.floating);
  await panels.floatPanel('chat');
  await panels.floatPanel('audience');
  const saved = layout.state.getState().layout;
  // Emptying the registry docks both panels through its subscription, while `saved` still lists
  // them as floating.
  registry.update((known) => ({ ...known, windows: [] }));
  expect(floating()).toEqual([]);
  refused.add('audience');
  // Opens the chat window, is refused for the audience, then applies the layout with both
  // floating. The audience has no window, so it is docked, leaving one floating panel and one
  // window.
  await panels.applyPreset(saved);
  expect([floating(), registry.getState().windows.map(({ windowId }) => windowId)]).toEqual([['chat'], ['chat']]);
});
