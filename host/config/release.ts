import { readFileSync } from 'node:fs';
import { fieldsOf, isRecord, textOf } from '../../bridge/reading';

type Servers = { user: string; media: string };
/** The settings that the installer has written beside the program. */
export type Release = {
  /**
   * A release for everybody ("production") follows the environment file. One for the development servers always uses
   * those.
   */
  environment: 'development' | 'production';
  /** The address of the maker's file that says which servers each version uses. */
  environmentFile: string;
  servers: Partial<Record<'development' | 'production', Servers>>;
};

const serversOf = (given: unknown): Servers | undefined => {
  if (!isRecord(given)) return undefined;
  const user = textOf(given.user);
  const media = textOf(given.media);
  return user && media ? { user, media } : undefined;
};

/** `undefined` in a checkout. If the file exists, the program is a release, whatever the file contains. */
export const readRelease = (file: string): Release | undefined => {
  let text = '';
  try {
    text = readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
  let given: unknown;
  try {
    given = JSON.parse(text);
  } catch {
    // An unreadable file still makes it a release, with the built-in settings.
  }
  const { environment, environmentFile, servers } = fieldsOf(given);
  const { development, production } = fieldsOf(servers);
  const own = { development: serversOf(development), production: serversOf(production) };
  return {
    environment: environment === 'development' ? 'development' : 'production',
    environmentFile: textOf(environmentFile),
    servers: {
      ...(own.development && { development: own.development }),
      ...(own.production && { production: own.production }),
    },
  };
};
