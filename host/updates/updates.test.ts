/*
 * Drives the update controller through whole update runs, from the check to the installation, and
 * compares what it told the window, what it answered and whether the Studio was ended. One group
 * of tests runs simulated scenarios chosen by an environment variable, under fake timers. Another
 * uses a fake updater that answers through the callbacks the controller hands it. The remaining
 * tables feed plain input to the feed and publisher readers. A temporary folder, new for each
 * test, serves as the resources folder of the build, so a test decides what the build contains by
 * writing files there.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createUpdateHandOff } from './handOff';
import { readFeedConfig, resolveFeedConfig } from './releaseFeed';
import { publisherNamesFromUpdateYml } from './signatureCheck';
import { createUpdateController, type UpdateGiven } from './updateController';
import type { UpdateRecord, Updater, UpdaterNews } from './updater';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-updates-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

/** An installed Studio, on Windows unless the test changes that. */
const launch = (given: Partial<UpdateGiven> = {}) => {
  // Phases and messages go into one list in the order they arrive, so a test can check their
  // sequence as well as their presence.
  const told: string[] = [];
  const logged: string[] = [];
  // `push` returns the new length of the array, so the comparison makes the logger answer true.
  const log = (_category: string, line: string) => logged.push(line) > 0;
  const studio = { isBusy: false, hasEnded: false };
  const controller = createUpdateController({
    env: {},
    platform: 'win32',
    currentVersion: '1.0.0',
    isPackaged: true,
    resourcesPath: folder,
    log: { info: log, warn: log, error: log },
    // Read through a function, so that a test can begin or end a show after the controller was
    // created.
    isBusy: () => studio.isBusy,
    fetchPolicy: async () => ({}),
    tell: {
      state: ({ phase }) => told.push(phase),
      available: ({ info, deferred }) => told.push(`offer ${info?.version}${deferred ? ' after the show' : ''}`),
      downloaded: () => told.push('complete'),
      error: ({ kind }) => told.push(`${kind} failed`),
    },
    endStudio: () => {
      studio.hasEnded = true;
    },
    ...given,
  });
  return { controller, studio, told, logged };
};
/**
 * Runs one simulated scenario up to the end of its check. The platform is Linux, where a real
 * check is refused, so these tests also show that a simulation does not depend on the signature
 * check. The fake timers must be in place before the controller starts any timer of its own.
 */
const rehearse = async (scenario: string, isBusy = false) => {
  vi.useFakeTimers();
  const launched = launch({ env: { VARNELO_UPDATE_SIMULATE: scenario }, platform: 'linux' });
  launched.studio.isBusy = isBusy;
  await launched.controller.checkOnce();
  await vi.advanceTimersByTimeAsync(1);
  return launched;
};

