import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { createDeferred } from '../deferred';
import { createQueue } from '../queue';
import { createSignal, type Listen } from '../signal';
import type { NativeWindow, NativeWindows } from '../x11/nativeWindows';
import { createDevtools, type Devtools } from './devtools';
import { findChromium } from './findChromium.mjs';
import { writeBrowserPreferences } from './preferences';
import { removeMarkOf } from './profileMark';
import { quietSwitches, switchesOfEnvironment } from './program';

export type BrowserSwitches = {
  switches: Record<string, string | undefined>;
  enabledFeatures: readonly string[];
  disabledFeatures: readonly string[];
};

type Given = BrowserSwitches & {
  profileFolder: () => string;
  serverPort: () => number;
  nativeWindows: NativeWindows;
  /** The origins whose pages may use cameras, microphones, screens, notifications and fonts. */
  trustedOrigins: readonly string[];
};

export type OpenedWindow = { devtools: Devtools; targetId: string; address: string; native: NativeWindow };
/** A page of the running browser that opens the new window itself. */
export type Opener = (address: string) => Promise<void>;
export type Browser = {
  /**
   * Opens a window without browser controls. It stays invisible until its native window is shown. `take` receives the
   * window before the browser can be lost; if it is lost earlier, the window is opened again.
   */
  openWindow: <Taken>(
    address: string,
    take: (opened: OpenedWindow) => Promise<Taken>,
    opener?: Opener,
  ) => Promise<Taken>;
  processId: () => number | undefined;
  version: () => Promise<string | undefined>;
  /** The browser ended by itself, and all its windows with it. */
  onLost: Listen;
  end: () => Promise<void>;
};

const GRANTED = ['audioCapture', 'videoCapture', 'displayCapture', 'notifications', 'localFonts', 'wakeLockScreen'];
const PATIENCE_AT_END_MS = 1500;
const OPENING_ATTEMPTS = 6;
/** Shorter than the time that a page has to get ready, so that a hanging browser does not use all of it up. */
const OPENED_WITHIN_MS = 40_000;

/** In characters. Enough for the reason that Chromium gives when it cannot start. */
const KEPT_OUTPUT = 500;

type Running = {
  process: ChildProcess;
  processId: number;
  devtools: Devtools;
  /** Resolves with a description of how it ended. */
  ended: Promise<string>;
  /** The last part of its terminal output. */
  lastOutput: () => string;
};

