/*
 * Answers three bridge requests that change the operator's logo, each by a POST to the service.
 * Every handler gives its own path and body to one shared function, which claims the session,
 * sends the request, takes the token from the answer and stores it under that claim. A failed
 * request becomes a refusal with a message, not a rejected promise.
 */
import type { AuthAnswer, SignedIn } from '../../bridge/account/auth';
import { fieldsOf, firstText } from '../../bridge/reading';
import { normalizeAxiosError, statusOf } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import type { AccountSession } from '../auth/accountSession';
import { GENERAL_FAILURE, OVERTAKEN } from '../auth/services';
import { accountOfToken } from '../auth/userRecord';
import type { Shared } from '../shared';

/** The upload can have eight million characters, which takes time on a slow connection. */
const UPLOADED_WITHIN_MS = 120_000;

export type GivenForLogo = Pick<Shared, 'bridge' | 'diagnose'> & {
  clients: Pick<ServerClients, 'userAxios'>;
  account: Pick<AccountSession, 'claimSession' | 'rememberAuthSession' | 'tokenFromPayload'>;
};

/** Sends changes of the operator's logo to the service. */
export const registerLogoHandlers = ({ bridge, clients, account, diagnose }: GivenForLogo): void => {
  /** The service answers with a new token that contains the changed account. */
  const change = async (
    request: { token?: string },
    path: string,
    body: object,
    timeoutMs?: number,
  ): Promise<AuthAnswer<SignedIn>> => {
    const sent = account.tokenFromPayload(request);
    // Claimed before the request is sent, so that rememberAuthSession can tell afterwards whether
    // the answer still belongs to the current session.
    const claim = account.claimSession(sent);
    try {
      const { data } = await clients.userAxios(path, {
        method: 'POST',
        token: sent,
        body,
        isWaitedFor: true,
        timeoutMs,
      });
      const answer = fieldsOf(data);
      // The token may be at any of three places. An answer without one, such as `{}`, keeps the
      // token that was sent, and the account is then read from that.
      const token = firstText(answer.accessToken, fieldsOf(answer.data).accessToken, answer.token) || sent;
      const user = accountOfToken(token);
      return account.rememberAuthSession(claim, { token, user }) ? { ok: true, token, user } : OVERTAKEN;
    } catch (failure) {
      // The request's token and body are left out of the diagnosis.
      diagnose(`[VarNelo Desktop] ${path} failed`, { status: statusOf(failure), message: (failure as Error).message });
      return { ok: false, message: normalizeAxiosError(failure, GENERAL_FAILURE) };
    }
  };

  bridge.answer('watermark', 'upload', ({ base64, userId, ...request }) =>
    change(request, 'images/upload', { base64, userId, type: 'watermark' }, UPLOADED_WITHIN_MS),
  );
  // A missing displayLogo is sent as false, so the service gets a boolean either way.
  bridge.answer('watermark', 'display', ({ displayLogo, userId, ...request }) =>
    change(request, 'subscription/watermark/display', { userId, displayLogo: Boolean(displayLogo) }),
  );
  bridge.answer('watermark', 'resetDefault', ({ userId, ...request }) =>
    change(request, 'subscription/watermark/reset-default', { userId }),
  );
};
