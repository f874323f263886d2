/*
 * Plays the part of an updater with timers, so the controller and the page can go through each
 * case without a server. The scenario fixes what a check finds and how a download goes. Apart from
 * the check that stays pending, `check` and `download` resolve once their timer is set, and the
 * outcome arrives later through the callbacks. Each created updater has its own record of whether
 * the download is finished, which `quitAndInstall` consults.
 */
import type { CreateUpdater } from './updater';

/**
 * "never" leaves the check pending, so the state stays at "checking". "staged" reports an update
 * and its finished download in the same timer callback.
 */
type Check = 'nothing' | 'never' | 'update' | 'staged';
/**
 * "held" reports 50 percent once and then stays there, without an end or an error.
 */
type Download = 'progress' | 'at once' | 'held' | { error: string };
type Scenario = { check: Check; download?: Download; isStaged?: true };

const SCENARIOS: Record<string, Scenario> = {
  none: { check: 'nothing' },
  available: { check: 'update', download: 'progress' },
  downloading: { check: 'update', download: 'progress' },
  'download-complete': { check: 'update', download: 'at once' },
  'download-failed': { check: 'update', download: { error: 'Simulated download failure: connection reset' } },
  'verification-failed': {
    check: 'update',
    download: { error: 'Simulated verification failure: sha512 checksum mismatch' },
  },
  'ready-to-install': { check: 'update', download: 'at once', isStaged: true },
  'design-parity-ready': { check: 'staged', download: 'at once', isStaged: true },
  'design-parity-checking': { check: 'never' },
  'design-parity-none': { check: 'nothing' },
  'design-parity-available': { check: 'update', download: 'progress' },
  'design-parity-downloading': { check: 'update', download: 'held' },
  'design-parity-error': {
    check: 'update',
    download: { error: 'The update could not be downloaded. Your installed version is unchanged.' },
  },
  'design-parity-required': { check: 'update', download: 'progress' },
  'deferred-live': { check: 'update', download: 'progress' },
};
export const REQUIRED_SCENARIO = 'design-parity-required';

/** The name of a scenario, regardless of case and spaces. `undefined` for any other text. */
export const simulationScenario = (given = ''): string | undefined => {
  const name = given.trim().toLowerCase();
  // `Object.hasOwn` keeps inherited names such as "constructor" from passing as scenarios.
  return Object.hasOwn(SCENARIOS, name) ? name : undefined;
};

const STEP_PERCENT = 5;
/** Slow enough to follow. */
const STEP_MS = 260;
const MB = 1024 * 1024;
const BYTES_PER_SECOND = 5 * MB;
const NOTES = 'Smoother transitions.\nGuests reconnect faster.\nSmaller corrections.';

/** These timers must not keep the program running. */
const schedule = (callback: () => void, delayMs = 0) => void setTimeout(callback, delayMs).unref();

/** Simulates an update without a server, to try out each case. It installs nothing. */
export const createSimulatedUpdater = (name: string): CreateUpdater => {
  const { check, download, isStaged = false } = SCENARIOS[name] ?? { check: 'nothing' };
  const version = name.startsWith('design-parity-') ? '3.1.0' : '1.1.0';
  const update = { version, releaseDate: '2026-07-25T00:00:00.000Z', releaseNotes: NOTES };

  return ({ onNothing, onAvailable, onProgress, onDownloaded, onError }) => {
    let isDownloaded = isStaged;
    const finish = () => {
      isDownloaded = true;
      onDownloaded();
    };
    // Reports a step and then schedules the next one. Starting at 5, it reports 5, 10 and so on up
    // to 100, which makes 20 reports. The call with 105 finishes the download, after at least 21 ×
    // 260 = 5460 ms in all. At 5 percent, 6 of the 120 MB count as transferred.
    const advance = (percent: number) => {
      if (percent > 100) return finish();
      const total = 120 * MB;
      onProgress({ percent, transferred: (percent / 100) * total, total, bytesPerSecond: BYTES_PER_SECOND });
      schedule(() => advance(percent + STEP_PERCENT), STEP_MS);
    };

    return {
      setFeed: () => {},
      check: async () => {
        if (check === 'never') return new Promise(() => {});
        if (check === 'nothing') return schedule(onNothing);
        schedule(() => {
          onAvailable(update);
          // Has to follow `onAvailable`, which would otherwise set the phase back from
          // "downloaded" to "available". `isDownloaded` is already true here through `isStaged`.
          if (check === 'staged') onDownloaded();
        });
      },
      download: async () => {
        if (typeof download === 'object') schedule(() => onError(new Error(download.error)));
        else if (download === 'at once') schedule(finish);
        else if (download === 'progress') schedule(() => advance(STEP_PERCENT), STEP_MS);
        else {
          const half = { percent: 50, transferred: 50 * MB, total: 100 * MB, bytesPerSecond: BYTES_PER_SECOND };
          schedule(() => onProgress(half));
        }
      },
      quitAndInstall: () => {
        if (!isDownloaded) throw new Error('Simulated install requested before the download completed.');
        // Tells the caller that the updater does not end the program, so the exit must go on by
        // itself.
        return false;
      },
    };
  };
};
