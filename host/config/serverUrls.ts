/*
 * Decides the environment first and derives every address from it, so the user, media and relay
 * servers always belong to the same choice. The result also records how that choice was made:
 * packaging, the built-in environment and the stored one. `announceEnvironment` takes the same
 * object and prints it, except in production.
 */
import type { Release } from './release';
import { readStoredEnvironment, storedEnvironmentPath } from './remoteEnvironment';
import { type Environment, resolveEnvironment } from './resolveEnvironment';
import { serverAddresses } from './serverAddresses';

type Given = { env: NodeJS.ProcessEnv; isPackaged: boolean; applicationDataFolder: string; release?: Release };

export type ServerUrls = ReturnType<typeof resolveUrls>;

/** Decides which servers this run uses. */
export const resolveUrls = ({ env, isPackaged, applicationDataFolder, release }: Given) => {
  const packagedEnvironment = release?.environment ?? 'production';
  // Only a packaged production build consults the stored environment. Every other run goes through
  // `resolveEnvironment`, where `VARNELO_ENV` counts only in a checkout.
  const remoteEnabled = isPackaged && packagedEnvironment === 'production';
  // Without a data folder the path stays empty, so nothing is read and `stored` is undefined.
  const remoteFile = remoteEnabled && applicationDataFolder ? storedEnvironmentPath(applicationDataFolder) : '';
  const stored = remoteFile ? readStoredEnvironment(remoteFile) : undefined;
  const environment: Environment = remoteEnabled
    ? (stored ?? 'development')
    : resolveEnvironment(env.VARNELO_ENV, isPackaged, packagedEnvironment);

  return {
    IS_PACKAGED: isPackaged,
    PACKAGED_ENVIRONMENT: packagedEnvironment,
    REMOTE_ENVIRONMENT_ENABLED: remoteEnabled,
    REMOTE_ENVIRONMENT_FILE: remoteFile,
    HAS_STORED_REMOTE_ENVIRONMENT: stored !== undefined,
    ...serverAddresses({ environment, env, servers: release?.servers }),
  };
};

/** Tells a developer which servers this run uses. */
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
