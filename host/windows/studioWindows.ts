import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type {
  OpenedStudioWindow,
  StudioWindowDescriptor,
  StudioWindowRequest,
  WindowPlacement,
} from '../../bridge/studioWindows';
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
import { moveWindow } from './moveWindow';
import { createPlacementStore } from './placementStore';
import { describeDisplays } from './studioDisplays';
import { centredIn, displayOf, keptInside, type PlacedWindow, placeWindow, primaryOf } from './windowPlacement';

const PLACES_FILE = 'varnelo-studio-windows-v1.json';
/** Browser and window manager hear of a new display as well, and squeeze what they find beyond the old ones. */
const DISPLAY_SETTLES_AFTER_MS = 1000;
const DEFAULT_KEY = 'default';
/** A window appears with its content, or without it after this time: then it says what is wrong. */
const DRAWN_WITHIN_MS = 3000;
/** So long after its last move a window has been left there. A display that goes is reported before. */
const SETTLES_AFTER_MS = 300;
/** What happens many times a second while a window is dragged is told once. */
const TELL_AFTER_MS = 50;
const CASCADE = 32;

const NOT_FOUND = { ok: false, code: 'WINDOW_NOT_FOUND', message: 'Studio window was not found.' } as const;
const WARNINGS = {
  openedElsewhere: 'The previously selected display is unavailable. This window was placed on the primary display.',
  movedElsewhere: 'The selected display is no longer available. This window was moved to the primary display.',
  unplugged: 'A display was disconnected. This window was moved to the primary display.',
};

type Entry = {
  id: string;
  /** One window for each surface and instance. */
  key: string;
  /** Under which its place is remembered. */
  placeKey: string;
  request: StudioWindowRequest;
  window: StudioWindow;
  /** Where it was left. */
  place: PlacedWindow;
  /** Where it goes back to when its display returns. */
  home?: PlacedWindow | undefined;
  warning: string;
  drawn: Deferred<void>;
  isMinimized?: boolean;
  isLoading: boolean;
  /** The page that had opened it is gone. */
  isLost?: boolean;
  settling?: NodeJS.Timeout | undefined;
};

/** What a window takes over from the one in whose place it opens. */
type Replaced = Pick<Entry, 'home' | 'warning'>;

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'displays' | 'profileFolder' | 'origin' | 'log'> & {
  openWindow: StudioWindows['open'];
  script: string;
  shortcuts: WindowConfiguration;
};

/**
 * The windows that show a part of the Studio beside its main one. The Studio's page opens each of them, so they share
 * its process and show the running production; the host places them, remembers where they were, and closes them.
 */
