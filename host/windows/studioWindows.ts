import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { OpenedStudioWindow, StudioWindowDescriptor, StudioWindowRequest } from '../../bridge/app/studioWindows';
import {
  BROWSER_ENDED,
  createDeferred,
  type Deferred,
  type StudioWindow,
  type StudioWindows,
  type WindowOptions,
} from '../../shell/index';
import type { WindowConfiguration } from '../bridgeScripts/configuration';
import type { Shared } from '../shared';
import { BACKGROUND_COLOR } from './mainWindow';
import { createPlacementStore } from './placementStore';
import { displayOf, keptInside, type PlacedWindow, placeWindow } from './windowPlacement';
import { createWindowPlaces, type StandingWindow } from './windowPlaces';

const PLACES_FILE = 'varnelo-studio-windows-v1.json';
const DEFAULT_KEY = 'default';
/**
 * A new window is shown when its content has been drawn, or at the latest after this time. It then shows what is wrong.
 */
const DRAWN_WITHIN_MS = 3000;
/** While a window is being dragged, changes are reported only this often. */
const TELL_AFTER_MS = 50;
const CASCADE = 32;

const NOT_FOUND = { ok: false, code: 'WINDOW_NOT_FOUND', message: 'Studio window was not found.' } as const;
const OPENED_ELSEWHERE =
  'The previously selected display is unavailable. This window was placed on the primary display.';

type Entry = StandingWindow & {
  id: string;
  /** Identifies the window by its surface and instance. */
  key: string;
  /** The page's original request. In `request`, the sizes are in display pixels. */
  asked: StudioWindowRequest;
  request: StudioWindowRequest;
  drawn: Deferred<void>;
  isLoading: boolean;
  /** The page that opened this window is gone. */
  isLost?: boolean;
};

/** Converts page pixels to display pixels. */
const onDisplay = ({ width, height }: StudioWindowRequest['size'], scale: number) => ({
  width: Math.round(width * scale),
  height: Math.round(height * scale),
});

/** The values that a window takes over from the one that it replaces. */
type Replaced = Pick<Entry, 'home' | 'warning'>;

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'displays' | 'profileFolder' | 'origin' | 'log'> & {
  openWindow: StudioWindows['open'];
  script: string;
  shortcuts: WindowConfiguration;
};

/**
 * Manages the windows that show a part of the Studio beside the main window. The Studio's page opens each of them, so
 * they share its process and show the running production. The host positions them, remembers their positions, and
 * closes them.
 */
