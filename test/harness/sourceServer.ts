/*
 * Starts a Vite server on a loopback port that the system picks, rooted two folders up, and
 * launches Chromium through Playwright. No Vite configuration file is read, so whatever plugins a
 * page needs must come in through the options.
 */
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer, type InlineConfig } from 'vite';
import { findChromium } from '../../shell/chromium/findChromium.mjs';

/** Serves single modules of the Studio, for pages that need nothing else from it. */
export const serveSources = async (options: Pick<InlineConfig, 'plugins' | 'optimizeDeps'>) => {
  const server = await createServer({
    ...options,
    root: join(import.meta.dirname, '..', '..'),
    configFile: false,
    appType: 'custom',
    logLevel: 'warn',
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
  });
  await server.listen();
  return server;
};

export const launchBrowser = (args: string[] = []) => chromium.launch({ executablePath: findChromium(), args });