export const createBrowser = (given: Given): Browser => {
  const lost = createSignal();
  let running: Running | undefined;
  let ending = false;
  const openings = createQueue();

  const commonSwitches = () => [
    `--user-data-dir=${given.profileFolder()}`,
    // Without it, a warning bar about the resolver rules covers the top 56 pixels of the first window.
    '--test-type',
    ...quietSwitches(),
  ];

  const launch = (address: string): Running => {
    writeBrowserPreferences(given.profileFolder());
    const child = spawn(
      findChromium(),
      [
        ...commonSwitches(),
        '--ozone-platform=x11',
        '--class=varnelo-studio',
        '--remote-debugging-pipe',
        `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${given.serverPort()}`,
        ...Object.entries(given.switches).map(([name, value]) => `--${name}${value === undefined ? '' : `=${value}`}`),
        `--enable-features=${given.enabledFeatures.join(',')}`,
        `--disable-features=${['Translate', ...given.disabledFeatures].join(',')}`,
        ...switchesOfEnvironment(),
        `--app=${address}`,
      ],
      {
        // A separate process group, so that Ctrl+C in a terminal asks the host to quit instead of killing the pages
        // first.
        detached: true,
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        // The system remembers to which device a program's streams were moved. Our streams must not be mixed up with
        // those of the operator's own browser.
        env: { ...process.env, PULSE_PROP: 'application.id=varnelo-studio' },
      },
    );
    const devtools = createDevtools(child.stdio[3] as Writable, child.stdio[4] as Readable);
    let said = '';
    child.stderr?.on('data', (part) => {
      said = `${said}${part}`.slice(-KEPT_OUTPUT);
    });
    const ended = new Promise<string>((resolve) => {
      child.once('exit', (code, signal) => resolve(`ended with ${signal ?? code}`));
      child.once('error', ({ message }) => resolve(`did not start: ${message}`));
    });
    const started: Running = {
      process: child,
      processId: child.pid ?? 0,
      devtools,
      ended,
      lastOutput: () => said.trim(),
    };
    ended.then(() => {
      removeMarkOf(started.processId, given.profileFolder());
      if (running !== started) return;
      running = undefined;
      if (!ending) lost.emit();
    });
    devtools.send('Target.setDiscoverTargets', { discover: true }).catch(() => {});
    for (const origin of given.trustedOrigins)
      devtools.send('Browser.grantPermissions', { origin, permissions: GRANTED }).catch(() => {});
    return started;
  };

  /** Never resolves once `over` has settled. */
  const targetAt = (devtools: Devtools, address: string, over: Promise<unknown>) =>
    new Promise<string>((resolve) => {
      const stop = devtools.onEvent(({ method, params }) => {
        if (method !== 'Target.targetCreated' && method !== 'Target.targetInfoChanged') return;
        const { targetId, type, url } = params.targetInfo as { targetId: string; type: string; url: string };
        if (type !== 'page' || url !== address) return;
        stop();
        resolve(targetId);
      });
      over.then(stop);
    });

  const openOnce = async (address: string, opener?: Opener): Promise<OpenedWindow> => {
    const first = !running;
    if (first && opener) throw new Error('The page that opens the window has gone.');
    const browser = running ?? launch(address);
    running = browser;
    const { devtools, processId, ended } = browser;
    const failed = createDeferred<string>();
    const timer = setTimeout(failed.resolve, OPENED_WITHIN_MS, 'opened no window');
    const over = Promise.race([ended, failed.promise]);
    const opened = Promise.all([targetAt(devtools, address, over), given.nativeWindows.holdNext(processId, over)]);
    // Starting Chromium again with the same profile only asks the running browser for a window.
    if (opener) opener(address).catch(({ message }: Error) => failed.resolve(`opened no window: ${message}`));
    else if (!first)
      spawn(findChromium(), [...commonSwitches(), `--app=${address}`], { stdio: 'ignore' }).on('error', () => {});
    try {
      const [targetId, native] = await Promise.race([
        opened,
        over.then(async (how) => {
          // The last output may arrive after the process has been reported as ended.
          await sleep(50);
          throw new Error(`Chromium ${how}. ${browser.lastOutput()}`.trim());
        }),
      ]);
      return { devtools, targetId, address, native };
    } catch (error) {
      // The browser may show an error dialog of its own. Do not wait for it to be closed.
      if (first) killGroup(processId);
      throw error;
    } finally {
      clearTimeout(timer);
      failed.resolve('opened it');
    }
  };

  const openWindow: Browser['openWindow'] = async (address, take, opener) => {
    const until = Date.now() + OPENED_WITHIN_MS;
    for (let attempt = 1; ; attempt++) {
      try {
        return await take(await openOnce(address, opener));
      } catch (error) {
        // After the host was killed, its old browser needs a moment to end. Until then it takes new windows, and closes
        // them when it goes.
        if (ending || opener || attempt === OPENING_ATTEMPTS || Date.now() > until) throw error;
        await sleep(300);
      }
    }
  };

  return {
    // One at a time, because the next native window is taken for the window that is being opened.
    openWindow: (address, take, opener) => openings.run(() => openWindow(address, take, opener)),
    processId: () => running?.processId,
    version: async () => {
      const answer = running?.devtools.send<{ product: string }>('Browser.getVersion');
      return (await answer?.catch(() => undefined))?.product;
    },
    onLost: lost.listen,
    end: async () => {
      ending = true;
      if (!running) return;
      const { devtools, ended, processId } = running;
      devtools.send('Browser.close').catch(() => {});
      await Promise.race([ended, sleep(PATIENCE_AT_END_MS, undefined, { ref: false })]);
      killGroup(processId);
    },
  };
};

/** Kills the browser and all its helper processes immediately. */
export const killGroup = (processId: number | undefined): void => {
  if (!processId) return;
  try {
    process.kill(-processId, 'SIGKILL');
  } catch {
    // The group has already ended.
  }
};
