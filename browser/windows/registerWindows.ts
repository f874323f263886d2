import type { StudioWindowDescriptor, StudioWindowRequest, WindowPlacement } from '../../bridge/app/studioWindows';
import { expose } from '../../host/bridgeScripts/wholeBridge';
import type { Shared } from '../../host/shared';
import { STUDIO_IS_BACK, type StudioPage } from './studioPage';

const DEFAULT_KEY = 'default';
/** No event tells a page that one of its windows has closed. */
const LOOKS_EVERY_MS = 500;

/** The name by which the windows find the Studio's tab. */
const STUDIO_NAME = 'varnelo-studio';

const NOT_FOUND = { ok: false, code: 'WINDOW_NOT_FOUND', message: 'Studio window was not found.' } as const;
const MONITORS = ['program', 'preview'];
const blocked = (surface: string) => {
  const name = MONITORS.includes(surface) ? 'monitor window' : 'window';
  const message = `Your browser blocked the ${name}. Allow pop-ups for Studio and try again.`;
  return { ok: false as const, code: 'BLOCKED', message };
};

type Entry = Pick<StudioWindowRequest, 'surface' | 'title'> & {
  instanceKey: string;
  popup: Window;
  isLoading: boolean;
};

type Given = Pick<Shared, 'bridge'> & {
  mainWindow: Pick<Shared['mainWindow'], 'push' | 'onPageGone'>;
  urls: Pick<Shared['urls'], 'appVersion'>;
};

/** Events of a window after which the Studio's list of windows is out of date. */
const CHANGES = ['resize', 'fullscreenchange'];

/** If a page could not be loaded, the window shows the browser's own page, which does not allow access. */
const isReachable = ({ popup }: Entry): boolean => {
  try {
    return !popup.closed && popup.document !== null;
  } catch {
    return false;
  }
};

/** Also detects the browser's own full screen key. */
const isFullScreen = (popup: Window): boolean =>
  popup.document.fullscreenElement !== null || popup.matchMedia('(display-mode: fullscreen)').matches;

const describe = ([windowId, entry]: [string, Entry]): StudioWindowDescriptor => {
  const { popup, ...known } = entry;
  const { screenX: x, screenY: y, innerWidth: width, innerHeight: height } = popup;
  return {
    ...known,
    windowId,
    bounds: { x, y, width, height },
    displayId: '',
    alwaysOnTop: false,
    warning: '',
    mode: isFullScreen(popup) ? 'fullscreen' : 'windowed',
  };
};

/** The browser allows full screen only after a press in the same window. */
const present = async ({ popup }: Entry, { mode, bounds }: WindowPlacement): Promise<void> => {
  const { document } = popup;
  if (mode === 'fullscreen') await document.documentElement.requestFullscreen();
  else if (mode && document.fullscreenElement) await document.exitFullscreen();
  const { innerWidth, innerHeight, outerWidth, outerHeight, devicePixelRatio: scale } = popup;
  // Sizes come in pixels of the display.
  const { width = innerWidth * scale, height = innerHeight * scale } = bounds ?? {};
  if (bounds) popup.resizeTo(width / scale + outerWidth - innerWidth, height / scale + outerHeight - innerHeight);
};

/** Sends an event to the page in the window. */
const tell = (popup: Window, name: string) => popup.dispatchEvent(new Event(name));

/**
 * Opens the further windows as pop-ups of the Studio's page, so they share its process and show the running production.
 * The browser places them, and they stay open while that page reloads.
 */
