import { readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';

const MARK = 'SingletonLock';
const BESIDE_IT = ['SingletonSocket', 'SingletonCookie'];

/** Which browser uses the profile, as in "laptop.home-4711". One that was killed has left its mark there. */
const readMark = (profileFolder: string): { computer?: string; processId?: number } => {
  try {
    const [, computer, processId] = readlinkSync(join(profileFolder, MARK)).match(/^(.+)-(\d+)$/) ?? [];
    return { computer, processId: Number(processId) };
  } catch {
    return {};
  }
};

/**
 * The other computer on which the profile is in use, as far as its mark says. The browser would ask about it in words
 * of its own. It may be this computer, under the name that it had before it changed networks.
 */
export const otherComputer = (profileFolder: string): string | undefined => {
  const { computer } = readMark(profileFolder);
  return computer === hostname() ? undefined : computer;
};

export const removeMark = (profileFolder: string): void => {
  for (const name of [MARK, ...BESIDE_IT]) rmSync(join(profileFolder, name), { force: true });
};

/** A browser that has crashed did not remove its own, and the computer may have changed its name since it started. */
export const removeMarkOf = (processId: number, profileFolder: string): void => {
  if (readMark(profileFolder).processId === processId) removeMark(profileFolder);
};
