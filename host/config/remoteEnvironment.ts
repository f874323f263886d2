import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** The environment that an installed release was last told to use. It outlives the profile and signing out. */
export const storedEnvironmentPath = (applicationDataFolder: string): string =>
  join(applicationDataFolder, 'VarNelo Vero', 'app-environment.json');

export const readStoredEnvironment = (path: string): 'development' | 'production' | undefined => {
  try {
    const { environment } = JSON.parse(readFileSync(path, 'utf8')) as { environment?: unknown };
    return environment === 'development' || environment === 'production' ? environment : undefined;
  } catch {
    return undefined;
  }
};
