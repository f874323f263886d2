import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { test as base } from 'vitest';
import { cleanEnvironment } from './cleanEnvironment';
import { type Display, startDisplay } from './display';
import { connectDriver } from './driver';
import { eventually } from './eventually';
import { type Keyring, NO_KEYRING, startKeyring } from './keyring';
import { type BrowserOptions, type OrdinaryBrowser, startOrdinaryBrowser } from './ordinaryBrowser';
import { killAll, processesOf, type RunningProcess } from './processes';
import { NO_SOUND_SERVER, type SoundServer, startSoundServer } from './soundServer';

export { eventually };

const APP_FOLDER = join(import.meta.dirname, '..', '..');
const RESULTS = join(APP_FOLDER, 'test-results');

export type StartOptions = {
  env?: Record<string, string>;
  /** The folder of the program, if it is not the checkout. */
  folder?: string;
  /** The script to start; by default, the built Studio. */
  script?: string;
  /** Arguments of the program, such as a link that the system opens. */
  given?: string[];
  /** Switches of the browser, such as fake devices. */
  browserSwitches?: string[];
};

export type Studio = {
  host: ChildProcess;
  /** The main window's page, driven as a person would. */
  page: () => Promise<Page>;
  /** The exit code, once the program has ended. */
  ended: Promise<number | null>;
  output: () => string;
};

export type ShownWindow = { x: number; y: number; width: number; height: number; title: string };

/** One computer with a display and a home folder, where a Studio can be started, ended and started again. */
export type Computer = {
  display: Display;
  home: string;
  profile: string;
  log: () => string;
  /** The positions of the shown windows on the display. */
  windows: () => ShownWindow[];
  /** The title of the window with the keyboard focus. Empty while no window has it. */
  activeWindow: () => string;
  start: (options?: StartOptions) => Studio;
  /** Opens the Studio in an ordinary browser, without an installation. */
  startInBrowser: (options?: BrowserOptions) => Promise<OrdinaryBrowser>;
  /** Without a keyring, a computer stores no secrets. */
  startKeyring: () => Promise<Keyring>;
  /** Without a sound server, a computer has no sound. A Studio finds only one that started before it. */
  startSound: (options?: { rate?: number }) => Promise<SoundServer>;
  /** Every process that was started here and is still running. */
  processes: () => RunningProcess[];
  /** Sends a signal to every process here whose command line matches. Returns their number, which is never 0. */
  signal: (command: RegExp, signal?: NodeJS.Signals) => number;
};

/** For `signal`: the processes of the pages, and the browser that shows the Studio's windows. */
export const PAGES = /--type=renderer/;
export const BROWSER = /^(?!.* --type=).* --app=/;

const shownWindows = ({ run }: Display): ShownWindow[] => {
  let list = '';
  try {
    list = run('wmctrl', '-lG').trim();
  } catch {
    // Without a window, the window manager has no list.
  }
  return list
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [, , x, y, width, height, , ...title] = line.split(/\s+/);
      return { x: Number(x), y: Number(y), width: Number(width), height: Number(height), title: title.join(' ') };
    });
};

const activeWindow = ({ run }: Display): string => {
  try {
    return run('xdotool', 'getactivewindow', 'getwindowname').trim();
  } catch {
    return '';
  }
};

/** A killed browser may still write a file after the folder's content was listed for deletion. */
const removeFolder = (folder: string, attempts = 10): void => {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch (error) {
    if (attempts === 1) throw error;
    removeFolder(folder, attempts - 1);
  }
};

const readFile = (file: string): string => (existsSync(file) ? readFileSync(file, 'utf8') : '');

