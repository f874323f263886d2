import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { WebSocket } from 'ws';
import { findChromium } from '../../shell/chromium/findChromium.mjs';
import { eventually } from './eventually';

const BUILD = join(import.meta.dirname, '..', '..', 'build', 'host');
/** The service takes calls from pages of this address, so the browser finds the pages there, wherever they are served. */
const ADDRESS = 'http://127.0.0.1:4173/';

export type BrowserOptions = { env?: Record<string, string>; browserSwitches?: string[] };

type Given = BrowserOptions & { home: string; inherited: NodeJS.ProcessEnv };

/** The Studio's pages on a computer, and an ordinary Chromium that has opened them. */
export const startOrdinaryBrowser = async ({ home, inherited, env = {}, browserSwitches = [] }: Given) => {
  const profile = join(home, 'ordinary-browser');
  const portFile = join(profile, 'DevToolsActivePort');
  const start = (program: string, given: string[]) =>
    spawn(program, given, { env: { ...inherited, ...env }, stdio: ['ignore', 'pipe', 'ignore'] });

  const pages = start(process.execPath, [join(BUILD, 'serveBrowser.js')]);
  let said = '';
  pages.stdout.on('data', (part) => {
    said += part;
  });
  const port = await eventually(() => /127\.0\.0\.1:(\d+)/.exec(said)?.[1]);

  // A browser hides its surroundings, by which the computer knows its processes. The shell before it does not.
  start('sh', [
    ...['-c', '"$0" "$@"; exit $?', findChromium()],
    `--user-data-dir=${profile}`,
    '--remote-debugging-port=0',
    `--host-resolver-rules=MAP 127.0.0.1:4173 127.0.0.1:${port}`,
    // Hides the bar that warns of the line above.
    '--test-type',
    ...['--no-first-run', '--no-default-browser-check', '--password-store=basic', '--window-size=1600,1000'],
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...browserSwitches,
    ADDRESS,
  ]);
  let driver: Browser | undefined;

  /** The debugging interface of the browser itself, which changes nothing about its tabs. */
  const ask = async (path: string, method = 'GET') => {
    const [debuggingPort] = readFileSync(portFile, 'utf8').split('\n');
    return (await fetch(`http://127.0.0.1:${debuggingPort}/json/${path}`, { method })).json();
  };
  const connect = async (): Promise<Browser> => {
    await eventually(() => existsSync(portFile));
    const [debuggingPort] = readFileSync(portFile, 'utf8').split('\n');
    const address = `http://127.0.0.1:${debuggingPort}`;
    // One that is made while a tab opens may hear nothing more.
    const tryOnce = () => chromium.connectOverCDP(address, { timeout: 5000 }).catch(() => undefined);
    return eventually(tryOnce);
  };

  /** What the Studio's tab says, read past the driver, who presses something with each question. */
  const readText = async (): Promise<string> => {
    const tabs: { url: string; webSocketDebuggerUrl: string }[] = await ask('list');
    const studio = tabs.find(({ url }) => url.startsWith(ADDRESS));
    if (!studio) return '';
    const socket = new WebSocket(studio.webSocketDebuggerUrl);
    await once(socket, 'open');
    const expression = 'document.body.innerText';
    socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression } }));
    // A page that asks before it goes answers nothing.
    const answer = await Promise.race([once(socket, 'message'), sleep(1000)]);
    socket.terminate();
    return String(JSON.parse(String(answer?.[0] ?? '{}')).result?.result?.value);
  };

  return {
    address: ADDRESS,
    /** The tab with the Studio, driven as a person would. */
    page: async (): Promise<Page> => {
      driver ??= await connect();
      const found = () => driver?.contexts().flatMap((context) => context.pages());
      const isStudio = (one: Page) => one.url().startsWith(ADDRESS) && !one.url().includes('/window.html');
      return eventually(() => found()?.find(isStudio));
    },
    /** A tab counts as visible for as long as the driver holds it. */
    letGo: async () => {
      await driver?.close();
      driver = undefined;
    },
    /** Waits for words in the Studio's tab while nobody presses anything there. */
    says: (words: string) => eventually(readText, (text) => text.includes(words), 60_000),
    /** A person turns to another tab; the Studio's is hidden once the driver has let go. */
    openTab: (address = 'about:blank') => ask(`new?${encodeURIComponent(address)}`, 'PUT'),
  };
};
export type OrdinaryBrowser = Awaited<ReturnType<typeof startOrdinaryBrowser>>;