export const registerWindows = ({ bridge, mainWindow, urls }: Given) => {
  const entries = new Map<string, Entry>();
  const open = () => [...entries].filter(([, entry]) => isReachable(entry));
  const registry = () => ({ windows: open().map(describe), displays: [] });
  const tellStudio = () => mainWindow.push(bridge.eventChannel('windows', 'onRegistryChanged'), registry());

  const pressedWindow = (): Window => {
    const popups = open().map(([, { popup }]) => popup);
    return popups.find((popup) => popup.document.hasFocus() && popup.navigator.userActivation.isActive) ?? window;
  };

  const follow = (windowId: string, entry: Entry) => {
    entries.set(windowId, entry);
    const timer = setInterval(() => {
      if (isReachable(entry)) return;
      clearInterval(timer);
      entries.delete(windowId);
      tellStudio();
    }, LOOKS_EVERY_MS);
  };

  bridge.answer('windows', 'open', ({ surface, title, size, instanceKey = DEFAULT_KEY, isFurther }) => {
    const known = open().find(([, entry]) => entry.surface === surface && entry.instanceKey === instanceKey);
    if (known && !isFurther) {
      known[1].popup.focus();
      return { ok: true as const, reused: true, window: describe(known) };
    }
    const windowId = `sw_${crypto.randomUUID()}`;
    const asked = new URLSearchParams({ surface, id: windowId, instanceKey });
    const popup = window.open(`/window.html?${asked}`, '_blank', `popup,width=${size.width},height=${size.height}`);
    if (!popup) return blocked(surface);
    const entry = { surface, title, instanceKey, popup, isLoading: true };
    follow(windowId, entry);
    return { ok: true as const, reused: false, window: describe([windowId, entry]) };
  });
  bridge.receive('windows', 'ready', ({ windowId }) => {
    const entry = entries.get(windowId);
    if (!entry) return;
    entry.isLoading = false;
    for (const change of CHANGES) entry.popup.addEventListener(change, tellStudio);
    tellStudio();
  });

  bridge.answer('windows', 'list', () => ({ ok: true as const, ...registry() }));
  bridge.answer('windows', 'setPresentation', async ({ windowId, ...placement }) => {
    const entry = entries.get(windowId);
    if (!entry) return NOT_FOUND;
    await present(entry, placement);
    return { ok: true as const, window: describe([windowId, entry]) };
  });
  bridge.answer('windows', 'focus', ({ windowId }) => {
    entries.get(windowId)?.popup.focus();
    return entries.has(windowId) ? { ok: true as const } : NOT_FOUND;
  });
  bridge.answer('windows', 'close', ({ windowId }) => {
    entries.get(windowId)?.popup.close();
    return entries.has(windowId) ? { ok: true as const } : NOT_FOUND;
  });
  bridge.receive('windows', 'closeAll', () => {
    for (const { popup } of entries.values()) popup.close();
  });

  window.name = STUDIO_NAME;
  bridge.answer('windows', 'focusOwner', () => {
    // A tab comes to the front only if the pressed window "opens" it again.
    pressedWindow().open('', STUDIO_NAME);
    return { ok: true as const };
  });

  mainWindow.onPageGone(() => {
    for (const [, { popup }] of open()) {
      // They would keep this whole page in memory for as long as the window is open.
      for (const change of CHANGES) popup.removeEventListener(change, tellStudio);
      tell(popup, 'varnelo:studio-left');
    }
  });
  const join: StudioPage['varneloJoinStudio'] = (popup, version) => {
    if (version !== urls.appVersion) return false;
    const { id = '', surface = '', instanceKey = '' } = Object.fromEntries(new URLSearchParams(popup.location.search));
    if (!entries.has(id)) follow(id, { surface, instanceKey, title: popup.document.title, popup, isLoading: true });
    // Tell a known window, too: it may have been reloaded before there was a production to show.
    tell(popup, 'varnelo:studio-back');
    return true;
  };
  expose('varneloJoinStudio', join);
  bridge.answer('windows', 'resume', () => {
    const everybody = new BroadcastChannel(STUDIO_IS_BACK);
    everybody.postMessage('');
    everybody.close();
    return { ok: true as const, ...registry() };
  });
  return {
    /** The window in which the operator has just pressed something. The browser allows many things only there. */
    pressedWindow,
  };
};
