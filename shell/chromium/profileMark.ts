import { readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';

const MARK = 'SingletonLock';
const BESIDE_IT = ['SingletonSocket', 'SingletonCookie'];

/**
 * Reads which browser uses the profile, for example "laptop.home-4711". The mark of a killed browser is still there.
 */
const readMark = (profileFolder: string): { computer?: string; processId?: number } => {
  try {
    const [, computer, processId] = readlinkSync(join(profileFolder, MARK)).match(/^(.+)-(\d+)$/) ?? [];
    return { computer, processId: Number(processId) };
  } catch {
    return {};
  }
};

/**
 * The name of the other computer that uses the profile, according to its mark. The browser would ask about it in its
 * own words. It may also be this computer, if its name changed with the network.
 */
export const otherComputer = (profileFolder: string): string | undefined => {
  const { computer } = readMark(profileFolder);
  return computer === hostname() ? undefined : computer;
};

export const removeMark = (profileFolder: string): void => {
  for (const name of [MARK, ...BESIDE_IT]) rmSync(join(profileFolder, name), { force: true });
};

/** A browser that crashed did not remove its mark, and the computer's name may have changed since it started. */
export const removeMarkOf = (processId: number, profileFolder: string): void => {
  if (readMark(profileFolder).processId === processId) removeMark(profileFolder);
};
