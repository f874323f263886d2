import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { pageStorageFolder } from '../../host/pageStorage/pageStorage';
import { startDisplay } from './display';
import { answerFileDialogs } from './fileDialogs';
import { killAll, type RunningProcess } from './processes';
import { type Plain, type RunningService, startService } from './service';
import { reachWorkspace, type SignedInStudio } from './signedIn';
import type { Pluggable, SoundServer } from './soundServer';
import {
  type Computer,
  keepEvidence,
  prepareComputer,
  type StartOptions,
  type Studio,
  test as withComputer,
} from './studio';
import { startTwoDisplays } from './twoDisplays';

type Options<Name extends string = string> = Pick<StartOptions, 'browserSwitches'> & {
  production?: object;
  plain?: Plain;
  hasTwoDisplays?: true;
  /** Their tones, by their names. The first one is the default. A computer without `microphones` has no sound. */
  microphones?: Record<Name, number>;
};
type AccountFields = Parameters<RunningService['createAccount']>[0];

type Entered<Name extends string = string> = SignedInStudio & {
  computer: Computer;
  dialogs: ReturnType<typeof answerFileDialogs>;
  sound: SoundServer;
  microphones: Record<Name, Pluggable>;
};
export type Enter = <Name extends string>(
  options?: Options<Name>,
  accountFields?: AccountFields,
) => Promise<Entered<Name>>;

/** What a Studio finds when it starts. */
type Kind = { browserSwitches: string[]; hasTwoDisplays: boolean; hasSound: boolean };

type UsedComputer = {
  computer: Computer;
  enter: (options: Options, accountFields: AccountFields) => Promise<Entered>;
  /** Signs out, and removes what the test has started, plugged in and stored. Returns whether the next test can enter. */
  leave: () => Promise<boolean>;
  end: () => Promise<void>;
};

/** The programs that a test has started, with all that those have started. `lasting` are the programs of the computer. */
const startedByTest = (found: RunningProcess[], lasting: Set<number>): RunningProcess[] => {
  const byId = new Map(found.map((one) => [one.id, one]));
  const isIt = ({ id, parent }: RunningProcess): boolean => {
    if (parent === process.pid) return !lasting.has(id);
    const above = byId.get(parent);
    return above !== undefined && isIt(above);
  };
  return found.filter(isIt);
};

/** A computer on which a Studio keeps running from one test to the next. */
const startUsedComputer = async ({ browserSwitches, hasTwoDisplays, hasSound }: Kind): Promise<UsedComputer> => {
  const own = await prepareComputer(await (hasTwoDisplays ? startTwoDisplays() : startDisplay()));
  const dialogs = answerFileDialogs(own);
  await own.startKeyring();
  const sound = hasSound ? await own.startSound() : ({} as SoundServer);
  const lasting = new Set(own.processes().map(({ id }) => id));
  let service = await startService();

  let studio: Studio | undefined;
  let page: Page | undefined;
  /** A Studio remembers how often its page has died. */
  let isHurt = false;
  const start = ({ env, ...options }: StartOptions = {}) => {
    isHurt = false;
    studio = own.start({ browserSwitches, ...options, env: { ...service.studioEnvironment, ...dialogs.env, ...env } });
    lasting.add(studio.host.pid ?? 0);
    return studio;
  };
  const signal: Computer['signal'] = (...given) => {
    isHurt = true;
    return own.signal(...given);
  };
  const computer = { ...own, start, signal };

  return {
    computer,
    enter: async ({ production, plain, microphones = {} }, accountFields) => {
      const plugged = Object.entries(microphones).map(([name, hertz]) => [name, sound.addMicrophone(name, { hertz })]);
      if (plain) await service.bePlain(plain);
      const account = await service.createAccount(accountFields);
      studio ??= start();
      page ??= await studio.page();
      await reachWorkspace(page, account, production);
      return { studio, page, service, account, computer, dialogs, sound, microphones: Object.fromEntries(plugged) };
    },
    leave: async () => {
      if (isHurt || !studio || studio.host.exitCode !== null || studio.host.signalCode !== null) return false;
      // The next test gets a driver that knows nothing of this one.
      await page?.context().browser()?.close();
      page = await studio.page();
      await page.evaluate(() => window.varnelo?.auth?.logout?.());
      await Promise.all([page.waitForEvent('load', { timeout: 10_000 }), page.evaluate(() => location.reload())]);
      await page.getByLabel('Email').waitFor({ timeout: 10_000 });
      killAll(startedByTest(own.processes(), lasting));
      if (hasSound) sound.unplugAll();
      dialogs.reset();
      await page.evaluate(() => localStorage.clear());
      const files = readdirSync(own.home, { withFileTypes: true }).filter((entry) => entry.isFile());
      for (const left of [
        pageStorageFolder(own.profile),
        join(own.home, 'Videos'),
        ...files.map(({ name }) => join(own.home, name)),
      ])
        rmSync(left, { recursive: true, force: true });
      await service.end();
      service = await startService({ env: service.studioEnvironment });
      return true;
    },
    end: async () => {
      own.end();
      await service.end();
    },
  };
};

/** Each of them takes up to a gigabyte of memory. */
const KEPT_COMPUTERS = 2;

/**
 * A test that can `enter` a Studio that is already running: that costs a third of a start. Everybody signs in with an
 * account and a service of their own, but the settings and files of the computer may be left from an earlier test. A test
 * that needs a new computer takes `computer`.
 */
export const test = withComputer.extend<{ enter: Enter; free: Map<string, UsedComputer> }>({
  free: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner wants to see what a fixture uses
    async ({}, use) => {
      const free = new Map<string, UsedComputer>();
      await use(free);
      for (const { end } of free.values()) await end();
    },
    { scope: 'worker' },
  ],
  enter: async ({ free, task }, use) => {
    const entered = new Map<string, UsedComputer>();
    await use(async (options = {}, accountFields = {}) => {
      const { browserSwitches = [], hasTwoDisplays = false, microphones } = options;
      const kind = { browserSwitches, hasTwoDisplays, hasSound: microphones !== undefined };
      const key = JSON.stringify(kind);
      const used = free.get(key) ?? (await startUsedComputer(kind));
      free.delete(key);
      entered.set(key, used);
      return used.enter(options, accountFields);
    });
    for (const [key, used] of entered) {
      const hasFailed = task.result?.state === 'fail';
      if (hasFailed) keepEvidence(used.computer, task.name);
      const isFree =
        !hasFailed && (await used.leave().catch((error: Error) => console.warn(`${task.name}: ${error.message}`)));
      if (isFree) free.set(key, used);
      else await used.end();
    }
    const [oldest] = free;
    if (oldest && free.size > KEPT_COMPUTERS) {
      free.delete(oldest[0]);
      await oldest[1].end();
    }
  },
});
