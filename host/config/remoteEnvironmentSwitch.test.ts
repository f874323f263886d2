/*
 * Checks how an installed release follows the environment file: what a file means for one version,
 * what happens at a first launch, and how a running Studio moves to other servers. The fakes write
 * each effect into one list, so the tests compare the order of the steps as well as their outcome.
 * Fake time steps through the polling and the pause between checks.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { environmentFromFile, type RemoteEnvironment } from './remoteEnvironment';
import { createRemoteEnvironmentSwitch } from './remoteEnvironmentSwitch';

// The clock has to start far from zero. The time of the last check begins at 0, and an unforced
// check within 60 seconds of it would be skipped.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-05-01') }));
afterEach(() => void vi.useRealTimers());

// The version asked about is 1.0.0. A platform or version that is not mentioned, or is null, means
// production, while a wrong form or spelling gives `undefined`.
test.each([
  [{}, 'production'],
  [{ linux: null }, 'production'],
  [{ linux: { '2.0.0': 'dev' } }, 'production'],
  [{ linux: { '1.0.0': 'dev' } }, 'development'],
  [{ linux: { '1.0.0': 'prod' } }, 'production'],
  [{ linux: { '1.0.0': 'DEV' } }, undefined],
  [{ linux: ['dev'] }, undefined],
  [[], undefined],
])('%j means %s', (file, environment) => {
  expect(environmentFromFile(file, 'linux', '1.0.0')).toBe(environment);
});

/**
 * The process runs on development and the file names production by default, so a check leads to a
 * switch unless a test changes that.
 */
const start = ({ stored = true, answer = 'production' as RemoteEnvironment | 'none', canStore = true } = {}) => {
  const done: string[] = [];
  let isBusy = false;
  const remote = createRemoteEnvironmentSwitch({
    launchEnvironment: 'development',
    hasStoredEnvironment: stored,
    fetchEnvironment: async () => {
      done.push('asked');
      return answer === 'none' ? undefined : answer;
    },
    storeEnvironment: (environment) => {
      // Throws before the entry is written, so a failed attempt leaves no `kept` in the list.
      if (!canStore) throw new Error('Disk full.');
      done.push(`kept ${environment}`);
    },
    isBusy: () => isBusy,
    signOut: async () => done.push('signed out'),
    restart: () => done.push('restarted'),
    log: { info: () => {}, warn: (line) => done.push(line) },
  });
  return {
    ...remote,
    done,
    setBusy: (given: boolean) => {
      isBusy = given;
    },
  };
};

// Without an answer, the environment of this launch is stored. If storing fails, the start
// continues: a restart would find nothing stored and begin the same round again.
test.each([
  [{ stored: true }, true, []],
  [{ stored: false }, false, ['asked', 'kept production', 'restarted']],
  [{ stored: false, answer: 'none' as const }, true, ['asked', 'kept development']],
  [{ stored: false, canStore: false }, true, ['asked', 'could not keep the environment: Disk full.']],
])('a first launch with %j continues: %s', async (given, goesOn, done) => {
  const remote = start(given);
  expect(await remote.prepareFirstLaunch()).toBe(goesOn);
  expect(remote.done).toEqual(done);
});

test('the environment is not changed on air', async () => {
  const remote = start();
  remote.setBusy(true);
  // Not awaited, because the check does not end while the Studio is busy. The timers have to be
  // moved on first.
  remote.check({ force: true });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(remote.done).toEqual(['asked']);
  remote.setBusy(false);
  // The busy state is polled every 5 seconds, so the switch follows within one interval. Storing
  // comes before signing out, and the restart is last.
  await vi.advanceTimersByTimeAsync(5000);
  expect(remote.done).toEqual(['asked', 'kept production', 'signed out', 'restarted']);
});

test('if the new environment cannot be stored, nobody is signed out and it is fetched again', async () => {
  const remote = start({ canStore: false });
  await remote.check();
  // No time has passed since the first check, so this one is skipped and adds nothing to the list.
  await remote.check();
  expect(remote.done).toEqual(['asked', 'app-environment.json check failed: Disk full.']);
  // The pause is over at exactly 60 seconds. The next check adds a question and a failure, which
  // makes four entries.
  await vi.advanceTimersByTimeAsync(60_000);
  await remote.check();
  expect(remote.done).toHaveLength(4);
});
