/*
 * Renews the user's data by sending the session's token and the user's id to the service. The
 * returned token, or else the sent one, supplies the user, and the account remembers both only
 * while the claim on the session holds. A failed request has one of two results: `authInvalid`
 * when the service rejects the session, or `transient` when the session can be kept and tried
 * again.
 */
import type { AuthAnswer, AuthFailure, SignedIn } from '../../bridge/account/auth';
import { normalizeAxiosError, ownStatusOf, statusOf } from '../api/failures';
import { signedOut } from '../api/refusals';
import { type AuthServices, OVERTAKEN } from './services';
import { accountOfToken, tokensOf } from './userRecord';

/**
 * Answers about a failed renewal spread this first and then add their reason.
 */
const notRenewed: AuthFailure = { ok: false, token: '', user: null };

/** Fetches the current data of the account, inside a new access token. */
export const createUserRefresh =
  ({ clients, account, diagnose }: AuthServices) =>
  async (request: { token?: string }): Promise<AuthAnswer<SignedIn>> => {
    const sentToken = account.tokenFromPayload(request);
    if (!sentToken) return signedOut;
    const known = accountOfToken(sentToken);
    // The request needs an id. Without one, the token is accepted as it stands if no server is
    // configured, and otherwise the session is invalid.
    if (!known.id) {
      if (!clients.userApiBaseUrl()) return { ok: true, token: sentToken, user: known };
      const message = 'Saved session is not a valid VarNelo server session. Please sign in again.';
      return { ok: false, authInvalid: true, message };
    }

    // The claim belongs to the token that is sent, and is taken before the request so that a later
    // change of session is noticed.
    const claim = account.claimSession(sentToken);
    try {
      const { data } = await clients.userAxios('subscription/refresh-data', {
        method: 'POST',
        isWaitedFor: true,
        token: sentToken,
        body: { userId: known.id },
      });
      const token = tokensOf(data).token || sentToken;
      const renewed = accountOfToken(token);
      // If the new token contains no id, the known user stays, so that a renewal does not replace
      // it with an empty record.
      const user = renewed.id ? renewed : known;
      // With `transient`, the page changes nothing: this answer belongs to an account that is no longer signed in.
      if (!account.rememberAuthSession(claim, { token, user })) return { ...notRenewed, ...OVERTAKEN, transient: true };
      return { ok: true, token, user };
    } catch (failure) {
      // Only 401 and 403 reject the session. A failure with status 500, or with none, is
      // `transient`.
      const rejected = [401, 403].includes(ownStatusOf(failure));
      const message = (failure as Error).message;
      diagnose('[VarNelo Desktop] user:refresh failed', { status: statusOf(failure), transient: !rejected, message });
      return rejected
        ? {
            ...notRenewed,
            authInvalid: true,
            message: normalizeAxiosError(failure, 'Your VarNelo session is no longer valid. Please sign in again.'),
          }
        : {
            ...notRenewed,
            transient: true,
            message: normalizeAxiosError(
              failure,
              'Could not reach the VarNelo server. Your session was kept; it will retry automatically.',
            ),
          };
    }
  };
