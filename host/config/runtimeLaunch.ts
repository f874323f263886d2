import { isLoopbackDevelopmentServer } from './runtimePackaging';

export const DEV_SERVER_ARG_PREFIX = '--varnelo-dev-server-url=';
export const BRANDED_DEV_RUNTIME_ARG = '--varnelo-branded-dev-runtime=1';

export const normalizeLoopbackDevServerUrl = (value = ''): string =>
  isLoopbackDevelopmentServer(value.trim()) ? new URL(value.trim()).href.replace(/\/$/, '') : '';

/** The address of the development server whose pages this run shows; empty in every other run. */
export const resolveRuntimeDevServerUrl = ({ envUrl, argv }: { envUrl?: string; argv: readonly string[] }): string => {
  const fromEnvironment = normalizeLoopbackDevServerUrl(envUrl);
  if (fromEnvironment) return fromEnvironment;
  const given = argv.find((argument) => argument.startsWith(DEV_SERVER_ARG_PREFIX));
  if (!given) return '';
  try {
    return normalizeLoopbackDevServerUrl(decodeURIComponent(given.slice(DEV_SERVER_ARG_PREFIX.length)));
  } catch {
    return '';
  }
};

export const resolveBrandedDevelopmentRuntime = ({
  envMarker,
  argv,
}: {
  envMarker?: string;
  argv: readonly string[];
}): '1' | '' => (envMarker?.trim() === '1' || argv.includes(BRANDED_DEV_RUNTIME_ARG) ? '1' : '');

/** The settings of this run that say which servers it uses, as `NAME=value`. A link starts the Studio without them. */
export const serverSettingsOf = (env: NodeJS.ProcessEnv): string[] =>
  Object.entries(env).flatMap(([name, value]) =>
    value && /^VARNELO_(ENV$|LOCAL_)/.test(name) ? `${name}=${value}` : [],
  );

/** The arguments that the system must pass when it opens a link during development. */
export const buildDevelopmentProtocolArgs = ({
  appEntry,
  runtimeDevServerUrl,
  brandedDevelopmentRuntime,
}: {
  appEntry: string;
  runtimeDevServerUrl: string;
  brandedDevelopmentRuntime: string;
}): string[] => {
  if (!appEntry) return [];
  const server = normalizeLoopbackDevServerUrl(runtimeDevServerUrl);
  if (brandedDevelopmentRuntime !== '1' || !server) return [appEntry];
  // Not percent-encoded, because Windows expands percent signs in the command of a link scheme.
  return [appEntry, `${DEV_SERVER_ARG_PREFIX}${server}`, BRANDED_DEV_RUNTIME_ARG];
};
