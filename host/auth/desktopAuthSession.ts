import type { ClearedSession, DesktopUser, LegacyMigration } from '../../bridge/auth';
import { type RefreshTokenStore, validateRefreshRequestId, validateRefreshToken } from './credentialStore';

export type Remembered = { token?: string; refreshToken?: string; user?: DesktopUser | null };

/** The signed-in account of this process. Pages get its access token and its user, never the refresh credential. */
export const createDesktopAuthSession = ({ refreshTokenStore: store }: { refreshTokenStore: RefreshTokenStore }) => {
  let accessToken = '';
  let refreshToken = '';
  let refreshRequestId = '';
  let user: DesktopUser | null = null;
  let generation = 0;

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

  return {
    remember: (given: Remembered): { refreshPersisted: boolean } => {
      const credential = validateRefreshToken(given.refreshToken);
      if (given.token) accessToken = given.token;
      if (given.user) user = given.user;
      if (given.token || given.user || credential) generation++;
      if (!credential) return { refreshPersisted: false };
      refreshToken = credential;
      refreshRequestId = '';
      return { refreshPersisted: store.write(credential).ok };
    },
    getAccessToken: () => accessToken,
    getRefreshToken,
    getRefreshRequestId: () => {
      getRefreshToken();
      return refreshRequestId;
    },
    /**
     * The id must be on the disk before it is used, so that a retry after a restart can name it. Without encryption
     * the credential is not on the disk either: the id then lives exactly as long as what it belongs to.
     */
    setRefreshRequestId: (id: string): { ok: boolean; invalid?: true; persisted: boolean } => {
      if (!validateRefreshRequestId(id) || !getRefreshToken()) return { ok: false, invalid: true, persisted: false };
      const written = store.write(refreshToken, id);
      if (!written.ok && !written.unavailable) return { ok: false, persisted: false };
      refreshRequestId = id;
      return { ok: true, persisted: written.ok };
    },
    /** For a credential that was taken before the encryption was there. */
    persist: () => {
      if (refreshToken) store.write(refreshToken, refreshRequestId);
    },
    migrateLegacy: (value: string): Required<LegacyMigration> => {
      const result = store.migrateLegacy(value);
      if (!result.ok)
        return { ok: false, migrated: false, alreadyStored: false, unavailable: result.unavailable === true };
      load();
      generation++;
      return { ...result, unavailable: false };
    },
    clear: (): ClearedSession => {
      const had = {
        accessToken: accessToken !== '',
        refreshToken: refreshToken !== '' || store.exists(),
        user: user !== null,
      };
      accessToken = '';
      refreshToken = '';
      refreshRequestId = '';
      user = null;
      generation++;
      return { ...had, persistedRefreshToken: store.clear().ok };
    },
    getUser: () => user,
    generation: () => generation,
  };
};
