import { version } from '../../package.json';
import type { Environment } from './resolveEnvironment';

/** The version of the server contract that this build uses, in every environment. */
export const SERVER_COMPAT_APP_VERSION = '3.0.0';
const DOMAIN = 'varnelo.example';

/** Accepts only a relay on this computer: an operator's consent must not be sent unencrypted over a network. */
const localRelayOf = (address = ''): string => {
  if (!URL.canParse(address)) return '';
  const { protocol, hostname, origin } = new URL(address);
  return protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname) ? `${origin}/` : '';
};

type Servers = { user: string; media: string };
type Given = {
  environment: Environment;
  env: NodeJS.ProcessEnv;
  /** The servers that a release names instead of the built-in ones. */
  servers?: Partial<Record<'development' | 'production', Servers>>;
};

export type ServerAddresses = ReturnType<typeof serverAddresses>;

/** The addresses of an environment's servers, and the contract version for them. */
export const serverAddresses = ({ environment, env, servers: named }: Given) => {
  const localIP = env.VARNELO_LOCAL_HOST?.trim() || '127.0.0.1';
  const baseURLs = {
    localUser: `http://${localIP}:${env.VARNELO_LOCAL_USER_PORT || 8555}/`,
    localMedia: `http://${localIP}:${env.VARNELO_LOCAL_MEDIA_PORT || 6970}/`,
    developmentUser: named?.development?.user ?? `https://user.dev.${DOMAIN}/`,
    developmentMedia: named?.development?.media ?? `https://media.dev.${DOMAIN}/`,
    productionUser: named?.production?.user ?? `https://user.${DOMAIN}/`,
    productionMedia: named?.production?.media ?? `https://media.${DOMAIN}/`,
  };
  const localRelay = environment === 'local' ? localRelayOf(env.VARNELO_LOCAL_RELAY_URL) : '';
  const servers = {
    local: { user: baseURLs.localUser, media: baseURLs.localMedia, relay: localRelay || baseURLs.developmentUser },
    development: { user: baseURLs.developmentUser, media: baseURLs.developmentMedia, relay: baseURLs.developmentUser },
    production: { user: baseURLs.productionUser, media: baseURLs.productionMedia, relay: baseURLs.productionUser },
  }[environment];

  return {
    ENVIRONMENT: environment,
    localIP,
    domainURL: DOMAIN,
    appVersion: version,
    SERVER_COMPAT_APP_VERSION,
    OAUTH_RELAY_COMPAT_APP_VERSION: SERVER_COMPAT_APP_VERSION,
    baseURLs,
    serverUrlUser: servers.user,
    serverUrlMedia: servers.media,
    oauthRelayServerUrl: servers.relay,
    redirectCallbackUrl: `${servers.relay}callback`,
    /** Where a local relay has its own pages in place of the providers'; empty with a public relay. */
    localConsentUrl: localRelay && `${localRelay}consent/`,
    FEATURE_REMOTE_GUESTS: env.FEATURE_REMOTE_GUESTS?.trim() !== 'false',
  };
};
