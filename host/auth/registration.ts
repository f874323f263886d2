/*
 * Creates an account, and later completes its details with the token of a session. Both methods
 * take a claim before they send their main request, check the status themselves, and read the
 * tokens from the answer. They then offer the tokens to the account with that claim, and answer
 * `OVERTAKEN` if it refuses them. Errors thrown inside their `try` blocks become answers with `ok:
 * false`.
 */
import type { AuthAnswer, Registration, RegistrationCompletion, SessionTokens } from '../../bridge/account/auth';
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import { normalizeAxiosError } from '../api/failures';
import { isSuccess } from '../api/http';
import { decodeJwtPayload } from '../api/tokenPayload';
import { buildRegistrationCompletionRequest, CONSENT_MISSING } from './completionRequest';
import { encryptForService } from './passwordCipher';
import { type AuthServices, GENERAL_FAILURE, OVERTAKEN, refusal } from './services';
import { describeAuthResponseShape, tokensOf, userFromToken, verificationChannelFromAccessToken } from './userRecord';

type Completed = SessionTokens & { verificationRequired: boolean; verificationChannel?: string };

export const createRegistration = ({ clients, account, diagnose }: AuthServices) => ({
  register: async (request: Registration): Promise<AuthAnswer<SessionTokens>> => {
    if (!clients.userApiBaseUrl()) return { ok: false, message: 'User server is not configured.' };
    // Only the value `true` counts as consent. A missing value or the text 'true' ends here,
    // before anything is sent, so the body below can state the consent as a constant.
    if (request.legalConsentAccepted !== true) return { ok: false, message: CONSENT_MISSING };

    // The claim must come before the salt is fetched, because somebody can sign in or out during
    // that request too.
    const claim = account.claimSignIn();
    try {
      const password = await encryptForService(clients.userAxios, textOf(request.password));
      const { nickname, fullName, category, location, phoneNumber, birthday } = request;
      const { status, data } = await clients.userApiStatus('auth/register', {
        method: 'POST',
        body: {
          ...clients.getDesktopClientMetadata(),
          nickname,
          password,
          fullName,
          category,
          location,
          phoneNumber,
          birthday,
          email: textOf(request.email).trim().toLowerCase(),
          authMethod: 'varnelo',
          expoPushToken: '',
          // Otherwise the service sends its code to the phone.
          verificationChannel: 'email',
          legalConsentAccepted: true,
        },
      });
      // The tokens are read before the status is checked, so that the diagnostic line also
      // describes refused registrations.
      const issued = tokensOf(data);
      const { token } = issued;
      diagnose('[VarNelo Desktop] auth:register', {
        status,
        requestedVerificationChannel: 'email',
        grantedVerificationChannel: verificationChannelFromAccessToken(token),
        shape: describeAuthResponseShape(data),
      });
      // A refusal is reported with the service's message, then its title, then the status: an
      // answer with 409 and neither text gives "Registration failed (status 409)."
      if (!isSuccess(status)) {
        const { message, title } = fieldsOf(data);
        return { ok: false, status, message: firstText(message, title) || `Registration failed (status ${status}).` };
      }
      if (!token) return { ok: false, status, message: 'Registration succeeded but no access token was returned.' };
      // The user may be `null` when the token contains none. The session is still offered to the
      // account and returned.
      const user = userFromToken(token);
      if (!(await account.adoptIssued(claim, issued, user))) return OVERTAKEN;
      return { ok: true, status, token, user };
    } catch (failure) {
      diagnose('[VarNelo Desktop] auth:register failed', { message: (failure as Error).message });
      return { ok: false, message: normalizeAxiosError(failure, GENERAL_FAILURE) };
    }
  },

  completeRegistration: async (given: RegistrationCompletion): Promise<AuthAnswer<Completed>> => {
    try {
      // The token's payload goes into the request builder along with the given details, which may
      // be spread over it only in this order: `decodedToken` comes after `...given` and so
      // replaces a field of that name.
      const decodedToken = fieldsOf(decodeJwtPayload(textOf(given.token)));
      const { pathname, ...request } = buildRegistrationCompletionRequest({
        ...given,
        decodedToken,
        registrationSource: clients.getDesktopClientMetadata().registrationSource,
      });
      // The claim uses the token from the built request, not `given.token`, because this is the
      // token that is sent and whose session the answer continues.
      const claim = account.claimSession(request.token);
      const { method, token: sentToken, body } = request;
      const { status, data } = await clients.userApiStatus(pathname, { method, token: sentToken, body });
      diagnose('[VarNelo Desktop] auth:complete-registration', { status, shape: describeAuthResponseShape(data) });
      if (!isSuccess(status)) return refusal(status, data, `Could not save your details (status ${status}).`);

      const issued = tokensOf(data);
      // The service may answer without a new token. The sent one then stays in use.
      const token = issued.token || sentToken;
      const user = userFromToken(token);
      // `token` must follow `...issued`, or the missing token of such an answer would replace the
      // fallback. The refresh token is passed on as it was issued.
      if (!(await account.adoptIssued(claim, { ...issued, token }, user))) return OVERTAKEN;
      // Without `verificationRequired` in the answer, the result is `false`; a channel without
      // text becomes `undefined`.
      const { verificationRequired, verificationChannel } = fieldsOf(data);
      return {
        ok: true,
        status,
        token,
        user,
        verificationRequired: Boolean(verificationRequired),
        verificationChannel: textOf(verificationChannel) || undefined,
      };
    } catch (failure) {
      return { ok: false, message: normalizeAxiosError(failure, GENERAL_FAILURE) };
    }
  },
});
