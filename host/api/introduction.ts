/*
 * Describes the running client to the servers, as metadata and as headers. The metadata is built
 * once per introduction, while `headersFor` works out the headers at each call, because they
 * depend on the server.
 */
import type { ServerAddresses } from '../config/serverAddresses';
import type { Introduction } from './serverClients';

const NAMES = {
  desktop: { registrationSource: 'studio_desktop', broadcastSource: 'studio_desktop' },
  web: { registrationSource: 'studio_web', broadcastSource: 'studio_web' },
} as const;

type Named = { kind: keyof typeof NAMES; urls: ServerAddresses; os: string };

export const clientMetadata = ({ kind, urls, os }: Named): Introduction['metadata'] => ({
  appVersion: urls.appVersion,
  version: urls.appVersion,
  buildVersion: urls.appVersion,
  clientVersion: urls.appVersion,
  appBuildNumber: urls.appVersion,
  platform: kind,
  clientType: kind,
  deviceType: kind,
  devicePlatform: 'pc',
  ...NAMES[kind],
  os,
  environment: urls.ENVIRONMENT,
});

export const introduceDesktop = (urls: ServerAddresses, os: string): Introduction => ({
  metadata: clientMetadata({ kind: 'desktop', urls, os }),
  // Spreading `false` adds nothing, so `media` gets no `X-App-Build` header. In a local run, the
  // relay is sent "development" and the other servers "local".
  headersFor: (server) => ({
    'X-VarNelo-Client': 'desktop',
    'X-Client-Type': 'desktop',
    'X-Platform': 'desktop',
    ...(server !== 'media' && { 'X-App-Build': urls.appVersion }),
    // A local run uses the public relay, which does not know the environment "local".
    'X-Environment': server === 'relay' && urls.ENVIRONMENT === 'local' ? 'development' : urls.ENVIRONMENT,
  }),
});
