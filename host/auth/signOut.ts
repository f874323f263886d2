import type { AuthAnswer, ClearedSession } from '../../bridge/account/auth';
import type { AuthServices } from './services';

export type Departures = {
  /** What else on this computer must sign out with the account, while the token still counts. Bounded, never fails. */
  beforeLogout: (accessToken: string) => Promise<unknown>;
};

export const createSignOut =
  ({ account, diagnose, beforeLogout }: Pick<AuthServices, 'account' | 'diagnose'> & Departures) =>
  async (): Promise<AuthAnswer<{ cleared: ClearedSession }>> => {
    const token = account.getAccessToken();
    // First of all: the next person may sign in before the service has answered, and must not be signed out by it.
    const { cleared, tellService } = account.leave();
    const { accessToken, refreshToken: hadRefreshToken, user } = cleared;

    if (accessToken || hadRefreshToken) await beforeLogout(token);
    const serverRevoked = await tellService(token);
    diagnose(
      `[auth] logout - main-process session cleared (accessToken=${accessToken} refreshToken=${hadRefreshToken} user=${user} serverRevoked=${serverRevoked})`,
    );
    return { ok: true, cleared };
  };
