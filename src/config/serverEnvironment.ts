import { version } from '../../package.json';
import type { StudioRuntime } from './studioRuntime';

export type ServerEnvironment = 'local' | 'development' | 'production';
type Servers = { user: string; media: string };

const SERVERS: Record<ServerEnvironment, Servers> = {
  local: { user: 'http://127.0.0.1:8555/', media: 'http://127.0.0.1:6970/' },
  development: { user: 'https://user.dev.varnelo.example/', media: 'https://media.dev.varnelo.example/' },
  production: { user: 'https://user.varnelo.example/', media: 'https://media.varnelo.example/' },
};

type Given = {
  /** The environment that the pages were built for. */
  buildWord: string;
  hostWord?: string;
  localServers?: Servers;
};

/** A release uses the same servers as its host. Local and development builds always use their own. */
export const resolveServers = ({ buildWord, hostWord, localServers }: Given) => {
  const baked = Object.hasOwn(SERVERS, buildWord) ? (buildWord as ServerEnvironment) : 'development';
  const followsHost = baked === 'production' && (hostWord === 'development' || hostWord === 'production');
  const environment = followsHost ? hostWord : baked;
  const servers = (environment === 'local' && localServers) || SERVERS[environment];
  // The local servers have no relay for sign-ins through a browser.
  const relay = SERVERS[environment === 'production' ? 'production' : 'development'].user;
  return {
    ENVIRONMENT: environment,
    serverUrlUser: servers.user,
    serverUrlMedia: servers.media,
    oauthRelayServerUrl: relay,
    redirectCallbackUrl: `${relay}callback`,
  };
};

const BUILD_WORD = typeof __VARNELO_ENVIRONMENT__ === 'undefined' ? 'local' : __VARNELO_ENVIRONMENT__;
const page = typeof window === 'undefined' ? undefined : window;

/** These never change while the page is open: the host restarts the program to change its environment. */
export const { ENVIRONMENT, serverUrlUser, serverUrlMedia, oauthRelayServerUrl, redirectCallbackUrl } = resolveServers({
  buildWord: BUILD_WORD,
  hostWord: page?.varneloRuntimeEnvironment,
  localServers: page?.varneloLocalServers,
});

/** The version of the server API that the pages use. */
export const SERVER_COMPAT_APP_VERSION = '3.0.0';
export const appVersion = version;
export const desktopDisplayVersion = '1.0.0';
export const studioDisplayVersion = '1.0.0';

export const displayVersionForRuntime = (runtime: StudioRuntime): string =>
  runtime === 'desktop' ? desktopDisplayVersion : studioDisplayVersion;
export const displayReleaseForRuntime = (runtime: StudioRuntime): string =>
  `Beta Version ${displayVersionForRuntime(runtime)}`;

/** Writes the build for support, and in development also the servers. */
export const announceEnvironment = (): void => {
  window.__VARNELO_BAKED_ENVIRONMENT__ = `varnelo:baked-env:${BUILD_WORD}`;
  if (ENVIRONMENT === 'production') return;
  console.info(`Starting with ${ENVIRONMENT.toUpperCase()} Environment`, {
    serverUrlUser,
    serverUrlMedia,
    redirectCallbackUrl,
  });
};
