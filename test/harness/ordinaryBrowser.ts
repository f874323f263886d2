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
/** The service accepts calls only from this address, so the browser finds the pages there, wherever they are served. */
const ADDRESS = 'http://127.0.0.1:4173/';

export type BrowserOptions = { env?: Record<string, string>; browserSwitches?: string[] };

type Given = BrowserOptions & { home: string; inherited: NodeJS.ProcessEnv };

/** Serves the Studio's pages on a computer, and opens them in an ordinary Chromium. */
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

  // A browser hides its environment, by which the computer finds its processes. The shell that starts it does not.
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

  /** The debugging interface of the browser itself. It does not affect the tabs. */
  const ask = async (path: string, method = 'GET') => {
    const [debuggingPort] = readFileSync(portFile, 'utf8').split('\n');
    return (await fetch(`http://127.0.0.1:${debuggingPort}/json/${path}`, { method })).json();
  };
  const connect = async (): Promise<Browser> => {
    await eventually(() => existsSync(portFile));
    const [debuggingPort] = readFileSync(portFile, 'utf8').split('\n');
    const address = `http://127.0.0.1:${debuggingPort}`;
    // A connection that is made while a tab opens may get no further events.
    const tryOnce = () => chromium.connectOverCDP(address, { timeout: 5000 }).catch(() => undefined);
    return eventually(tryOnce);
  };

  /** The text of the Studio's tab, read without the driver, because each of its questions counts as a press. */
  const readText = async (): Promise<string> => {
    const tabs: { url: string; webSocketDebuggerUrl: string }[] = await ask('list');
    const studio = tabs.find(({ url }) => url.startsWith(ADDRESS));
    if (!studio) return '';
    const socket = new WebSocket(studio.webSocketDebuggerUrl);
    await once(socket, 'open');
    const expression = 'document.body.innerText';
    socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression } }));
    // A page that asks before it closes does not answer.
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
    /** Disconnects the driver. A tab counts as visible while it is connected. */
    letGo: async () => {
      await driver?.close();
      driver = undefined;
    },
    /** Waits for words in the Studio's tab, without a press there. */
    says: (words: string) => eventually(readText, (text) => text.includes(words), 60_000),
    /** Opens another tab. The Studio's tab is hidden then, once the driver is disconnected. */
    openTab: (address = 'about:blank') => ask(`new?${encodeURIComponent(address)}`, 'PUT'),
  };
};
export type OrdinaryBrowser = Awaited<ReturnType<typeof startOrdinaryBrowser>>;
