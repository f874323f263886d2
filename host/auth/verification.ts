/*
 * Handles the steps of an account that needs a code: checking the code, sending another one, and
 * changing the phone number the account uses. Each method turns its fields into text, refuses
 * without a request if one is empty, and then calls the user service with the token it was given.
 * Only checking a code can change the signed-in session, so only that method deals with `account`.
 */
import type { AuthAnswer, SessionTokens } from '../../bridge/account/auth';
import { textOf } from '../../bridge/reading';
import { SESSION_EXPIRED } from '../api/failures';
import { isSuccess } from '../api/http';
import { type AuthServices, OVERTAKEN, refusal } from './services';
import { tokensOf, userFromToken, verificationChannelFromAccessToken } from './userRecord';

export const createVerification = ({ clients, account, diagnose }: AuthServices) => ({
  verifyOtp: async (request: { token: string; email: string; code: string }): Promise<AuthAnswer<SessionTokens>> => {
    const sentToken = textOf(request.token);
    const code = textOf(request.code);
    // A blank email becomes empty here and is refused below, while the token and the code are not
    // trimmed.
    const email = textOf(request.email).trim().toLowerCase();
    if (!sentToken || !email || !code) return { ok: false, message: 'Missing verification details.' };

    // Claimed before the request, because the session may change while the answer is on its way.
    // `adoptIssued` gets this claim back, and if it declines, the caller gets `OVERTAKEN` instead
    // of tokens.
    const claim = account.claimSession(sentToken);
    const verificationChannel = verificationChannelFromAccessToken(sentToken);
    const { status, data } = await clients.userApiStatus('auth/verify-otp-code', {
      method: 'POST',
      token: sentToken,
      body: { email, code, verificationChannel },
    });
    diagnose('[VarNelo Desktop] auth:verify-otp', { status });
    // Stricter than the other two methods, which accept whatever `isSuccess` does: only a 200 may
    // lead to adopting tokens.
    if (status !== 200) return refusal(status, data, 'The code you entered is incorrect.');

    const issued = tokensOf(data);
    // An answer without a token leaves the sent one in use, and the user is then read from that
    // one.
    const token = issued.token || sentToken;
    const user = userFromToken(token);
    if (!(await account.adoptIssued(claim, { ...issued, token }, user))) return OVERTAKEN;
    return { ok: true, status, token, user };
  },

  resendOtp: async (request: { token: string; userId: string }): Promise<AuthAnswer<{ status: number }>> => {
    const token = textOf(request.token);
    const userId = textOf(request.userId);
    if (!token || !userId) return { ok: false, message: SESSION_EXPIRED };
    const { status, data } = await clients.userApiStatus('auth/resend-otp-code', {
      method: 'POST',
      token,
      body: { userId, verificationChannel: verificationChannelFromAccessToken(token) },
    });
    return isSuccess(status) ? { ok: true, status } : refusal(status, data, 'Could not resend the code.');
  },

  updatePhone: async (request: {
    token: string;
    userId: string;
    newPhoneNumber: string;
  }): Promise<AuthAnswer<{ status: number }>> => {
    const token = textOf(request.token);
    const userId = textOf(request.userId);
    const newPhoneNumber = textOf(request.newPhoneNumber);
    if (!token || !userId || !newPhoneNumber) return { ok: false, message: 'Missing phone details.' };
    const body = { userId, newPhoneNumber };
    const { status, data } = await clients.userApiStatus('users/updatePhone', { method: 'PUT', token, body });
    return isSuccess(status) ? { ok: true, status } : refusal(status, data, 'Could not update the phone number.');
  },
});
