import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { findProgram } from '../children';
import { createDeferred } from '../deferred';
import { createSignal, type Listen } from '../signal';
import type { NativeWindow, NativeWindows } from '../x11/nativeWindows';
import { createDevtools, type Devtools } from './devtools';
import { writeBrowserPreferences } from './preferences';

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

export type OpenedWindow = { devtools: Devtools; targetId: string; native: NativeWindow };
/** A page of the running browser that opens the window itself. */
export type Opener = (address: string) => Promise<void>;
export type Browser = {
  /** Opens a window without browser controls. It stays unseen until its native window is shown. */
  openWindow: (address: string, opener?: Opener) => Promise<OpenedWindow>;
  processId: () => number | undefined;
  /** The browser ended by itself; every window went with it. */
  onLost: Listen;
  end: () => Promise<void>;
};

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--hide-crash-restore-bubble',
  // The host decides when a page is loaded again. The browser's own attempt would look like closing the window.
  '--disable-auto-reload',
  '--ozone-platform=x11',
  '--class=varnelo-studio',
  // The browser keeps no secrets for us. It would ask a locked keyring for its own, and open no page until it answers.
  '--password-store=basic',
];
const GRANTED = ['audioCapture', 'videoCapture', 'displayCapture', 'notifications', 'localFonts'];
const PATIENCE_AT_END_MS = 1500;
const OPENING_ATTEMPTS = 6;

type Running = { process: ChildProcess; processId: number; devtools: Devtools; ended: Promise<void> };

export const createBrowser = (given: Given): Browser => {
  const lost = createSignal();
  let running: Running | undefined;
  let ending = false;
  let lastOpening: Promise<unknown> = Promise.resolve();

  const executable = () => {
    const found = process.env.VARNELO_CHROMIUM || findProgram('chromium', 'chromium-browser');
    if (!found) throw new Error('Chromium is not installed. Install it, or name it in VARNELO_CHROMIUM.');
    return found;
  };

  const commonSwitches = () => [
    `--user-data-dir=${given.profileFolder()}`,
    // Without it a warning bar about the resolver rules takes the upper 56 pixels of the window that a start opens.
    '--test-type',
    // Chromium's own protection cannot start as root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];

  const launch = (address: string): Running => {
    writeBrowserPreferences(given.profileFolder());
    const child = spawn(
      executable(),
      [
        ...commonSwitches(),
        ...QUIET,
        '--remote-debugging-pipe',
        `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${given.serverPort()}`,
        ...Object.entries(given.switches).map(([name, value]) => `--${name}${value === undefined ? '' : `=${value}`}`),
        `--enable-features=${given.enabledFeatures.join(',')}`,
        `--disable-features=${['Translate', ...given.disabledFeatures].join(',')}`,
        ...(process.env.VARNELO_BROWSER_SWITCHES ?? '').split('\n').filter(Boolean),
        `--app=${address}`,
      ],
      // A group of its own, so that Ctrl+C in a terminal asks the host to quit and does not kill the pages first.
      { detached: true, stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
    );
    const devtools = createDevtools(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const ended = new Promise<void>((resolve) => {
      child.once('exit', () => resolve());
      child.once('error', () => resolve());
    });
    const started: Running = { process: child, processId: child.pid ?? 0, devtools, ended };
    ended.then(() => {
      if (running !== started) return;
      running = undefined;
      if (!ending) lost.emit();
    });
    devtools.send('Target.setDiscoverTargets', { discover: true }).catch(() => {});
    for (const origin of given.trustedOrigins)
      devtools.send('Browser.grantPermissions', { origin, permissions: GRANTED }).catch(() => {});
    return started;
  };

  const targetAt = ({ devtools }: Running, address: string, over: Promise<unknown>) =>
    new Promise<string>((resolve, reject) => {
      const stop = devtools.onEvent(({ method, params }) => {
        if (method !== 'Target.targetCreated' && method !== 'Target.targetInfoChanged') return;
        const { targetId, type, url } = params.targetInfo as { targetId: string; type: string; url: string };
        if (type !== 'page' || url !== address) return;
        stop();
        resolve(targetId);
      });
      over.then(() => {
        stop();
        reject(new Error('The browser ended before it opened a window.'));
      });
    });

  const openOnce = async (address: string, opener?: Opener): Promise<OpenedWindow> => {
    const first = !running;
    if (first && opener) throw new Error('The page that opens the window has gone.');
    const browser = running ?? launch(address);
    running = browser;
    const failed = createDeferred();
    const over = Promise.race([browser.ended, failed.promise]);
    const target = targetAt(browser, address, over);
    const native = given.nativeWindows.holdNext(browser.processId, over);
    // A second start with the same profile only asks the running browser for the window.
    if (opener) opener(address).catch(failed.resolve);
    else if (!first)
      spawn(executable(), [...commonSwitches(), `--app=${address}`], { stdio: 'ignore' }).on('error', () => {});
    return { devtools: browser.devtools, targetId: await target, native: await native };
  };

  const openWindow: Browser['openWindow'] = async (address, opener) => {
    for (let attempt = 1; ; attempt++) {
      try {
        return await openOnce(address, opener);
      } catch (error) {
        // After a killed host its browser needs a moment to end, and takes the new one's window with it until then.
        if (ending || opener || attempt === OPENING_ATTEMPTS) throw error;
        await sleep(300);
      }
    }
  };

  return {
    openWindow: (address, opener) => {
      // One at a time: the next native window belongs to the window that is being opened.
      const opening = lastOpening.then(() => openWindow(address, opener));
      lastOpening = opening.catch(() => {});
      return opening;
    },
    processId: () => running?.processId,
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

/** The browser and all its helpers, at once. */
export const killGroup = (processId: number | undefined): void => {
  if (!processId) return;
  try {
    process.kill(-processId, 'SIGKILL');
  } catch {
    // It has ended already.
  }
};
