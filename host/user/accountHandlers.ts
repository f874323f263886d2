/*
 * Answers the page's calls that change the signed-in account: details, email confirmation, handle
 * and password. A handler first takes the token from the payload and refuses without one, then
 * sends its request through `userAxios`. Where the answer can bring a new token, the session is
 * claimed before the request and the token is stored under that claim afterwards. If the claim no
 * longer holds, the page gets `OVERTAKEN` and the new token is not handed out. Failed requests
 * come back as answers built by `failed`, not as thrown errors.
 */
import { ACCOUNT_FIELDS, type AccountUpdateAnswer } from '../../bridge/account/account';
import type { AuthAnswer, AuthFailure, SignedIn } from '../../bridge/account/auth';
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import { ApiFailure, isMissingOrInvalidVarNeloKey, normalizeAxiosError, statusOf } from '../api/failures';
import { signedOut } from '../api/refusals';
import type { ServerClients } from '../api/serverClients';
import type { AccountSession, SessionClaim } from '../auth/accountSession';
import { encryptPassword, fetchSalt } from '../auth/passwordCipher';
import { OVERTAKEN } from '../auth/services';
import { accountOfToken, tokensOf, userFromToken } from '../auth/userRecord';
import type { Shared } from '../shared';

/**
 * Longer input is cut to these lengths, not refused.
 */
const LONGEST_FIELD = 200;
const LONGEST_CATEGORY = 60;
const LONGEST_EMAIL = 254;
const CODE_DIGITS = 4;
const HANDLE_NOT_SAVED = 'Unable to save your nickname. Please try again.';
const SESSION_MISSING = 'User session is missing. Please sign in again.';

const refused = (message: string): AuthFailure => ({ ok: false, message });
const emailOf = (value: unknown): string => textOf(value).trim().toLowerCase();

/**
 * Of the statuses, only 401 is compared here, whereas `askUserApi` also counts 403 as a lost
 * sign-in.
 */
const failed = (failure: unknown, fallback: string): Omit<AuthFailure, 'token' | 'user'> => {
  const status = statusOf(failure);
  const authInvalid = status === 401 || isMissingOrInvalidVarNeloKey(failure);
  return { ok: false, status, authInvalid, message: normalizeAxiosError(failure, fallback) };
};

type EmailChanged = AuthAnswer<{ status: number; token: string; email: string }>;

type Given = Pick<Shared, 'bridge'> & {
  clients: Pick<ServerClients, 'userAxios'>;
  account: Pick<AccountSession, 'claimSession' | 'rememberAuthSession' | 'tokenFromPayload'>;
};

