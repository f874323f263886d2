import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { appFolder, needClosedStudio, needOwnFiles } from './environment.mjs';

const SOURCES = [
  'bridge',
  'shell',
  'host',
  'service',
  'src',
  'browser',
  'public',
  'index.html',
  'window.html',
  'vite.config.ts',
  'package.json',
];
const STAMP = join(appFolder, 'build', 'built');

/** @param {string} path @returns {number} */
const newestChange = (path) => {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newestChange(join(path, name))));
};

/** The pages are built for one environment. */
const environment = process.env.VARNELO_ENV || 'local';

const isBuilt = () =>
  existsSync(STAMP) &&
  readFileSync(STAMP, 'utf8') === environment &&
  SOURCES.every((source) => newestChange(join(appFolder, source)) < statSync(STAMP).mtimeMs);

/** Loads the bundler only when there is something to build, because that takes a moment.
 * @param {import('vite').InlineConfig} config */
const build = async (config) => (await import('vite')).build(config);

/** Programs for Node.js. Their packages are not bundled. */
const programs = () =>
  build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      ssr: true,
      outDir: 'build',
      emptyOutDir: true,
      target: 'node20',
      sourcemap: true,
      rolldownOptions: {
        input: {
          'host/main': 'host/main.ts',
          'host/captureHelper': 'shell/desktop/helper.ts',
          'host/processAudioHelper': 'host/sound/processAudioHelper.ts',
          'host/dawAudioHelper': 'host/daw/dawAudioHelper.ts',
          'host/secretService': 'shell/system/secretService.ts',
          'host/serveBrowser': 'host/pages/serveBrowser.ts',
          'host/webPagesHelper': 'shell/webPages/helper.ts',
          'service/main': 'service/main.ts',
        },
        // The shell looks for its helpers in its own folder, even if several programs share it.
        output: { entryFileNames: '[name].js', chunkFileNames: 'host/[name]-[hash].js' },
      },
    },
  });

/** A script that the shell puts into a page before the page's own code.
 * @param {string} entry @param {string} name @param {string} fileName */
const injectedScript = (entry, name, fileName) =>
  build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      outDir: 'build/host',
      emptyOutDir: false,
      target: 'esnext',
      lib: { entry, name, formats: ['iife'], fileName: () => fileName },
    },
  });

const buildAll = async () => {
  needClosedStudio();
  needOwnFiles();
  const define = { __VARNELO_ENVIRONMENT__: JSON.stringify(environment) };
  const pages = build({ root: appFolder, logLevel: 'warn', define });
  await programs();
  await Promise.all([
    build({ configFile: join(appFolder, 'browser', 'vite.config.ts'), logLevel: 'warn', define }),
    injectedScript('shell/injected/start.ts', 'shellPage', 'page.js'),
    injectedScript('host/bridgeScripts/mainWindow.ts', 'bridgeScript', 'mainWindowBridge.js'),
    injectedScript('host/bridgeScripts/studioWindow.ts', 'bridgeScript', 'studioWindowBridge.js'),
    pages,
  ]);
  mkdirSync(join(appFolder, 'build'), { recursive: true });
  writeFileSync(STAMP, environment);
};

/** Builds if anything has changed since the last build. */
export const needBuild = async () => {
  if (isBuilt()) return;
  console.log('Building the Studio.');
  await buildAll();
};

/** Runs before the scenarios, in a process of its own: the test runner's NODE_ENV would make a development build. */
export default () => {
  if (isBuilt()) return;
  const { status } = spawnSync(process.execPath, [import.meta.filename], {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: undefined },
  });
  if (status !== 0) throw new Error('The Studio could not be built.');
};

if (process.argv[1] === import.meta.filename) await buildAll();
