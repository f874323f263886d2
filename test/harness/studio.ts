import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { test as base } from 'vitest';
import { type Display, startDisplay } from './display';
import { eventually } from './eventually';
import { type Keyring, NO_KEYRING, startKeyring } from './keyring';
import { type BrowserOptions, type OrdinaryBrowser, startOrdinaryBrowser } from './ordinaryBrowser';
import { processesOf, type RunningProcess } from './processes';
import { hasSoundServer, NO_SOUND_SERVER, type SoundServer, startSoundServer } from './soundServer';
import { surroundings } from './surroundings';

export { eventually };

const APP_FOLDER = join(import.meta.dirname, '..', '..');
const RESULTS = join(APP_FOLDER, 'test-results');

export type StartOptions = {
  env?: Record<string, string>;
  /** Where the program stands, when it is not the checkout. */
  folder?: string;
  /** What is started there; otherwise the built Studio. */
  script?: string;
  /** Arguments of the program, as a link that the system opens. */
  given?: string[];
  /** Switches of the browser, as fake devices. */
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

/** One computer with its display and its home: the place where a Studio is started, ended and started again. */
export type Computer = {
  display: Display;
  home: string;
  profile: string;
  log: () => string;
  /** Where the pages of the shown windows stand on the display. */
  windows: () => ShownWindow[];
  start: (options?: StartOptions) => Studio;
  /** The Studio in an ordinary browser, as somebody has it who has installed nothing. */
  startInBrowser: (options?: BrowserOptions) => Promise<OrdinaryBrowser>;
  /** A computer keeps no secrets until it gets a keyring. */
  startKeyring: () => Promise<Keyring>;
  /** A computer has no sound until it gets a sound server, which a Studio finds only when it starts after it. */
  startSound: (options?: { rate?: number }) => Promise<SoundServer>;
  /** Every process that was started here and still runs. */
  processes: () => RunningProcess[];
  /** To every process here whose command line matches. Says how many there are; at least one must be. */
  signal: (command: RegExp, signal?: NodeJS.Signals) => number;
};

/** For `signal`: the processes in which pages run, and the browser that shows the Studio's windows. */
export const PAGES = /--type=renderer/;
export const BROWSER = /^(?!.* --type=).* --app=/;

const shownWindows = ({ run }: Display): ShownWindow[] => {
  let list = '';
  try {
    list = run('wmctrl', '-lG').trim();
  } catch {
    // The window manager keeps no list while there is no window.
  }
  return list
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [, , x, y, width, height, , ...title] = line.split(/\s+/);
      return { x: Number(x), y: Number(y), width: Number(width), height: Number(height), title: title.join(' ') };
    });
};

/** A browser that has been killed may still write a file, where the list of what is to be removed has been read already. */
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
    // The browser may have been started anew, with another port.
    const [port] = readFile(join(browserFolder, 'DevToolsActivePort')).split('\n');
    const browser = port && (await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined));
    if (!browser) return undefined;
    const pages = () => browser.contexts().flatMap((context) => context.pages());
    const shown = () => pages().find((page) => !/\/opening\/|\/window\.html/.test(page.url()));
    // A driver that connects while a page is down never sees it come back; the next connection does.
    const page = await eventually(shown, Boolean, 1000).catch(() => undefined);
    if (!page) await browser.close();
    return page;
  };

  const connect = async (): Promise<Page> => {
    const page = await eventually(findPage);
    // The shell answers the page's dialogs. Without a listener the driver would, and close the window.
    page.on('dialog', () => {});
    return page;
  };

  const environment = () => ({
    ...surroundings,
    HOME: home,
    // What a program that is killed leaves there goes with the computer.
    TMPDIR: home,
    // Where it meets the DAWs of this computer only.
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
    // A start beside a running Studio opens no browser of its own.
    if (hosts.every(({ exitCode, killed }) => killed || exitCode !== null))
      rmSync(join(browserFolder, 'DevToolsActivePort'), { force: true });
    const host = spawn(process.execPath, ['--enable-source-maps', join(folder, script), ...given], {
      env: {
        ...environment(),
        VARNELO_ENV: 'local',
        // As `npm start` gives it.
        UV_THREADPOOL_SIZE: '32',
        // No scenario pays for the tests of the computer's encoders, but the one that is about them.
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
      for (const { id } of processes()) {
        try {
          process.kill(id, 'SIGKILL');
        } catch {
          // It has just ended.
        }
      }
      keyring?.end();
      display.end();
      removeFolder(home);
    },
  };
};

const keepEvidence = ({ display, log }: Computer, name: string) => {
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
  computer: async ({ task, display, skip }, use) => {
    const computer = await prepareComputer(display);
    const startSound: Computer['startSound'] = (options) => {
      skip(!hasSoundServer(), 'It needs PulseAudio, which Debian does not install beside PipeWire.');
      return computer.startSound(options);
    };
    await use({ ...computer, startSound });
    try {
      if (task.result?.state === 'fail') keepEvidence(computer, task.name);
    } finally {
      computer.end();
    }
  },
});