describe('a simulated update', () => {
  test('found on air is offered once, after the show', async () => {
    // The blanks and the capital letter are deliberate: the scenario name must be recognised in
    // spite of them.
    const { controller, studio, told } = await rehearse(' Available ', true);
    // The phase changes during the show, but no offer is in the list yet.
    expect(told).toEqual(['checking', 'available']);
    expect(await controller.approveDownload()).toMatchObject({ ok: false });
    studio.isBusy = false;
    controller.onSessionEnded();
    // The second end of a session must not repeat the offer, which is why the filtered list below
    // holds one line.
    controller.onSessionEnded();
    expect(told.filter((line) => line.startsWith('offer'))).toEqual(['offer 1.1.0 after the show']);
    expect(await controller.checkOnce()).toEqual({ ok: false, reason: 'already checked this session' });
  });

  test('that was postponed is not offered again', async () => {
    const { controller, told } = await rehearse('deferred-live', true);
    // Postponed while still on air, so the end of the show finds nothing left to offer.
    controller.dismiss();
    controller.onSessionEnded();
    expect(told).not.toContain('offer 1.1.0 after the show');
  });

  test('is downloaded and installed only with consent, and never during a show', async () => {
    const { controller, studio, told } = await rehearse('available');
    expect(controller.installNow()).toEqual({ ok: false, reason: 'no downloaded update (phase=available)' });
    expect(await controller.approveDownload()).toEqual({ ok: true });
    expect(await controller.approveDownload()).toMatchObject({
      reason: 'a download is already in progress or complete',
    });
    // Fake time, long enough for the simulated download to finish.
    await vi.advanceTimersByTimeAsync(6000);
    // The message about the finished download comes before the change of phase.
    expect(told.slice(-2)).toEqual(['complete', 'downloaded']);
    studio.isBusy = true;
    expect(controller.installNow()).toMatchObject({ ok: false });
    studio.isBusy = false;
    // The elements are evaluated in order, so `hasEnded` is read after the installation was
    // requested. A simulated installation answers ok and leaves the Studio running.
    expect([controller.installNow(), studio.hasEnded]).toEqual([{ ok: true }, false]);
  });

  test.each([
    ['verification-failed', 'verification failed'],
    ['download-failed', 'download failed'],
  ])('with %s is reported, and can be tried again', async (scenario, expected) => {
    const { controller, told } = await rehearse(scenario);
    // The second round starts from the phase "error" that the first one left, and the approval
    // must be accepted again.
    for (const _attempt of ['first', 'second']) {
      expect(await controller.approveDownload()).toEqual({ ok: true });
      await vi.advanceTimersByTimeAsync(1);
      expect(told.slice(-2)).toEqual([expected, 'error']);
    }
  });

  test('that is required cannot be postponed', async () => {
    const { controller } = await rehearse('design-parity-required');
    expect(controller.getState()).toMatchObject({ mandatory: true, phase: 'available' });
    expect([controller.dismiss().ok, controller.deferInstall().ok]).toEqual([false, false]);
  });
});

/** Stands in for the platform's updater, and is controlled by the test. */
const startWindows = async (update: UpdateRecord, given: Partial<UpdateGiven> = {}) => {
  // Without a publisher name in this file, the controller would refuse to check, as the table of
  // disabled builds below shows.
  writeFileSync(join(folder, 'app-update.yml'), 'provider: generic\npublisherName: VarNelo Ltd\n');
  const done: unknown[] = [];
  // Filled when the controller creates the updater. Through it the fake reports back, as `check`
  // and `download` do.
  let news: UpdaterNews | undefined;
  const updater: Updater = {
    // Feeds and install options share the list `done`, so comparing the whole list also proves
    // that nothing else was requested.
    setFeed: (feed) => done.push(feed),
    check: async () => news?.onAvailable(update),
    download: async () => news?.onDownloaded(),
    quitAndInstall: (options) => done.push(options) > 0,
  };
  const launched = launch({
    createUpdater: (heard) => {
      news = heard;
      return updater;
    },
    ...given,
  });
  const checked = await launched.controller.checkOnce();
  return { ...launched, checked, done };
};

