/*
 * Signs in with an email and a password, and requests the e-mail for a password reset. Both
 * methods check their input and the server address before they send anything, and they turn a
 * failed request into an answer with `ok: false` instead of rejecting. `login` claims the sign-in,
 * encrypts the password, sends it, and offers the issued tokens to the account together with the
 * claim. The caller gets the token only if the account accepts them.
 */
import type { AuthAnswer, AuthFailure, SignedIn } from '../../bridge/account/auth';
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import { ApiFailure, normalizeAxiosError, SESSION_EXPIRED } from '../api/failures';
import { encryptForService } from './passwordCipher';
import type { AuthServices } from './services';
import { accountOfToken, describeAuthResponseShape, tokensOf } from './userRecord';

export const SERVER_MISSING = 'The VarNelo user server is not configured.';
const emailOf = (value: unknown) => textOf(value).trim().toLowerCase();
const notSignedIn = (message: string): AuthFailure => ({ ok: false, token: '', user: null, message });

export const createPasswordSignIn = ({ clients, account, diagnose }: AuthServices) => ({
  login: async (request: { email: string; password: string }): Promise<AuthAnswer<SignedIn>> => {
    const email = emailOf(request.email);
    // Unlike the email, the password is neither trimmed nor lowercased here, because its spaces
    // and case are part of it.
    const password = textOf(request.password);
    if (!email || !password) return notSignedIn('Email and password are required.');
    if (!clients.userApiBaseUrl()) return notSignedIn(SERVER_MISSING);

    // The claim is taken before the first `await`. So it covers the time of both requests, and
    // `adoptIssued` can refuse the tokens if somebody has signed in or out meanwhile.
    const claim = account.claimSignIn();
    const { appVersion, environment, os } = clients.getDesktopClientMetadata();
    // This is built outside the `try`, so that the line about a failure can name the same target.
    // It holds neither the email nor the password.
    const target = { environment, server: clients.userApiBaseUrl(), appVersion, os };
    try {
      const encrypted = await encryptForService(clients.userAxios, password);
      diagnose('[VarNelo Desktop] auth:login target', target);
      const { data } = await clients.userAxios('auth/login', {
        method: 'POST',
        isWaitedFor: true,
        body: {
          email,
          token: encrypted,
          authMethod: 'varnelo',
          expoPushToken: '',
          ...clients.getDesktopClientMetadata(),
        },
      });
      const issued = tokensOf(data);
      const { token } = issued;
      // A successful status is not enough: without a token there is no session to adopt.
      if (!token) return notSignedIn('Login succeeded but no access token was returned.');
      const carried = accountOfToken(token);
      // The email inside the token wins. The typed one fills the gap when the token has none.
      const user = { ...carried, email: carried.email || email };
      if (!(await account.adoptIssued(claim, issued, user))) return { ...notSignedIn(SESSION_EXPIRED), stale: true };
      return { ok: true, token, user };
    } catch (failure) {
      // Only an `ApiFailure` has a status and data here. For another error, such as a missing
      // salt, both stay undefined and the logged shape is `null`.
      const { status, data } = failure instanceof ApiFailure ? failure : {};
      diagnose('[VarNelo Desktop] auth:login failed', {
        ...target,
        status,
        shape: data ? describeAuthResponseShape(data) : null,
        message: (failure as Error).message,
      });
      return notSignedIn(normalizeAxiosError(failure, 'Backend login failed.'));
    }
  },

  resetPassword: async (request: { email: string }): Promise<AuthAnswer<{ message: string }>> => {
    const email = emailOf(request.email);
    if (!email) return { ok: false, message: 'Email is required.' };
    if (!clients.userApiBaseUrl()) return { ok: false, message: SERVER_MISSING };
    try {
      // With `client: 'web'`, the e-mail links to the service's own page. So no reset token arrives here.
      const { data } = await clients.userAxios('auth/reset-password', {
        method: 'POST',
        isWaitedFor: true,
        body: { email, client: 'web' },
      });
      return { ok: true, message: firstText(fieldsOf(data).message) || 'Password reset email sent.' };
    } catch (failure) {
      diagnose('[VarNelo Desktop] auth:reset-password failed', {
        status: failure instanceof ApiFailure ? failure.status : undefined,
        message: (failure as Error).message,
      });
      return { ok: false, message: normalizeAxiosError(failure, 'Could not send the password reset email.') };
    }
  },
});
