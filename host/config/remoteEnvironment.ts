import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isRecord } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';

export type RemoteEnvironment = 'development' | 'production';

const PLATFORM_WORDS = new Map([
  ['win32', 'windows'],
  ['darwin', 'mac'],
]);
/** The file is shared with the phone apps, so it uses their names for platforms. */
export const platformKey = (platform: string): string => PLATFORM_WORDS.get(platform) ?? platform;

/** Stores which environment an installed release was last told to use. It outlives the profile and signing out. */
export const storedEnvironmentPath = (applicationDataFolder: string): string =>
  join(applicationDataFolder, 'VarNelo Vero', 'app-environment.json');

export const readStoredEnvironment = (path: string): RemoteEnvironment | undefined => {
  try {
    const { environment } = JSON.parse(readFileSync(path, 'utf8')) as { environment?: unknown };
    return environment === 'development' || environment === 'production' ? environment : undefined;
  } catch {
    return undefined;
  }
};

/** Throws unless the next start will be able to read it. */
export const writeStoredEnvironment = (path: string, environment: RemoteEnvironment): void => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileAtomically(path, JSON.stringify({ environment, savedAt: new Date().toISOString() }));
  if (readStoredEnvironment(path) !== environment) throw new Error('The file was written, but cannot be read.');
};

/** Versions that the file does not mention have been released to everybody. `undefined` when the file is not valid. */
export const environmentFromFile = (
  file: unknown,
  platform: string,
  version: string,
): RemoteEnvironment | undefined => {
  if (!isRecord(file)) return undefined;
  const versions = Object.hasOwn(file, platform) ? (file[platform] ?? undefined) : undefined;
  if (versions === undefined) return 'production';
  if (!isRecord(versions)) return undefined;
  const word = Object.hasOwn(versions, version) ? (versions[version] ?? 'prod') : 'prod';
  if (word === 'prod') return 'production';
  return word === 'dev' ? 'development' : undefined;
};

type Asked = { address: string; platform: string; version: string; withinMs: number };

/** `undefined` when no valid answer arrives in time. */
export const fetchRemoteEnvironment = async (asked: Asked): Promise<RemoteEnvironment | undefined> => {
  try {
    const address = new URL(asked.address);
    // Prevents an outdated copy from a cache.
    address.searchParams.set('t', String(Date.now()));
    const response = await fetch(address, { signal: AbortSignal.timeout(asked.withinMs) });
    if (!response.ok) return undefined;
    return environmentFromFile(await response.json(), platformKey(asked.platform), asked.version);
  } catch {
    return undefined;
  }
};
