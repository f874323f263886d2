import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import type { mainWindowBridge } from '../../bridge/mainWindow';
import type { OpenedStudioWindow, StudioWindowDescriptor, StudioWindowRequest } from '../../bridge/studioWindows';
import {
  createDeferred,
  type Displays,
  type StudioWindow,
  type StudioWindows,
  type WindowOptions,
} from '../../shell/index';
import type { WindowConfiguration } from '../bridgeScripts/configuration';
import type { BridgeHandlers } from '../ipc/bridgeHandlers';
import type { ProductionLog } from '../logging/productionLog';
import { BACKGROUND_COLOR, type MainWindow } from './mainWindow';
import { describeDisplays } from './studioDisplays';

const DEFAULT_KEY = 'default';
/** A window appears with its content, or without it after this time: then it says what is wrong. */
const DRAWN_WITHIN_MS = 3000;
const NOT_FOUND = { ok: false, code: 'WINDOW_NOT_FOUND', message: 'Studio window was not found.' } as const;

type Entry = { id: string; key: string; request: StudioWindowRequest; window: StudioWindow; drawn: () => void };

type Given = {
  bridge: BridgeHandlers<typeof mainWindowBridge>;
  openWindow: StudioWindows['open'];
  mainWindow: MainWindow;
  displays: Displays;
  origin: string;
  script: string;
  shortcuts: WindowConfiguration;
  log: ProductionLog;
};

/**
 * The windows that show a part of the Studio beside its main one. The Studio's page opens each of them, so they share
 * its process and show the running production; the host places them, remembers where they were, and closes them.
 */
export const registerStudioWindows = ({ bridge, mainWindow, displays, origin, log, ...given }: Given) => {
  const entries = new Map<string, Entry>();

  const describe = ({ id, request, window }: Entry): StudioWindowDescriptor => ({
    windowId: id,
    surface: request.surface,
    instanceKey: request.instanceKey ?? DEFAULT_KEY,
    title: request.title,
    bounds: window.bounds(),
    displayId: '',
    mode: window.isFullScreen() ? 'fullscreen' : 'windowed',
    alwaysOnTop: false,
    warning: '',
  });
  const list = () => [...entries.values()].map(describe);
  const tellStudio = () =>
    mainWindow.push(bridge.eventChannel('windows', 'onRegistryChanged'), {
      windows: list(),
      displays: describeDisplays(displays.list()),
    });

  const options = (request: StudioWindowRequest, opener: StudioWindow): WindowOptions => ({
    bounds: request.size,
    minimumSize: request.minimumSize,
    backgroundColor: BACKGROUND_COLOR,
    opener,
    origin,
    mayNavigate: () => false,
    bridge: { script: given.script, configuration: () => given.shortcuts, call: () => undefined, receive: () => {} },
  });

  const open = async (request: StudioWindowRequest, opener: StudioWindow): Promise<Entry> => {
    const key = `${request.surface}:${request.instanceKey ?? DEFAULT_KEY}`;
    const id = `sw_${randomUUID()}`;
    const window = given.openWindow(options(request, opener));
    const drawn = createDeferred();
    const entry: Entry = { id, key, request, window, drawn: drawn.resolve };
    entries.set(key, entry);
    window.onBoundsChanged(tellStudio);
    window.onClosed(() => {
      if (entries.get(key) === entry) entries.delete(key);
      tellStudio();
    });
    const asked = new URLSearchParams({ surface: request.surface, id });
    await window.page.load(`${origin}/window.html?${asked}`);
    await Promise.race([drawn.promise, sleep(DRAWN_WITHIN_MS, undefined, { ref: false })]);
    window.show();
    tellStudio();
    return entry;
  };

  bridge.answer('windows', 'listDisplays', () => ({ ok: true as const, displays: describeDisplays(displays.list()) }));
  bridge.answer('windows', 'list', () => ({ ok: true as const, windows: list() }));
  bridge.answer('windows', 'open', async (request): Promise<OpenedStudioWindow> => {
    const known = entries.get(`${request.surface}:${request.instanceKey ?? DEFAULT_KEY}`);
    if (known) {
      known.window.focus();
      return { ok: true, reused: true, window: describe(known) };
    }
    const opener = mainWindow.current();
    if (!opener) return { ok: false, code: 'OWNER_UNAVAILABLE', message: 'Studio is unavailable.' };
    try {
      return { ok: true, reused: false, window: describe(await open(request, opener)) };
    } catch (error) {
      log.error('app', `[studio-windows] load failed for ${request.surface}: ${(error as Error).message}`);
      return { ok: false, code: 'LOAD_FAILED', message: 'Detached window failed to load.' };
    }
  });
  const byId = (windowId: string) => [...entries.values()].find(({ id }) => id === windowId);
  bridge.answer('windows', 'focus', ({ windowId }) => {
    const entry = byId(windowId);
    if (!entry) return NOT_FOUND;
    entry.window.focus();
    return { ok: true as const };
  });
  bridge.answer('windows', 'close', ({ windowId }) => {
    const entry = byId(windowId);
    if (!entry) return NOT_FOUND;
    entry.window.destroy();
    return { ok: true as const };
  });
  bridge.receive('windows', 'ready', ({ windowId }) => byId(windowId)?.drawn());
  bridge.answer('windows', 'focusOwner', () => {
    mainWindow.focus();
    return { ok: true as const };
  });
  displays.onChanged(tellStudio);

  return {
    closeAll: () => {
      for (const { window } of entries.values()) window.destroy();
    },
  };
};
