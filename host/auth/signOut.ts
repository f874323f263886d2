import type { AuthAnswer, ClearedSession } from '../../bridge/auth';
import { type AuthServices, isSuccess } from './services';

export type Departures = {
  /** Abandons a sign-in or a connection that waits for the system's browser; true when there was one. */
  cancelBrowserAttempts: () => boolean;
  /** What else on this computer must sign out with the account, while the token still counts. Bounded, never fails. */
  beforeLogout: (accessToken: string) => Promise<unknown>;
};

export const createSignOut =
  ({ clients, account, diagnose, cancelBrowserAttempts, beforeLogout }: AuthServices & Departures) =>
  async (): Promise<AuthAnswer<{ cleared: ClearedSession }>> => {
    cancelBrowserAttempts();
    const [token, refreshToken] = [account.getAccessToken(), account.getRefreshToken()];
    // First of all: the next person may sign in before the service has answered, and must not be signed out by it.
    const cleared = account.clearAuthSession();

    let serverRevoked = true;
    if (token || refreshToken) {
      await beforeLogout(token);
      const { status } = await clients.userApiStatus('auth/logout', { method: 'POST', token, body: { refreshToken } });
      serverRevoked = isSuccess(status);
    }
    const { accessToken, refreshToken: hadRefreshToken, user } = cleared;
    diagnose(
      `[auth] logout - main-process session cleared (accessToken=${accessToken} refreshToken=${hadRefreshToken} user=${user} serverRevoked=${serverRevoked})`,
    );
    return { ok: true, cleared };
  };
