import type { AuthAnswer, ClearedSession } from '../../bridge/account/auth';
import type { AuthServices } from './services';

export type Departures = {
  /**
   * Signs everything else on this computer out, while the token is still valid. It takes a limited time and never
   * rejects.
   */
  beforeLogout: (accessToken: string) => Promise<unknown>;
};

export const createSignOut =
  ({ account, diagnose, beforeLogout }: Pick<AuthServices, 'account' | 'diagnose'> & Departures) =>
  async (): Promise<AuthAnswer<{ cleared: ClearedSession }>> => {
    const token = account.getAccessToken();
    // This comes first. The next person may sign in before the service has answered, and must not be signed out by that
    // answer.
    const { cleared, tellService } = account.leave();
    const { accessToken, refreshToken: hadRefreshToken, user } = cleared;

    if (accessToken || hadRefreshToken) await beforeLogout(token);
    const serverRevoked = await tellService(token);
    diagnose(
      `[auth] logout - main-process session cleared (accessToken=${accessToken} refreshToken=${hadRefreshToken} user=${user} serverRevoked=${serverRevoked})`,
    );
    return { ok: true, cleared };
  };