export const registerStudioWindows = ({ bridge, mainWindow, displays, origin, log, ...given }: Given) => {
  const warn = (message: string) => log.warn('app', `[studio-windows] ${message}`);
  const places = createPlacementStore(join(given.profileFolder, PLACES_FILE), warn);
  const entries = new Map<string, Entry>();
  let isTelling = false;

  const describe = ({ id, request, window, warning, place, isLoading }: Entry): StudioWindowDescriptor => ({
    windowId: id,
    surface: request.surface,
    instanceKey: request.instanceKey ?? DEFAULT_KEY,
    title: request.title,
    bounds: window.bounds(),
    displayId: displayOf(present(), window.bounds())?.id ?? '',
    mode: modeOf({ window, place }),
    alwaysOnTop: place.alwaysOnTop,
    isLoading,
    warning,
  });
  const list = () => [...entries.values()].map(describe);
  const tellStudio = () => {
    if (isTelling) return;
    isTelling = true;
    setTimeout(() => {
      isTelling = false;
      mainWindow.push(bridge.eventChannel('windows', 'onRegistryChanged'), { windows: list(), displays: present() });
    }, TELL_AFTER_MS);
  };

  const { present, modeOf, follow, moved, leave, change } = createWindowPlaces({
    displays,
    places,
    windows: () => entries.values(),
    onChanged: tellStudio,
  });

  const options = ({ minimumSize }: StudioWindowRequest, { bounds }: PlacedWindow, opener: StudioWindow) =>
    ({
      bounds,
      minimumSize,
      backgroundColor: BACKGROUND_COLOR,
      opener,
      origin,
      mayNavigate: () => false,
      bridge: { script: given.script, configuration: () => given.shortcuts, call: () => undefined, receive: () => {} },
    }) satisfies WindowOptions;

  const open = async (asked: StudioWindowRequest, opener: StudioWindow, replaced?: Replaced): Promise<Entry> => {
    const scale = opener.scale();
    const request = {
      ...asked,
      size: onDisplay(asked.size, scale),
      minimumSize: onDisplay(asked.minimumSize, scale),
    };
    const { surface, instanceKey = DEFAULT_KEY, isFurther, placement } = request;
    const id = `sw_${randomUUID()}`;
    const placeKey = `${surface}:${instanceKey}`;
    const remembered = places.get(placeKey);
    const known = present();
    const { home, ...place } = placeWindow({
      ...request,
      displays: known,
      remembered,
      requested: placement,
    });
    // Windows that share a position are shifted, so that they do not hide each other.
    const fellows = [...entries.values()].filter((entry) => entry.placeKey === placeKey).length;
    const display = known.find((each) => each.id === place.displayId);
    const { x, y } = place.bounds;
    if (isFurther && display)
      place.bounds = keptInside(
        display,
        { ...place.bounds, x: x + fellows * CASCADE, y: y + fellows * CASCADE },
        request.minimumSize,
      );
    const window = given.openWindow(options(asked, place, opener));
    window.setFullScreen(place.mode === 'fullscreen');
    window.setAlwaysOnTop(place.alwaysOnTop);
    const entry: Entry = {
      id,
      key: isFurther ? `${placeKey}:${id}` : placeKey,
      placeKey,
      asked,
      request,
      window,
      place,
      warning: replaced?.warning || (home ? OPENED_ELSEWHERE : ''),
      home: replaced?.home ?? home,
      drawn: createDeferred(),
      isLoading: true,
    };
    entries.set(entry.key, entry);
    window.onBoundsChanged(() => follow(entry));
    window.onClosed(() => {
      leave(entry);
      if (entries.get(entry.key) === entry) entries.delete(entry.key);
      tellStudio();
    });
    try {
      await window.page.load(`${origin}/window.html?${new URLSearchParams({ surface, id })}`);
      await Promise.race([entry.drawn.promise, sleep(DRAWN_WITHIN_MS, undefined, { ref: false })]);
    } catch (error) {
      window.destroy();
      throw error;
    }
    entry.isLoading = false;
    window.show({ isQuiet: replaced !== undefined });
    moved(entry);
    return entry;
  };

  const byId = (windowId: string) => [...entries.values()].find(({ id }) => id === windowId);

  bridge.answer('windows', 'listDisplays', () => ({ ok: true as const, displays: present() }));
  bridge.answer('windows', 'list', () => ({ ok: true as const, windows: list(), displays: present() }));
  bridge.answer('windows', 'open', async (request): Promise<OpenedStudioWindow> => {
    const known = !request.isFurther && entries.get(`${request.surface}:${request.instanceKey ?? DEFAULT_KEY}`);
    if (known) {
      if (Object.keys(request.placement ?? {}).length > 0) await change(known, request.placement ?? {});
      if (known.window.isMinimized()) known.window.restore();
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
  bridge.answer('windows', 'setPresentation', async ({ windowId, ...placement }) => {
    const entry = byId(windowId);
    if (!entry) return NOT_FOUND;
    await change(entry, placement);
    return { ok: true as const, window: describe(entry) };
  });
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
  bridge.receive('windows', 'ready', ({ windowId }) => byId(windowId)?.drawn.resolve());
  bridge.answer('windows', 'focusOwner', () => {
    mainWindow.focus();
    return { ok: true as const };
  });

  const closeAll = () => {
    for (const { window } of [...entries.values()]) window.destroy();
  };
  bridge.receive('windows', 'closeAll', closeAll);

  /** The production that these windows showed is gone. They say so until there is a new one. */
  const loseProduction = () => {
    for (const entry of entries.values()) {
      if (entry.isLost) continue;
      entry.isLost = true;
      entry.window.page.reload().catch(() => {});
    }
  };
  mainWindow.onPageGone((reason) => {
    if (reason !== BROWSER_ENDED) return loseProduction();
    // These windows have gone with the browser. Reloading their pages would open them in the new browser.
    for (const entry of entries.values()) entry.isLost = true;
  });
  mainWindow.onPageNavigated(loseProduction);

  /**
   * Opens a new window in place of one that has lost the production. The old one may no longer share a process with the
   * Studio's page.
   */
  const replace = async ({ key, asked, place, home, warning, window }: Entry, opener: StudioWindow) => {
    entries.delete(key);
    await open({ ...asked, placement: place }, opener, { home, warning }).finally(window.destroy);
  };
  bridge.answer('windows', 'resume', () => {
    const opener = mainWindow.current();
    for (const entry of opener ? [...entries.values()].filter(({ isLost }) => isLost) : [])
      replace(entry, opener as StudioWindow).catch((error) =>
        warn(`${entry.request.surface} is lost: ${error.message}`),
      );
    return { ok: true as const, windows: list(), displays: present() };
  });
  const dispose = () => {
    closeAll();
    places.flush();
  };
  return { releases: { studioWindows: dispose }, dispose };
};
