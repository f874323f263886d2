/*
 * Decides which environment a run uses and derives the server addresses from it. A packaged
 * production release follows its stored environment file, and other runs follow the environment
 * variable and the kind of build. All addresses come from one call, so the user, media and sign-in
 * relay servers belong together. The result also carries the facts behind the decision, which
 * other code needs for switching environments and for the start-up message.
 */
import packageManifest from '../../package.json' with { type: 'json' };
import type { Release } from './release';
import { readStoredEnvironment, storedEnvironmentPath } from './remoteEnvironment';
import { type Environment, resolveEnvironment } from './resolveEnvironment';

/** The version of the server contract that this build speaks, the same in every environment. */
export const SERVER_COMPAT_APP_VERSION = '3.0.0';
const DOMAIN = 'varnelo.example';

/** Only a relay on this computer: what an operator agrees to must not go in the clear over a network. */
const localRelayOf = (address = ''): string => {
  // The `URL` constructor throws on text that it cannot parse, so this check comes first.
  if (!URL.canParse(address)) return '';
  // `hostname` keeps the brackets of an IPv6 address, hence `[::1]` in the list. Returning the
  // origin drops a path, a query and a user name, and keeps the port.
  const { protocol, hostname, origin } = new URL(address);
  return protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname) ? `${origin}/` : '';
};

type Given = { env: NodeJS.ProcessEnv; isPackaged: boolean; applicationDataFolder: string; release?: Release };

export type ServerUrls = ReturnType<typeof resolveUrls>;

/** The one answer to which servers this run talks to. */
export const resolveUrls = ({ env, isPackaged, applicationDataFolder, release }: Given) => {
  // Without release settings, a packaged build counts as one for production.
  const packagedEnvironment = release?.environment ?? 'production';
  const remoteEnabled = isPackaged && packagedEnvironment === 'production';
  const remoteFile = remoteEnabled && applicationDataFolder ? storedEnvironmentPath(applicationDataFolder) : '';
  // `undefined` covers both a missing file and one that names no known environment.
  const stored = remoteFile ? readStoredEnvironment(remoteFile) : undefined;
  // With the remote environment enabled, `VARNELO_ENV` has no effect, and a release without a
  // valid stored file runs on development.
  const environment: Environment = remoteEnabled
    ? (stored ?? 'development')
    : resolveEnvironment(env.VARNELO_ENV, isPackaged, packagedEnvironment);

  // `||` rather than `??`, so that a blank variable also gives the default. The ports below work
  // the same way.
  const localIP = env.VARNELO_LOCAL_HOST?.trim() || '127.0.0.1';
  // Each pair falls back on its own: a release that names just its production servers still has
  // the built-in development ones.
  const baseURLs = {
    localUser: `http://${localIP}:${env.VARNELO_LOCAL_USER_PORT || 8555}/`,
    localMedia: `http://${localIP}:${env.VARNELO_LOCAL_MEDIA_PORT || 6970}/`,
    developmentUser: release?.servers.development?.user ?? `https://user.dev.${DOMAIN}/`,
    developmentMedia: release?.servers.development?.media ?? `https://media.dev.${DOMAIN}/`,
    productionUser: release?.servers.production?.user ?? `https://user.${DOMAIN}/`,
    productionMedia: release?.servers.production?.media ?? `https://media.${DOMAIN}/`,
  };
  // Outside the local environment the variable is ignored, so a leftover setting cannot redirect
  // sign-in.
  const localRelay = environment === 'local' ? localRelayOf(env.VARNELO_LOCAL_RELAY_URL) : '';
  // A local run without a valid local relay signs in through the development user server, while
  // its user and media servers stay local.
  const servers = {
    local: { user: baseURLs.localUser, media: baseURLs.localMedia, relay: localRelay || baseURLs.developmentUser },
    development: { user: baseURLs.developmentUser, media: baseURLs.developmentMedia, relay: baseURLs.developmentUser },
    production: { user: baseURLs.productionUser, media: baseURLs.productionMedia, relay: baseURLs.productionUser },
  }[environment];

  // `callback` and `consent/` are appended directly, so a relay address must end in a slash.
  // Remote guests are on unless the variable is exactly `false` in lower case: unset, empty or
  // `False` leaves them on.
  return {
    ENVIRONMENT: environment,
    IS_PACKAGED: isPackaged,
    PACKAGED_ENVIRONMENT: packagedEnvironment,
    REMOTE_ENVIRONMENT_ENABLED: remoteEnabled,
    REMOTE_ENVIRONMENT_FILE: remoteFile,
    HAS_STORED_REMOTE_ENVIRONMENT: stored !== undefined,
    localIP,
    domainURL: DOMAIN,
    appVersion: packageManifest.version,
    SERVER_COMPAT_APP_VERSION,
    OAUTH_RELAY_COMPAT_APP_VERSION: SERVER_COMPAT_APP_VERSION,
    baseURLs,
    serverUrlUser: servers.user,
    serverUrlMedia: servers.media,
    oauthRelayServerUrl: servers.relay,
    redirectCallbackUrl: `${servers.relay}callback`,
    /** Where a local relay has its own pages in place of the providers'; empty with a public one. */
    localConsentUrl: localRelay && `${localRelay}consent/`,
    FEATURE_REMOTE_GUESTS: env.FEATURE_REMOTE_GUESTS?.trim() !== 'false',
  };
};

/** Tells a developer which servers this run talks to. */
export const announceEnvironment = ({
  ENVIRONMENT,
  serverUrlUser,
  serverUrlMedia,
  redirectCallbackUrl,
}: ServerUrls) => {
  if (ENVIRONMENT === 'production') return;
  const addresses = `user ${serverUrlUser}, media ${serverUrlMedia}, callback ${redirectCallbackUrl}`;
  console.info(`Starting with ${ENVIRONMENT.toUpperCase()} Environment: ${addresses}`);
};
