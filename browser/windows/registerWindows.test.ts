/*
 * Tests how the Studio keeps track of the windows it has opened, with fake pop-ups in place of
 * real ones. startStudio puts a fake `window` in place, registers the handlers on it and returns
 * the actions of both sides: opening, listing, joining and leaving. Each pop-up records the events
 * and sizes it receives, and the tests read these records.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StudioWindowRegistry } from '../../bridge/app/studioWindows';
import { mainWindowBridge } from '../../bridge/mainWindow';
import { createBridgeHandlers } from '../../host/ipc/bridgeHandlers';
import { createSignal, type Page } from '../../shell/index';
import { registerWindows } from './registerWindows';
import type { StudioPage } from './studioPage';

// With fake timers a test can let a second pass at once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A pop-up as its opener sees it. If it shows the browser's own error page, every access throws. */
const createPopup = (address: string) => {
  const page = { isLoaded: true, told: [] as string[], sizes: [] as { width: number; height: number }[] };
  const events = new EventTarget();
  for (const name of ['varnelo:studio-left', 'varnelo:studio-back'])
    events.addEventListener(name, () => page.told.push(name));
  const inside: Record<string, unknown> = {
    document: { title: 'Monitor', fullscreenElement: null },
    location: new URL(address, 'http://studio'),
    matchMedia: () => ({ matches: false }),
    dispatchEvent: (event: Event) => events.dispatchEvent(event),
    addEventListener: () => {},
    removeEventListener: () => {},
    // On a display at 200 %.
    devicePixelRatio: 2,
    innerWidth: 400,
    innerHeight: 300,
    outerWidth: 410,
    outerHeight: 330,
    resizeTo: (width: number, height: number) => void page.sizes.push({ width, height }),
  };
  // `closed` is answered before the check, because a browser lets an opener read it even on a page
  // of another origin. Everything else throws while the page is not loaded.
  const popup = new Proxy({} as Window, {
    get: (_window, name) => {
      if (name === 'closed') return false;
      if (!page.isLoaded) throw new DOMException('Blocked a frame.', 'SecurityError');
      return inside[String(name)];
    },
  });
  return { page, popup };
};

const startStudio = () => {
  const popups: ReturnType<typeof createPopup>[] = [];
  const open = (address: string) => {
    popups.push(createPopup(address));
    return popups.at(-1)?.popup;
  };
  const studio = { open } as unknown as StudioPage;
  // Must come before registerWindows, so that the function with which pop-ups join ends up on this
  // object, where join() looks for it.
  vi.stubGlobal('window', studio);
  const bridge = createBridgeHandlers(mainWindowBridge);
  const gone = createSignal<[reason: string]>();
  const mainWindow = { push: () => {}, onPageGone: gone.listen };
  registerWindows({ bridge, mainWindow, urls: { appVersion: '1.0.0' } });
  const call = (name: string, payload?: object) => bridge.call(`studio-window:${name}`, payload, {} as Page);
  return {
    popups,
    call,
    openWindow: (surface: string) => call('open', { surface, title: '', size: { width: 1, height: 1 } }),
    listed: async () => ((await call('list')) as StudioWindowRegistry).windows.map(({ surface }) => surface),
    // Passes the same version as the appVersion above, as a window of the running Studio would.
    join: ({ popup }: ReturnType<typeof createPopup>) => studio.varneloJoinStudio?.(popup, '1.0.0'),
    leave: () => gone.emit('pagehide'),
  };
};

test('a window whose page could not be loaded does not affect the others', async () => {
  const { popups, openWindow, listed, join, leave } = startStudio();
  await openWindow('preview');
  await openWindow('program');
  const [broken, monitor] = popups;
  if (!broken || !monitor) throw new Error('Two were opened.');
  // Both windows are open at this point. From here on, reading anything but `closed` from the
  // first one throws.
  broken.page.isLoaded = false;
  expect(await listed()).toEqual(['program']);
  // Gives timed work a chance to meet the broken window before the Studio leaves.
  vi.advanceTimersByTime(1000);
  leave();
  expect(monitor.page.told).toEqual(['varnelo:studio-left']);

  // The operator loads it again when the network is back.
  broken.page.isLoaded = true;
  join(broken);
  // The window that joined again comes last, although it was opened first.
  expect(await listed()).toEqual(['program', 'preview']);
});

test('a monitor that was reloaded too early shows the production once there is one', async () => {
  const { popups, openWindow, join } = startStudio();
  await openWindow('program');
  const [monitor] = popups;
  if (!monitor) throw new Error('One was opened.');
  expect(join(monitor)).toBe(true);
  // The window is told at once, without the Studio having left before.
  expect(monitor.page.told).toEqual(['varnelo:studio-back']);
});

test('a window gets its size in pixels of the display, not of its page', async () => {
  const { popups, call, openWindow } = startStudio();
  const { window } = (await openWindow('program')) as { window: { windowId: string } };
  await call('set-presentation', { windowId: window.windowId, bounds: { width: 2160, height: 1280 } });
  // At a ratio of 2, the 2160 × 1280 display pixels are 1080 × 640 in the page. The window's frame
  // adds 410 - 400 = 10 to the width and 330 - 300 = 30 to the height, because resizeTo takes
  // outer sizes. The result is 1090 × 670.
  expect(popups[0]?.page.sizes).toEqual([{ width: 1080 + 10, height: 640 + 30 }]);
});
