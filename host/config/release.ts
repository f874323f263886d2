import { readFileSync } from 'node:fs';
import { isRecord, textOf } from '../../bridge/reading';

type Servers = { user: string; media: string };
/** What the installer has written beside the program. */
export type Release = {
  /** A release for everybody follows the environment file; one for the development servers stays with them. */
  environment: 'development' | 'production';
  /** Where the maker says which servers this version uses. */
  environmentFile: string;
  servers: Partial<Record<'development' | 'production', Servers>>;
};

const serversOf = (given: unknown): Servers | undefined => {
  if (!isRecord(given)) return undefined;
  const user = textOf(given.user);
  const media = textOf(given.media);
  return user && media ? { user, media } : undefined;
};

/** Nothing in a checkout. A file that is there makes the program a release, whatever it says. */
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
    // It stays a release, with what is built in.
  }
  const { environment, environmentFile, servers } = isRecord(given) ? given : {};
  const { development, production } = isRecord(servers) ? servers : {};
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