/** Handles changes to the user's own account. The service decides which values are valid. */
export const registerAccountHandlers = ({ bridge, clients, account }: Given): void => {
  /** False when somebody else has signed in since the claim was made. */
  const adopt = (claim: SessionClaim, token: string): boolean =>
    account.rememberAuthSession(claim, { token, user: userFromToken(token) });

  bridge.answer('account', 'update', async (request): Promise<AccountUpdateAnswer> => {
    const token = account.tokenFromPayload(request);
    const userId = textOf(request.userId).trim();
    if (!token || !userId) return refused(SESSION_MISSING);
    const given = fieldsOf(request.fields);
    // Only names in `ACCOUNT_FIELDS` get through. Null and undefined leave a field out, so the
    // service is not asked to change it, while an empty string is still sent. Other values become
    // text: 0 is sent as "0".
    const formData = Object.fromEntries(
      ACCOUNT_FIELDS.flatMap((field) => {
        const value = given[field] ?? undefined;
        return value === undefined ? [] : [[field, String(value).slice(0, LONGEST_FIELD)]];
      }),
    );

    // The claim has to come before the request. Made afterwards, it could not show that somebody
    // else signed in during the wait.
    const claim = account.claimSession(token);
    // Encoding keeps the id within one path segment: "a/b" becomes "a%2Fb".
    const path = `users/update/${encodeURIComponent(userId)}`;
    try {
      const { data } = await clients.userAxios(path, { method: 'PUT', token, body: { formData } });
      const answer = fieldsOf(data);
      const renewed = textOf(answer.accessToken);
      // An answer without a token is still a success; the stored session then stays as it is.
      if (renewed && !adopt(claim, renewed)) return OVERTAKEN;
      const { verificationChannel: channel } = answer;
      // This is false for another channel, and the spread below then adds no `pendingEmail`.
      const pendingEmail = channel === 'email' && textOf(answer.pendingEmail);
      return {
        ok: true,
        ...(renewed && { token: renewed }),
        ...((channel === 'email' || channel === 'sms') && { verificationChannel: channel }),
        ...(pendingEmail && { pendingEmail }),
      };
    } catch (failure) {
      const answer = failed(failure, 'Unable to save your details.');
      // A 503 can carry a new token in its data. Only an `ApiFailure` is read for it; for other
      // errors, and for other statuses, the plain failure is returned and the session is left
      // alone.
      const renewed = failure instanceof ApiFailure ? textOf(fieldsOf(failure.data).accessToken) : '';
      if (answer.status !== 503 || !renewed) return answer;
      // The token is adopted although the answer remains a failure. The page gets `ok: false`
      // together with the token and `codeNotSent`.
      if (!adopt(claim, renewed)) return OVERTAKEN;
      // The address is taken from what was sent, in the same trimmed lower-case form that
      // `verifyEmailChange` uses.
      const pendingEmail = emailOf(formData.email);
      return { ...answer, token: renewed, codeNotSent: true, ...(pendingEmail && { pendingEmail }) };
    }
  });

  bridge.answer('account', 'verifyEmailChange', async (request): Promise<EmailChanged> => {
    const token = account.tokenFromPayload(request);
    if (!token) return refused(SESSION_MISSING);
    const email = emailOf(request.email).slice(0, LONGEST_EMAIL);
    // Everything but digits is dropped before the cut, so "12 34" becomes "1234". "12a" leaves
    // only two digits and is refused below without a request.
    const code = textOf(request.code).replace(/\D/g, '').slice(0, CODE_DIGITS);
    if (!email || code.length !== CODE_DIGITS) return refused('Enter the 4-digit code.');

    const claim = account.claimSession(token);
    try {
      const body = { code, verificationChannel: 'email', email };
      const { data, status } = await clients.userAxios('auth/verify-otp-code', { method: 'POST', token, body });
      const renewed = tokensOf(data).token;
      // Without a new token the change counts as failed, even though the request succeeded. The
      // status is passed on with the refusal.
      if (!renewed) return { ...refused('Your email could not be changed. Try again.'), status };
      if (!adopt(claim, renewed)) return OVERTAKEN;
      // The address that was sent stands in when the service names none.
      return { ok: true, status, token: renewed, email: firstText(fieldsOf(data).email, email) };
    } catch (failure) {
      return failed(failure, 'The code could not be checked. Try again.');
    }
  });

  bridge.answer('account', 'resendEmailChange', async (request): Promise<AuthAnswer<{ status: number }>> => {
    const token = account.tokenFromPayload(request);
    if (!token) return refused(SESSION_MISSING);
    try {
      const body = { verificationChannel: 'email' };
      // Only the status of the answer is used, so no claim on the session is needed here.
      const { status } = await clients.userAxios('auth/resend-otp-code', { method: 'POST', token, body });
      return { ok: true, status };
    } catch (failure) {
      return failed(failure, 'The code could not be sent. Try again.');
    }
  });

  bridge.answer('user', 'setHandle', async (request): Promise<AuthAnswer<SignedIn>> => {
    const token = account.tokenFromPayload(request);
    if (!token) return signedOut;
    // " Ines " is sent as "ines". A nickname that is empty after trimming is not refused here but
    // sent on.
    const nickname = textOf(request.nickname).trim().toLowerCase().slice(0, LONGEST_FIELD);
    const category = textOf(request.category).trim().slice(0, LONGEST_CATEGORY);
    const claim = account.claimSession(token);
    try {
      const body = { nickname, category };
      const { data, status } = await clients.userAxios('users/handle', { method: 'PUT', token, body });
      const renewed = tokensOf(data).token;
      if (!renewed) return { ...refused(HANDLE_NOT_SAVED), status };
      // The user is read from the new token, and the same object is both stored and returned, so
      // the session and the page agree.
      const user = accountOfToken(renewed);
      if (!account.rememberAuthSession(claim, { token: renewed, user })) return OVERTAKEN;
      return { ok: true, token: renewed, user };
    } catch (failure) {
      return failed(failure, HANDLE_NOT_SAVED);
    }
  });

  bridge.answer('account', 'changePassword', async (request): Promise<AuthAnswer<{ message: string }>> => {
    const token = account.tokenFromPayload(request);
    if (!token) return refused(SESSION_MISSING);
    const oldPassword = textOf(request.oldPassword);
    const newPassword = textOf(request.newPassword);
    // Passwords are not trimmed, so spaces count as part of them. An empty old password is
    // allowed, unlike an empty new one.
    if (!newPassword) return refused('Enter a new password.');
    // A failed fetch and an empty salt end in the same refusal. Nothing is sent in that case,
    // because both passwords are encrypted with this salt.
    const salt = await fetchSalt(clients.userAxios).catch(() => '');
    if (!salt) return refused('Unable to change the password right now. Try again.');
    try {
      const { data } = await clients.userAxios('auth/change-password', {
        method: 'POST',
        token,
        body: {
          // An account that was created through a provider has no password.
          oldPassword: oldPassword && (await encryptPassword(oldPassword, salt)),
          newPassword: await encryptPassword(newPassword, salt),
        },
      });
      return { ok: true, message: textOf(fieldsOf(data).message) };
    } catch (failure) {
      return failed(failure, 'Unable to change the password.');
    }
  });
};
