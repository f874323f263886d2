/*
 * Serves the built Studio with Vite's preview server and opens it in a browser, with a bridge
 * object in place of the real host. A call from the page goes through the bridge to the exposed
 * `askHost`, which notes it and runs the test's handler. Events go the other way, from `push`
 * through `hearHost` to the listeners that the page has registered. The keys of the handlers
 * decide which methods the page finds.
 */
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { type PreviewServer, preview } from 'vite';
import { test as base } from 'vitest';
import { launchBrowser } from './sourceServer';

type Handlers = Record<string, (request: never) => unknown>;

/** A page of the Studio with the test as its host, which can answer late, wrongly or not at all. */
export type HostedPage = {
  page: Page;
  /** The page's calls, in order. */
  asked: { name: string; request: unknown }[];
  push: (event: string, payload?: unknown) => Promise<void>;
};
export type OpenPage = (handlers: Handlers, options?: { width?: number; height?: number }) => Promise<HostedPage>;

/** Runs in the page. Names look like "auth.login". Methods that begin with "on" are events. */
const installBridge = (names: string[]) => {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const host = window as unknown as {
    varnelo: Record<string, Record<string, unknown>>;
    askHost: (name: string, request: unknown) => Promise<unknown>;
    hearHost: (name: string, payload: unknown) => void;
  };
  const member = (name: string) => (given: unknown) => {
    // For an event, only the key among the handlers matters: its function is not called, and
    // subscribing is not noted in `asked`.
    if (!name.split('.')[1]?.startsWith('on')) return host.askHost(name, given);
    const heard = listeners.get(name) ?? new Set();
    listeners.set(name, heard.add(given as (payload: unknown) => void));
    // Listeners are kept in a set, so a function that subscribes twice is called once, and the
    // first unsubscribing removes it.
    return () => heard.delete(given as (payload: unknown) => void);
  };
  host.varnelo = { runtime: { kind: 'desktop' } };
  for (const name of names) {
    const [space = '', method = ''] = name.split('.');
    // The spread keeps the methods set so far: after `auth.login`, adding `auth.onChange` leaves
    // both under `auth`.
    host.varnelo[space] = { ...host.varnelo[space], [method]: member(name) };
  }
  host.hearHost = (name, payload) => {
    for (const listener of listeners.get(name) ?? []) listener(payload);
  };
};

const openIn =
  (browser: Browser, address: string): OpenPage =>
  async (handlers, { width = 1280, height = 800 } = {}) => {
    const context = await browser.newContext({ viewport: { width, height }, locale: 'en-GB' });
    const page = await context.newPage();
    const asked: HostedPage['asked'] = [];
    // The function and the script must be in place before `goto`, because the page's own code may
    // use the bridge as soon as it loads.
    await page.exposeFunction('askHost', (name: string, request: unknown) => {
      // Noted before the handler runs, so a call that fails or never gets an answer is listed too.
      asked.push({ name, request });
      return handlers[name]?.(request as never);
    });
    await page.addInitScript(installBridge, Object.keys(handlers));
    await page.goto(address);
    return {
      page,
      asked,
      push: (event, payload) =>
        page.evaluate(
          ([name, given]) => (window as unknown as { hearHost: (...heard: unknown[]) => void }).hearHost(name, given),
          [event, payload],
        ),
    };
  };

/**
 * Port 0 lets the system pick a free port, so `addressOf` has to read the address from the running
 * server.
 */
const servePages = () =>
  preview({ root: join(import.meta.dirname, '..', '..'), logLevel: 'silent', preview: { port: 0, host: '127.0.0.1' } });
const addressOf = ({ resolvedUrls }: PreviewServer) => resolvedUrls?.local[0] ?? '';

export const test = base.extend<{ openPage: OpenPage }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner wants to see what a fixture uses
  openPage: async ({}, use) => {
    const server = await servePages();
    const browser = await launchBrowser();
    await use(openIn(browser, addressOf(server)));
    await browser.close();
    await server.close();
  },
});