test('the setup program starts from a copy, with the data of the update', async () => {
  const source = join(folder, 'daw-plugin', 'ui');
  const temporary = join(folder, 'temporary');
  const written = join(folder, 'given.txt');
  mkdirSync(join(source, 'web'), { recursive: true });
  // Two leftovers: the first has the name of an earlier copy, with digits alone after the prefix,
  // and must be removed. The second merely resembles one and must stay.
  for (const name of ['VarNeloUpdate-12', 'VarNeloUpdate-12-notes'])
    mkdirSync(join(temporary, name), { recursive: true });
  const program = join(source, 'VarNeloSetupUI.exe');
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$0" "$@" > ${written}.part && mv ${written}.part ${written}\n`);
  chmodSync(program, 0o755);

  const { controller, studio, done } = await startWindows(
    { version: '2.0.0', files: [{ url: 'notes.txt' }, { url: 'Setup 2.EXE', sha512: 'digest=' }] },
    {
      fetchPolicy: async () => ({ feedUrl: 'https://updates.example/win/' }),
      handOff: createUpdateHandOff({
        resourcesPath: folder,
        tempDir: temporary,
        appExe: '/opt/Studio.exe',
        log: { warn: () => true },
      }),
    },
  );
  // The feed of the policy is used without its final slash. The list has no install options, so
  // the hand-off did not go through the updater.
  expect(done).toEqual([{ provider: 'generic', url: 'https://updates.example/win', channel: 'latest' }]);
  expect([await controller.handOff(), studio.hasEnded]).toEqual([{ ok: true }, true]);
  // The program runs as a separate process, and its file may appear after the hand-off has
  // answered.
  await vi.waitFor(() => expect(existsSync(written)).toBe(true));
  const [started, ...options] = readFileSync(written, 'utf8').trim().split('\n');
  expect(started).toMatch(/temporary\/VarNeloUpdate-\d{13}\/VarNeloSetupUI\.exe$/);
  // `notes.txt` is passed over for the file that ends in `.EXE`, whatever its case, and the blank
  // in its name becomes `%20` in the address.
  expect(options).toEqual([
    ...['--updating', '--version', '2.0.0', '--url', 'https://updates.example/win/Setup%202.EXE'],
    ...['--sha512', 'digest=', '--app', '/opt/Studio.exe'],
  ]);
  expect(readdirSync(temporary).toSorted().at(-1)).toMatch(/^VarNeloUpdate-\d{13}$/);
  expect(readdirSync(temporary)).toContain('VarNeloUpdate-12-notes');
  expect(readdirSync(temporary)).not.toContain('VarNeloUpdate-12');
});

test.each([
  [{ version: '2' }, 'the update has no installer listed'],
  [{ path: 'http://updates.example/Setup.exe', sha512: 'digest' }, 'the installer address must use HTTPS'],
  [{ path: 'Setup.exe', sha512: 'digest' }, 'the update window is not in this build'],
])('an invalid installer is refused: %j', async (update, reason) => {
  // The folder holds no setup program, so the third row fails for that reason although its address
  // is acceptable.
  const handOff = createUpdateHandOff({
    resourcesPath: folder,
    tempDir: folder,
    appExe: '',
    log: { warn: () => true },
  });
  const { controller, studio } = await startWindows({ version: '2', ...update }, { handOff });
  expect(await controller.handOff()).toEqual({ ok: false, reason });
  // A refused hand-off must leave the Studio running.
  expect(studio.hasEnded).toBe(false);
});

test.each([
  { name: 'after "Later"', act: 'deferInstall', isBusy: false, installed: [{ runsAgain: false }] },
  { name: 'after "Later", while something runs', act: 'deferInstall', isBusy: true, installed: [] },
  { name: 'after "Restart & update"', act: 'installNow', isBusy: false, installed: [{ runsAgain: true }] },
  { name: 'unasked', act: 'getState', isBusy: false, installed: [] },
] as const)('at the end a downloaded update is installed as the operator wants it: $name', async (given) => {
  const { controller, studio, done } = await startWindows({ version: '2.0.0' });
  await controller.approveDownload();
  // `getState` changes nothing and stands for an operator who made no choice.
  controller[given.act]();
  // Set after the choice, because what counts here is whether something runs at the end.
  studio.isBusy = given.isBusy;
  expect(controller.installAtEnd()).toBe(given.installed.length > 0);
  // For "Restart & update", two calls lead to a single installation. No feed is in the list, since
  // neither the environment nor the policy named one.
  expect(done).toEqual(given.installed);
});

test('a simulated update installs nothing at exit', async () => {
  const { controller } = await rehearse('ready-to-install');
  await controller.approveDownload();
  await vi.advanceTimersByTimeAsync(1);
  // The same choice makes a real update install at the end, so the refusal below is due to the
  // simulation.
  controller.deferInstall();
  expect(controller.installAtEnd()).toBe(false);
});

