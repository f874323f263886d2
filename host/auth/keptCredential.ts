import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { isSuccess } from '../api/http';
import type { ServerClients } from '../api/serverClients';
import type { HostLog } from '../hostLog/hostLog';
import { pause } from '../pause';
import type { KeptSignIn } from './accountSession';
import { createSecureRefreshTokenStore, type SecretCipher, validateRefreshToken } from './credentialStore';

/** Long enough to type the password of a locked keyring, and short enough not to delay a sign-in for long. */
const SECRETS_WITHIN_MS = 20_000;

type Given = {
  profileFolder: string;
  /** `opened` resolves when the secret service has answered. It may wait for the operator. */
  secrets: SecretCipher & { opened: Promise<boolean> };
  userApiStatus: ServerClients['userApiStatus'];
  log: HostLog;
};

/** Keeps the refresh credential in memory and in one encrypted file. No page gets it. */
export const createKeptCredential = ({ profileFolder, secrets, userApiStatus, log }: Given): KeptSignIn => {
  const store = createSecureRefreshTokenStore({ filePath: join(profileFolder, 'auth-session.v1'), cipher: secrets });
  let refreshToken = '';
  let refreshRequestId = '';

  const load = () => {
    const stored = store.read();
    if (!stored.ok) return;
    refreshToken = stored.token;
    refreshRequestId = stored.refreshRequestId;
  };
  const getRefreshToken = () => {
    if (!refreshToken) load();
    return refreshToken;
  };
  /**
   * Stores the id before it is used, so that a retry after a restart can name the same request. If the disk takes
   * nothing, the sign-in is renewed all the same: otherwise a full disk would keep the operator off the air.
   */
  const prepareRequestId = (): string => {
    refreshRequestId ||= randomUUID();
    const written = store.write(refreshToken, refreshRequestId);
    if (!written.ok && !written.unavailable) log.warn('auth', 'the id of the session refresh could not be stored');
    return refreshRequestId;
  };

  secrets.opened.then((available) => {
    // Save the credential that came before encryption was ready.
    if (available && refreshToken) store.write(refreshToken, refreshRequestId);
  });
  const opened = () => Promise.race([secrets.opened, pause(SECRETS_WITHIN_MS, false)]);

  return {
    opened: async () => {
      if (store.exists()) await opened();
    },
    keep: async (issued) => {
      const credential = validateRefreshToken(issued.refreshToken) || refreshToken;
      if (!credential) return;
      refreshToken = credential;
      refreshRequestId = '';
      if (!store.write(credential).ok) log.warn('auth', 'refresh credential could not be persisted with OS encryption');
    },
    isLocked: store.exists,
    renew: async () => {
      if (!getRefreshToken()) return undefined;
      return userApiStatus('auth/refresh', {
        method: 'POST',
        body: { refreshToken, refreshRequestId: prepareRequestId(), expoPushToken: '' },
      });
    },
    forget: () => {
      const forgotten = getRefreshToken();
      const wasKept = forgotten !== '' || store.exists();
      refreshToken = '';
      refreshRequestId = '';
      return {
        wasKept,
        isForgotten: store.clear().ok,
        tellService: async (token) => {
          if (!token && !forgotten) return true;
          const body = { refreshToken: forgotten };
          const { status } = await userApiStatus('auth/logout', { method: 'POST', token, body });
          return isSuccess(status);
        },
      };
    },
    migrateLegacy: async (token) => {
      await opened();
      const result = store.migrateLegacy(token);
      if (!result.ok) {
        const unavailable = result.unavailable === true;
        return { ok: false, migrated: false, alreadyStored: false, unavailable };
      }
      load();
      return { ...result, unavailable: false };
    },
  };
};