export const prepareComputer = async (display: Display): Promise<Computer & { end: () => void }> => {
  const home = mkdtempSync(join(tmpdir(), 'varnelo-'));
  const profile = join(home, '.config', 'varnelo-studio');
  const browserFolder = join(profile, 'Browser');

  const hosts: ChildProcess[] = [];
  let keyring: Keyring | undefined;
  let soundServer: SoundServer | undefined;

  const processes = () => processesOf(home);

  const findPage = async (): Promise<Page | undefined> => {
    // The browser may have restarted with another port.
    const [port, path] = readFile(join(browserFolder, 'DevToolsActivePort')).split('\n');
    const browser = path && (await connectDriver(`ws://127.0.0.1:${port}${path}`).catch(() => undefined));
    if (!browser) return undefined;
    const pages = () => browser.contexts().flatMap((context) => context.pages());
    const shown = () => pages().find((page) => !/\/opening\/|\/window\.html/.test(page.url()));
    // A driver that connects while a page is down, or on its way to another address, may never hear of it again. The next
    // connection does.
    const page = await eventually(shown, Boolean, 1000).catch(() => undefined);
    const answers = page?.evaluate(() => true).catch(() => false);
    if (await Promise.race([answers, sleep(10_000, false, { ref: false })])) return page;
    browser.close().catch(() => {});
    return undefined;
  };

  const connect = async (): Promise<Page> => {
    const page = await eventually(findPage);
    // The shell answers the page's dialogs. Without a listener, the driver would answer them, and close the window.
    page.on('dialog', () => {});
    return page;
  };

  const environment = () => ({
    ...cleanEnvironment,
    HOME: home,
    // Files that a killed program leaves are deleted with the computer.
    TMPDIR: home,
    // Limits the Studio to the DAWs of this computer.
    XDG_RUNTIME_DIR: home,
    DISPLAY: display.name,
    DBUS_SESSION_BUS_ADDRESS: keyring?.address ?? NO_KEYRING,
    PULSE_SERVER: soundServer?.address ?? NO_SOUND_SERVER,
  });

  const start = ({
    env = {},
    given = [],
    folder = APP_FOLDER,
    script = 'build/host/main.js',
    browserSwitches = [],
  }: StartOptions = {}): Studio => {
    // A second start beside a running Studio opens no browser.
    if (hosts.every(({ exitCode, killed }) => killed || exitCode !== null))
      rmSync(join(browserFolder, 'DevToolsActivePort'), { force: true });
    const host = spawn(process.execPath, ['--enable-source-maps', join(folder, script), ...given], {
      env: {
        ...environment(),
        VARNELO_ENV: 'local',
        // The same value as in `npm start`.
        UV_THREADPOOL_SIZE: '32',
        // Skips the tests of the computer's encoders, which only one scenario needs.
        VARNELO_FORCE_ENCODER: 'libx264',
        VARNELO_BROWSER_SWITCHES: ['--remote-debugging-port=0', ...browserSwitches].join('\n'),
        ...env,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    hosts.push(host);
    let output = '';
    for (const stream of [host.stdout, host.stderr])
      stream?.on('data', (part) => {
        output += part;
      });
    const ended = once(host, 'exit').then(([code]) => code as number | null);
    return { host, page: connect, ended, output: () => output };
  };

  return {
    display,
    home,
    profile,
    log: () => readFile(join(profile, 'VarNelo Studio', 'logs', 'main.log')),
    windows: () => shownWindows(display),
    activeWindow: () => activeWindow(display),
    start,
    startInBrowser: ({ env, ...options } = {}) =>
      startOrdinaryBrowser({
        ...options,
        home,
        inherited: environment(),
        env: { VARNELO_BROWSER_PORT: '0', ...env },
      }),
    startKeyring: async () => {
      keyring = await startKeyring(home);
      return keyring;
    },
    startSound: async (options) => {
      soundServer = await startSoundServer(home, options);
      return soundServer;
    },
    processes,
    signal: (command, signal = 'SIGKILL') => {
      const found = processes().filter((each) => command.test(each.command));
      if (found.length === 0) throw new Error(`No process here matches ${command}.`);
      for (const { id } of found) process.kill(id, signal);
      return found.length;
    },
    end: () => {
      killAll(processes());
      keyring?.end();
      display.end();
      removeFolder(home);
    },
  };
};

export const keepEvidence = ({ display, log }: Computer, name: string) => {
  const folder = join(RESULTS, name.replace(/\W+/g, '-').slice(0, 80));
  mkdirSync(folder, { recursive: true });
  display.screenshot(join(folder, 'display.png'));
  writeFileSync(join(folder, 'main.log'), log());
  console.error(`${log()}\nPicture and log of the failure: ${folder}`);
};

/** A test that gets a computer. When it fails, the log and a picture of the display stay in test-results/. */
export const test = base.extend<{ display: Display; computer: Computer }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner wants to see what a fixture uses
  display: async ({}, use) => {
    await use(await startDisplay());
  },
  computer: async ({ task, display }, use) => {
    const computer = await prepareComputer(display);
    await use(computer);
    try {
      if (task.result?.state === 'fail') keepEvidence(computer, task.name);
    } finally {
      computer.end();
    }
  },
});