export const registerStudioWindows = ({ bridge, mainWindow, displays, origin, log, ...given }: Given) => {
  const warn = (message: string) => log.warn('app', `[studio-windows] ${message}`);
  const places = createPlacementStore(join(given.profileFolder, PLACES_FILE), warn);
  const entries = new Map<string, Entry>();
  let isTelling = false;

  const present = () => describeDisplays(displays.list());

  /** Minimising says nothing about how a window stands when it comes back. */
  const modeOf = ({ window, place }: Pick<Entry, 'window' | 'place'>) => {
    if (window.isMinimized()) return place.mode;
    return window.isFullScreen() ? 'fullscreen' : 'windowed';
  };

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

  const settle = (entry: Entry) => {
    clearTimeout(entry.settling);
    entry.settling = undefined;
    const { window, home } = entry;
    const bounds = window.normalBounds();
    const displayId = displayOf(present(), window.bounds())?.id ?? '';
    const mode = modeOf(entry);
    const isWhereItWasPut = Math.abs(bounds.x - entry.place.bounds.x) + Math.abs(bounds.y - entry.place.bounds.y) < 64;
    // A place that the operator has not chosen is none to come back to.
    if (home && isWhereItWasPut) return;
    entry.place = { displayId, bounds, mode, alwaysOnTop: entry.place.alwaysOnTop };
    places.set(entry.placeKey, entry.place);
  };
  const moved = (entry: Entry) => {
    tellStudio();
    clearTimeout(entry.settling);
    entry.settling = setTimeout(settle, SETTLES_AFTER_MS, entry);
  };

  const put = async (entry: Entry, place: PlacedWindow) => {
    // Where it stands on its way there is nobody's choice.
    clearTimeout(entry.settling);
    entry.settling = undefined;
    entry.place = place;
    // One that is minimised cannot be moved; it goes there when it comes back.
    if (!entry.isMinimized) await moveWindow(entry.window, place);
  };
  const follow = (entry: Entry) => {
    const { window, isMinimized, place } = entry;
    entry.isMinimized = window.isMinimized();
    if (entry.isMinimized) {
      if (entry.settling) settle(entry);
      return tellStudio();
    }
    if (isMinimized) put(entry, place);
    moved(entry);
  };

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

  const open = async (request: StudioWindowRequest, opener: StudioWindow, replaced?: Replaced): Promise<Entry> => {
    const { surface, instanceKey = DEFAULT_KEY, isFurther, placement } = request;
    const id = `sw_${randomUUID()}`;
    const placeKey = `${surface}:${instanceKey}`;
    const remembered = places.get(placeKey);
    const known = present();
    const { isDisplayMissing, ...place } = placeWindow({
      ...request,
      displays: known,
      remembered,
      requested: placement,
    });
    // Several that share a place would hide each other.
    const fellows = [...entries.values()].filter((entry) => entry.placeKey === placeKey).length;
    const display = known.find((each) => each.id === place.displayId);
    const { x, y } = place.bounds;
    if (isFurther && display)
      place.bounds = keptInside(
        display,
        { ...place.bounds, x: x + fellows * CASCADE, y: y + fellows * CASCADE },
        request.minimumSize,
      );
    const window = given.openWindow(options(request, place, opener));
    window.setFullScreen(place.mode === 'fullscreen');
    window.setAlwaysOnTop(place.alwaysOnTop);
    const entry: Entry = {
      id,
      key: isFurther ? `${placeKey}:${id}` : placeKey,
      placeKey,
      request,
      window,
      place,
      warning: replaced?.warning ?? (isDisplayMissing ? WARNINGS.openedElsewhere : ''),
      home: replaced?.home,
      drawn: createDeferred(),
      isLoading: true,
    };
    entries.set(entry.key, entry);
    window.onBoundsChanged(() => follow(entry));
    window.onClosed(() => {
      if (entry.settling) settle(entry);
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

  /** What the operator has chosen for a window that is open. */
  const change = async (entry: Entry, { displayId, bounds, mode, alwaysOnTop }: WindowPlacement) => {
    const { window, request } = entry;
    const now = window.normalBounds();
    const known = present();
    const found =
      displayId === undefined ? displayOf(known, window.bounds()) : known.find(({ id }) => id === displayId);
    const display = found ?? primaryOf(known);
    const isMoved = bounds !== undefined || displayId !== undefined;
    const wanted = bounds || !display ? { ...now, ...bounds } : centredIn(display, now);
    entry.home = undefined;
    entry.warning = found ? '' : WARNINGS.movedElsewhere;
    if (alwaysOnTop !== undefined) window.setAlwaysOnTop(alwaysOnTop);
    await put(entry, {
      displayId: display?.id ?? '',
      bounds: isMoved && display ? keptInside(display, wanted, request.minimumSize) : now,
      mode: mode ?? modeOf(entry),
      alwaysOnTop: alwaysOnTop ?? entry.place.alwaysOnTop,
    });
    moved(entry);
  };

  const bringHome = (entry: Entry) => {
    const { home, request } = entry;
    const display = home && present().find(({ id }) => id === home.displayId);
    if (!home || !display) return;
    Object.assign(entry, { home: undefined, warning: '' });
    put(entry, { ...home, bounds: keptInside(display, home.bounds, request.minimumSize) });
    tellStudio();
  };
  const followDisplays = () => {
    const known = present();
    const primary = primaryOf(known);
    for (const entry of entries.values()) {
      const { place, home, request } = entry;
      if (home && known.some(({ id }) => id === home.displayId)) {
        setTimeout(bringHome, DISPLAY_SETTLES_AFTER_MS, entry);
      } else if (!home && primary && place.displayId && !known.some(({ id }) => id === place.displayId)) {
        // The window manager may have moved it already, and over everything else if it filled its display.
        Object.assign(entry, { home: place, warning: WARNINGS.unplugged });
        const bounds = keptInside(primary, place.bounds, request.minimumSize);
        put(entry, { ...place, displayId: primary.id, bounds, mode: 'windowed' });
      }
    }
    tellStudio();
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

  /** The production that they showed is gone: until there is one again, they say so. */
  const loseProduction = () => {
    for (const entry of entries.values()) {
      if (entry.isLost) continue;
      entry.isLost = true;
      entry.window.page.reload().catch(() => {});
    }
  };
  mainWindow.onPageGone((reason) => {
    if (reason !== BROWSER_ENDED) return loseProduction();
    // They went with the browser, and loading a page would open them in the next one.
    for (const entry of entries.values()) entry.isLost = true;
  });
  mainWindow.onPageNavigated(loseProduction);

  /** A new window in the place of one that has lost the production: the browser may have parted the two for good. */
  const replace = async ({ key, request, place, home, warning, window }: Entry, opener: StudioWindow) => {
    entries.delete(key);
    await open({ ...request, placement: place }, opener, { home, warning }).finally(window.destroy);
  };
  bridge.answer('windows', 'resume', () => {
    const opener = mainWindow.current();
    for (const entry of opener ? [...entries.values()].filter(({ isLost }) => isLost) : [])
      replace(entry, opener as StudioWindow).catch((error) =>
        warn(`${entry.request.surface} is lost: ${error.message}`),
      );
    return { ok: true as const, windows: list(), displays: present() };
  });
  displays.onChanged(followDisplays);

  const dispose = () => {
    closeAll();
    places.flush();
  };
  return { releases: { studioWindows: dispose }, dispose };
};
