import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { killGroup } from '../chromium/browser';
import { createDevtools, type DevtoolsEvent } from '../chromium/devtools';
import { findChromium } from '../chromium/findChromium.mjs';
import { quietSwitches, switchesOfEnvironment } from '../chromium/program';
import type { PageSize } from './messages';

/** One page of the browser. */
export type Tab = {
  /** Also the id of the page's main frame. */
  id: string;
  send: <Answer = unknown>(method: string, params?: object) => Promise<Answer>;
  close: () => void;
};
type TabListener = {
  onEvent: (event: DevtoolsEvent) => void;
  onCrashed: (reason: string) => void;
};

const SWITCHES = [
  '--headless=new',
  '--remote-debugging-pipe',
  '--no-startup-window',
  '--test-type',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  // Without this, each window would open two more pages for the address bar's suggestions.
  '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
];
/**
 * The shell process outlives the browser, so it removes the folder even after this process was killed. The browser's
 * helpers may still write there for a moment.
 */
const CLEANED_UP = '"$@"; rm -rf "$0" || { sleep 1; rm -rf "$0"; }';
/**
 * Only a hanging browser needs this long. It is then killed, together with the shell that would have removed the
 * folder.
 */
const PATIENCE_AT_END_MS = 10_000;

/**
 * Starts a second Chromium without a window. Its pages share one context that stores nothing and has no permissions.
 */
export const startHiddenBrowser = async (ended: () => void) => {
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-web-pages-'));
  const given = [findChromium(), `--user-data-dir=${folder}`, ...quietSwitches(), ...SWITCHES];
  const child = spawn('/bin/sh', ['-c', CLEANED_UP, folder, ...given, ...switchesOfEnvironment()], {
    detached: true,
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Marks the sound of web pages as that of another program, for the system's mixer and for the Studio.
    env: { ...process.env, TMPDIR: folder, PULSE_PROP: 'application.id=varnelo-web-pages' },
  });
  const devtools = createDevtools(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const over = new Promise<void>((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
  over.then(ended);

  const tabs = new Map<string, { sessionId: string } & TabListener>();
  let lastOpening: Promise<unknown> = Promise.resolve();

  const { browserContextId } = await devtools.send<{ browserContextId: string }>('Target.createBrowserContext');
  await Promise.all([
    // Whatever is not in this list is denied. Without the call, a page would wait for an answer that nobody can give.
    devtools.send('Browser.grantPermissions', { permissions: [], browserContextId }),
    devtools.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId }),
    devtools.send('Target.setDiscoverTargets', { discover: true }),
  ]);

  const closeTab = (targetId: string) => {
    tabs.delete(targetId);
    devtools.send('Target.closeTarget', { targetId }).catch(() => {});
  };
  const closeStranger = async ({ targetId, type }: { targetId: string; type: string }) => {
    await lastOpening;
    if (type === 'page' && !tabs.has(targetId)) closeTab(targetId);
  };
  devtools.onEvent((event) => {
    const { method, params, sessionId } = event;
    if (method === 'Target.targetCreated') void closeStranger(params.targetInfo as { targetId: string; type: string });
    else if (method === 'Target.targetCrashed') tabs.get(String(params.targetId))?.onCrashed(String(params.status));
    else for (const tab of tabs.values()) if (tab.sessionId === sessionId) tab.onEvent(event);
  });

  const openTab = async ({ width, height }: PageSize, listener: TabListener): Promise<Tab> => {
    // In a new window, because only the front page of a window is painted.
    const { targetId } = await devtools.send<{ targetId: string }>('Target.createTarget', {
      url: 'about:blank',
      browserContextId,
      newWindow: true,
      width,
      height,
    });
    const { sessionId } = await devtools.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    tabs.set(targetId, { sessionId, ...listener });
    return {
      id: targetId,
      send: (method, params) => devtools.send(method, params, sessionId),
      close: () => closeTab(targetId),
    };
  };

  return {
    openTab: (size: PageSize, listener: TabListener): Promise<Tab> => {
      const opening = openTab(size, listener);
      lastOpening = Promise.allSettled([lastOpening, opening]);
      return opening;
    },
    end: async () => {
      devtools.send('Browser.close').catch(() => {});
      await Promise.race([over, sleep(PATIENCE_AT_END_MS)]);
      killGroup(child.pid);
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
};
export type HiddenBrowser = Awaited<ReturnType<typeof startHiddenBrowser>>;
