/*
 * Passes the page's Telegram sign-in requests to the service under `auth/telegram/login/`. The
 * handlers that start or continue a login check their own input, then share `takeStep`, which
 * needs the user's token, posts the body and checks the step that comes back. A step of 'done'
 * also fetches the connected accounts, so the page gets both in one answer. Failed calls become
 * refusals through `refusalOf`. No attempt is remembered between calls, so the page has to send
 * `attemptId` with each code, password or cancellation.
 */
import type { ConnectedPlatformAccount, TelegramAnswer, TelegramRefusal } from '../../bridge/broadcast/platforms';
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import { ApiFailure, normalizeAxiosError, statusOf } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import type { Shared } from '../shared';

const STEP_STATUSES = ['code', 'password', 'done'];

const invalid = (message: string): TelegramRefusal => ({
  ok: false,
  status: 400,
  code: 'INVALID_REQUEST',
  authInvalid: false,
  message,
});
/**
 * Has the same `status` and `authInvalid` as a 401 from the service, but is given without sending
 * a request.
 */
const SIGN_IN_AGAIN: TelegramRefusal = {
  ok: false,
  status: 401,
  code: 'AUTH_REQUIRED',
  authInvalid: true,
  message: 'User token is missing. Please sign in again.',
};

type Given = Pick<Shared, 'bridge'> & {
  clients: Pick<ServerClients, 'userAxios'>;
  tokenFromPayload: (payload: { token?: string }) => string;
  fetchAccounts: (
    token: string,
    options: { requiredPlatform: string },
  ) => Promise<{ accounts: ConnectedPlatformAccount[] }>;
  log: (line: string) => void;
};

/**
 * Passes the operator's input to the service, step by step. The service signs in. Nothing of it is stored or logged
 * here.
 */
export const registerTelegramLoginHandlers = ({ bridge, clients, tokenFromPayload, fetchAccounts, log }: Given) => {
  const refusalOf = (channel: string, failure: unknown, fallback: string): TelegramRefusal => {
    // A failure without a status becomes `undefined`, so the refusal has no `status` key and
    // `authInvalid` is false.
    const status = statusOf(failure) || undefined;
    const { headers, data } = failure instanceof ApiFailure ? failure : {};
    const code = firstText(headers?.get('x-error-code'), fieldsOf(data).code, fieldsOf(failure).code).trim();
    log(`[telegram] ${channel} failed: status=${status ?? 'none'} code=${code || 'none'}`);
    const message = normalizeAxiosError(failure, fallback);
    // Only a 401 marks the sign-in as invalid. An empty code adds no `code` key, though the log
    // line shows it as 'none'.
    return { ok: false, ...(status && { status }), ...(code && { code }), authInvalid: status === 401, message };
  };

  const takeStep = async (
    channel: string,
    request: { token?: string },
    body: Record<string, string>,
    fallback: string,
  ): Promise<TelegramAnswer> => {
    const token = tokenFromPayload(request);
    if (!token) return SIGN_IN_AGAIN;
    let answer: unknown;
    try {
      // 'login-code' gives `auth/telegram/login/code`. The whole channel name is still used in the
      // log lines.
      const path = `auth/telegram/login/${channel.replace('login-', '')}`;
      answer = (await clients.userAxios(path, { method: 'POST', token, body, isWaitedFor: true })).data;
    } catch (failure) {
      return refusalOf(channel, failure, fallback);
    }
    // The last answer contains the connection's token. The page must not get it.
    const { accessToken: _secret, ...step } = fieldsOf(answer);
    const status = textOf(step.status);
    if (!STEP_STATUSES.includes(status)) {
      log(`[telegram] ${channel} returned no recognisable step`);
      const message = 'Telegram login returned an unexpected answer. Please try again.';
      return { ok: false, code: 'TELEGRAM_BAD_STEP', authInvalid: false, message };
    }
    log(`[telegram] ${channel} -> ${status}`);
    // 'code' and 'password' go straight back to the page. Only 'done' continues to the account
    // list.
    if (status !== 'done') return { ok: true, step };
    try {
      const { accounts } = await fetchAccounts(token, { requiredPlatform: 'telegram' });
      return { ok: true, step, accounts };
    } catch (failure) {
      // The login has already succeeded here, so the answer stays `ok: true` and merely lacks
      // `accounts`. A refusal would tell the page that a finished login had failed.
      log(`[telegram] account refresh after login failed: status=${statusOf(failure) || 'none'}`);
      return { ok: true, step };
    }
  };

  bridge.answer('telegram', 'startPhone', (request) => {
    const phone = textOf(request.phone).trim();
    if (!phone) return invalid('Enter your phone number.');
    return takeStep('login-phone', request, { phone }, 'Unable to send the Telegram login code.');
  });
  bridge.answer('telegram', 'submitCode', (request) => {
    const attemptId = textOf(request.attemptId).trim();
    const code = textOf(request.code).trim();
    if (!attemptId) return invalid('attemptId is required.');
    if (!code) return invalid('Enter the code Telegram sent you.');
    return takeStep('login-code', request, { attemptId, code }, 'Unable to check the Telegram login code.');
  });
  bridge.answer('telegram', 'submitPassword', (request) => {
    const attemptId = textOf(request.attemptId).trim();
    // Not trimmed, unlike the phone number and the code, because spaces can belong to a password.
    const password = textOf(request.password);
    if (!attemptId) return invalid('attemptId is required.');
    if (!password) return invalid('Enter your Telegram password.');
    return takeStep('login-password', request, { attemptId, password }, 'Unable to check the Telegram password.');
  });
  bridge.answer('telegram', 'cancel', async (request): Promise<{ ok: true } | TelegramRefusal> => {
    const token = tokenFromPayload(request);
    if (!token) return SIGN_IN_AGAIN;
    const attemptId = textOf(request.attemptId).trim();
    // Without an attempt there is nothing to cancel at the service, so this counts as success. The
    // token is checked first, so a signed-out user is still refused.
    if (!attemptId) return { ok: true };
    try {
      // The id becomes part of the path here, whereas the login steps send it in the body.
      // Encoding keeps it to one segment: 'a/b' becomes 'a%2Fb'.
      const path = `auth/telegram/login/${encodeURIComponent(attemptId)}`;
      await clients.userAxios(path, { method: 'DELETE', token, isWaitedFor: true });
      log('[telegram] login-cancel -> cancelled');
      return { ok: true };
    } catch (failure) {
      return refusalOf('login-cancel', failure, 'Unable to cancel the Telegram login.');
    }
  });
};
