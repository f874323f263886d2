import { messageOf } from '../../bridge/reading';
import type { RemoteEnvironment } from './remoteEnvironment';

const FIRST_LAUNCH_WAIT_MS = 3000;
const BACKGROUND_WAIT_MS = 8000;
const BUSY_POLL_MS = 5000;
const PERIODIC_CHECK_MS = 15 * 60_000;
const FOCUS_CHECK_MIN_GAP_MS = 60_000;

type Given = {
  /** The environment that this process uses. */
  launchEnvironment: string;
  hasStoredEnvironment: boolean;
  fetchEnvironment: (withinMs: number) => Promise<RemoteEnvironment | undefined>;
  /** Throws when the next start could not read it. */
  storeEnvironment: (environment: RemoteEnvironment) => void;
  isBusy: () => boolean;
  signOut: () => Promise<unknown>;
  restart: () => void;
  log: { info: (line: string) => void; warn: (line: string) => void };
};

/**
 * Moves an installed release to other servers when its maker says so. This needs a restart. The new environment is
 * stored before anything is ended or restarted. Otherwise the next start would not know it, and would restart again.
 */
export const createRemoteEnvironmentSwitch = (given: Given) => {
  const { launchEnvironment, fetchEnvironment, storeEnvironment, isBusy, log } = given;
  let isSwitching = false;
  let isChecking = false;
  let lastCheckAt = 0;

  const switchTo = async (environment: RemoteEnvironment) => {
    isSwitching = true;
    log.info(`app-environment.json names ${environment} (running on ${launchEnvironment}) - switching`);
    while (isBusy()) await new Promise((resolve) => setTimeout(resolve, BUSY_POLL_MS).unref());
    try {
      storeEnvironment(environment);
    } catch (failure) {
      isSwitching = false;
      throw failure;
    }
    await given.signOut().catch((failure) => log.warn(`sign-out before the switch failed: ${messageOf(failure)}`));
    given.restart();
  };

  const check = async ({ force = false } = {}): Promise<void> => {
    if (isSwitching || isChecking || (!force && Date.now() - lastCheckAt < FOCUS_CHECK_MIN_GAP_MS)) return;
    isChecking = true;
    lastCheckAt = Date.now();
    try {
      const environment = await fetchEnvironment(BACKGROUND_WAIT_MS);
      if (environment && environment !== launchEnvironment) await switchTo(environment);
    } catch (failure) {
      log.warn(`app-environment.json check failed: ${messageOf(failure)}`);
    } finally {
      isChecking = false;
    }
  };

  return {
    check,
    /** True when the start may continue. Otherwise the Studio is about to restart. */
    prepareFirstLaunch: async (): Promise<boolean> => {
      if (given.hasStoredEnvironment) return true;
      const answer = await fetchEnvironment(FIRST_LAUNCH_WAIT_MS);
      const environment = answer ?? (launchEnvironment === 'production' ? 'production' : 'development');
      lastCheckAt = Date.now();
      try {
        storeEnvironment(environment);
      } catch (failure) {
        log.warn(`could not keep the environment: ${messageOf(failure)}`);
        return true;
      }
      if (environment === launchEnvironment) {
        log.info(`first launch on ${environment}${answer ? '' : ' (no answer - the build default)'}`);
        return true;
      }
      log.info(`first launch: app-environment.json names ${environment} - restarting on it`);
      given.restart();
      return false;
    },
    startChecks: () => {
      check({ force: true });
      setInterval(() => check({ force: true }), PERIODIC_CHECK_MS).unref();
    },
  };
};
