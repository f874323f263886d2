/*
 * Checks the decisions made at start-up: which servers to use, which development server to accept,
 * whether a run counts as packaged and which profile folder to open. The tests that need files use
 * a real temporary folder, made anew for each test and removed afterwards. The rest pass plain
 * values, so the outcome does not depend on the computer's own environment variables.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import {
  buildDevelopmentProtocolArgs,
  normalizeLoopbackDevServerUrl,
  resolveRuntimeDevServerUrl,
  serverSettingsOf,
} from './runtimeLaunch';
import { isEffectivelyPackaged } from './runtimePackaging';
import { resolveUrls } from './serverUrls';
import { prepareBrandedUserData } from './userDataIdentity';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-config-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

describe('the servers of a run', () => {
  // The environment is empty unless a test fills it, so a developer's own variables cannot change
  // the results.
  const urls = (isPackaged: boolean, env: NodeJS.ProcessEnv = {}) =>
    resolveUrls({ env, isPackaged, applicationDataFolder: folder });

  // Spaces around the word are ignored, and an unknown word means development. In the last row the
  // word is not used at all: the build is packaged and its fresh folder holds no stored file.
  test.each([
    { packaged: false, word: ' local ', environment: 'local' },
    { packaged: false, word: 'staging', environment: 'development' },
    { packaged: true, word: 'local', environment: 'development' },
  ])('packaged $packaged with VARNELO_ENV "$word": $environment', ({ packaged, word, environment }) => {
    expect(urls(packaged, { VARNELO_ENV: word }).ENVIRONMENT).toBe(environment);
  });

  test('a release uses only its stored environment', () => {
    mkdirSync(join(folder, 'VarNelo Vero'));
    const file = join(folder, 'VarNelo Vero', 'app-environment.json');
    writeFileSync(file, '{"environment":"production"}');
    // The stored file wins over `VARNELO_ENV`. The pattern rules out `dev` after `user.`, which is
    // what tells the two built-in hosts apart.
    expect(urls(true, { VARNELO_ENV: 'local' }).serverUrlUser).toMatch(/^https:\/\/user\.(?!dev)/);
    // An unknown word in the file counts as no stored environment, not as an error.
    writeFileSync(file, '{"environment":"elsewhere"}');
    expect(urls(true)).toMatchObject({ ENVIRONMENT: 'development', HAS_STORED_REMOTE_ENVIRONMENT: false });
  });

  test('a local run uses the local servers, and a public relay for sign-in', () => {
    // No local relay is given, so the callback is on a public server with https although the other
    // servers are local. `False` with a capital does not switch remote guests off.
    const local = urls(false, { VARNELO_ENV: 'local', FEATURE_REMOTE_GUESTS: 'False' });
    expect(local.serverUrlUser).toBe('http://127.0.0.1:8555/');
    expect(local.serverUrlMedia).toBe('http://127.0.0.1:6970/');
    expect(local.redirectCallbackUrl).toMatch(/^https:\/\/.*\/callback$/);
    expect(local.FEATURE_REMOTE_GUESTS).toBe(true);
  });
});

describe('a development server', () => {
  // Accepted are plain http addresses of this computer without a user name. Spaces and the final
  // slash are removed, and what is refused becomes empty text instead of an error.
  test.each([
    ['http://127.0.0.1:5173/', 'http://127.0.0.1:5173'],
    [' http://localhost:5173 ', 'http://localhost:5173'],
    ['https://localhost:5173', ''],
    ['http://user@localhost:5173', ''],
    ['http://192.168.1.2:5173', ''],
    ['nonsense', ''],
  ])('at "%s" is normalized to "%s"', (given, taken) => {
    expect(normalizeLoopbackDevServerUrl(given)).toBe(taken);
  });

  test('is read from the command line when the environment has no valid one', () => {
    // The address is percent-encoded in the argument and has to be decoded before it is checked.
    const argv = ['node', 'main', '--varnelo-dev-server-url=http%3A%2F%2Flocalhost%3A1'];
    // The address from the environment is neither http nor on this computer, so the argument is
    // used.
    expect(resolveRuntimeDevServerUrl({ envUrl: 'https://x.example', argv })).toBe('http://localhost:1');
    // The escape sequence is cut short, and decoding it throws. The result must be empty text, not
    // a failed start.
    expect(resolveRuntimeDevServerUrl({ argv: ['--varnelo-dev-server-url=%E0%A4%A'] })).toBe('');
  });
});

// Each row changes one value of the run below, which by itself counts as development. A single
// missing sign is enough to make it packaged.
test.each([
  { name: 'an installed build', change: { resourcesPath: 'C:\\Program Files\\Studio\\resources' }, packaged: true },
  { name: 'a branded development run', change: {}, packaged: false },
  { name: 'one with another letter case', change: { appPath: 'c:\\SRC\\studio' }, packaged: false },
  { name: 'one without the marker', change: { brandedDevelopmentRuntime: '' }, packaged: true },
  { name: 'one with a secure server', change: { devServerUrl: 'https://localhost:1' }, packaged: true },
  { name: 'one with mixed paths', change: { appPath: '/src/studio' }, packaged: true },
])('$name counts as packaged: $packaged', ({ change, packaged }) => {
  // The shell already reports itself as packaged, so the other values must decide. The resources
  // lie in `node_modules` under the app's folder, and that comparison ignores letter case for
  // Windows paths.
  const run = {
    appIsPackaged: true,
    appPath: 'C:\\src\\studio',
    resourcesPath: 'C:\\src\\studio\\node_modules\\varnelo-shell\\dist\\resources',
    brandedDevelopmentRuntime: '1',
    devServerUrl: 'http://127.0.0.1:5173',
    ...change,
  };
  expect(isEffectivelyPackaged(run)).toBe(packaged);
});

test('during development, links open with the development server of this run', () => {
  const given = { appEntry: 'C:\\My Studio', runtimeDevServerUrl: 'http://localhost:5173/' };
  // The path with a space stays one argument, and the final slash of the server's address is gone.
  expect(buildDevelopmentProtocolArgs({ ...given, brandedDevelopmentRuntime: '1' })).toEqual([
    'C:\\My Studio',
    '--varnelo-dev-server-url=http://localhost:5173',
    '--varnelo-branded-dev-runtime=1',
  ]);
});

test('a Studio that a link starts uses the servers of this run', () => {
  const local = { VARNELO_ENV: 'local', VARNELO_LOCAL_USER_PORT: '9000' };
  // Three entries must be left out: a setting without a value, a name that merely begins like
  // `VARNELO_ENV`, and a variable that has nothing to do with servers.
  const env = { ...local, VARNELO_LOCAL_HOST: '', VARNELO_ENVOY: '1', HOME: '/home/ines' };
  expect(serverSettingsOf(env)).toEqual(['VARNELO_ENV=local', 'VARNELO_LOCAL_USER_PORT=9000']);
});

describe('the profile of an earlier release', () => {
  // Functions rather than constants, because `folder` is not set until `beforeEach` runs, after
  // this block has been read.
  const legacy = () => join(folder, 'VarNelo Desktop Studio');
  const canonical = () => join(folder, 'VarNelo Studio');
  const choose = () => prepareBrandedUserData({ appDataDir: folder, currentUserDataDir: '/other', isPackaged: true });
  beforeEach(() => {
    mkdirSync(join(legacy(), 'Local Storage'), { recursive: true });
  });

  test('is copied once', () => {
    expect(choose()).toEqual({ path: canonical(), migrated: true, usedLegacyFallback: false });
    // The second start finds the copy made by the first and uses it without copying again.
    expect(choose()).toEqual({ path: canonical(), migrated: false, usedLegacyFallback: false });
  });

  test('stays in use when a new folder is in the way', () => {
    // The new folder exists but did not come from a copy. It is left alone, and the old profile
    // stays in use so that its data is not lost from sight.
    mkdirSync(canonical());
    expect(choose()).toEqual({ path: legacy(), migrated: false, usedLegacyFallback: true });
  });
});
