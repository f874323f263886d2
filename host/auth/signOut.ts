import type { AuthAnswer, ClearedSession } from '../../bridge/auth';
import type { BrowserConsent } from '../oauth/browserConsent';
import { type AuthServices, isSuccess } from './services';

export type Departures = {
  /** What else on this computer must sign out with the account, while the token still counts. Bounded, never fails. */
  beforeLogout: (accessToken: string) => Promise<unknown>;
};

export const createSignOut =
  ({ clients, account, diagnose, browser, beforeLogout }: AuthServices & Departures & { browser: BrowserConsent }) =>
  async (): Promise<AuthAnswer<{ cleared: ClearedSession }>> => {
    browser.slot.cancel();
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