// The third row changes nothing: `launch` alone writes no `app-update.yml`, so no publisher is
// known.
test.each([
  { given: { isPackaged: false }, reason: 'updates are disabled in a development build' },
  { given: { platform: 'linux' }, reason: 'updates are disabled: this platform has no update signature check' },
  {
    given: {},
    reason: 'updates are disabled: this build cannot verify an installer signature (no publisherName)',
  },
])('a build that cannot verify updates does not look for them: $reason', async ({ given, reason }) => {
  const fetchPolicy = vi.fn();
  const { controller } = launch({ ...given, fetchPolicy });
  expect(await controller.checkOnce()).toEqual({ ok: false, reason });
  expect(controller.getState()).toMatchObject({ phase: 'idle', checked: false, disabledReason: reason });
  // The refusal comes before any request for the policy.
  expect(fetchPolicy).not.toHaveBeenCalled();
});

test('a policy with an unsafe feed is ignored, and a failed check is not shown', async () => {
  const { controller, told, done } = await startWindows(
    { version: '2.0.0' },
    {
      env: { VARNELO_UPDATE_PROVIDER: 'generic', VARNELO_UPDATE_URL: 'https://own.example//' },
      fetchPolicy: async () => ({ feedUrl: 'http://evil.example', message: 'Update now', frontEnds: {} }),
    },
  );
  // The HTTP address spoils the whole policy: its message and its `frontEnds` are dropped too, and
  // the feed of the environment applies.
  expect(controller.getState()).toMatchObject({ policyMessage: null, compatibility: null });
  expect(done).toEqual([{ provider: 'generic', url: 'https://own.example/stable', channel: 'latest' }]);
  expect(told).toContain('offer 2.0.0');

  const failing = await startWindows(
    {},
    { createUpdater: () => ({ check: () => Promise.reject('offline') }) as never },
  );
  // The phase becomes "error", but no "failed" line follows, so the operator sees no message.
  expect([failing.checked, failing.told]).toEqual([{ ok: false, reason: 'check failed' }, ['checking', 'error']]);
});

// Provider and channel are trimmed and put in lower case. An unknown channel such as "nightly"
// falls back to "stable".
test.each([
  [
    { PROVIDER: ' S3 ', S3_BUCKET: 'b', S3_PATH: 'p/', CHANNEL: ' Beta ' },
    { path: 'p/beta', channel: 'beta' },
  ],
  [{ PROVIDER: 'github', GITHUB_OWNER: 'o', GITHUB_REPO: 'r', CHANNEL: 'nightly' }, { channel: 'stable' }],
  [{ PROVIDER: 'github', GITHUB_OWNER: 'o' }, 'github provider requires owner and repo'],
  [{ PROVIDER: 'ftp' }, 'unsupported update provider "ftp"'],
])('the environment %j gives the feed %j', (variables, expected) => {
  const env = Object.fromEntries(Object.entries(variables).map(([name, value]) => [`VARNELO_UPDATE_${name}`, value]));
  const feed = resolveFeedConfig(readFeedConfig(env));
  // A string stands for the reason of a refusal, an object for part of the feed.
  expect(feed).toMatchObject(typeof expected === 'string' ? { reason: expected } : { feed: expected });
});

// The list under `publisherName` ends at the next key, so "C" is not a publisher. An indented key
// does not count, and neither does `null`.
test.each([
  ['publisherName: VarNelo Ltd', ['VarNelo Ltd']],
  ['url: x\r\npublisherName: ["A", \'B\', ]', ['A', 'B']],
  ['publisherName:\n  - "A"\n  - B\nprovider: generic\n  - C', ['A', 'B']],
  ['publisherName: null', []],
  [' publisherName: A', []],
])('publishers of %j', (text, names) => {
  expect(publisherNamesFromUpdateYml(text)).toEqual(names);
});
