/*
 * Turns a profile form into one of two server calls, but does not send it. A temporary
 * registration token leads to a POST that registers the account, any other token to a PUT on an
 * existing user. Missing credentials or consent throw before a request is built.
 */
import type { ClientMetadata } from '../../bridge/app/app';
import { type Fields, fieldsOf, textOf } from '../../bridge/reading';
import { SESSION_EXPIRED } from '../api/failures';

export const CONSENT_MISSING = 'Please agree to the Terms and Privacy Policy.';

type Given = {
  token: string;
  userId: string;
  formData: unknown;
  decodedToken: Fields;
  legalConsentAccepted: unknown;
  registrationSource: ClientMetadata['registrationSource'];
};
export type CompletionRequest = {
  pathname: string;
  method: 'POST' | 'PUT';
  token: string;
  body: Fields;
  /**
   * True for the first sign-in with a provider. The call uses up the short-lived credential, and creates the account.
   */
  temporary: boolean;
};

/** Builds the request that completes a profile. Only the signed token decides which call it is, never the form. */
export const buildRegistrationCompletionRequest = (given: Given): CompletionRequest => {
  const token = textOf(given.token).trim();
  const form = fieldsOf(given.formData);

  if (given.decodedToken.tokenType === 'temporary-registration') {
    // Trimmed and put in lower case first, so that blanks or capitals cannot slip past the
    // comparison below.
    const authMethod = textOf(fieldsOf(given.decodedToken.user).authMethod).trim().toLowerCase();
    if (!token || !authMethod || authMethod === 'varnelo')
      throw new Error('Invalid temporary social-registration credential. Please sign in again.');
    // Only the boolean counts as consent: the text 'true' or the number 1 is refused.
    if (given.legalConsentAccepted !== true) throw new Error(CONSENT_MISSING);
    // The form is spread first, so the fields after it win. A form that carries its own
    // `authMethod` cannot replace the one from the token.
    const body = {
      ...form,
      authMethod,
      expoPushToken: form.expoPushToken || '',
      devicePlatform: 'pc',
      appVersion: form.appVersion || '',
      verificationChannel: 'email',
      registrationSource: given.registrationSource,
      legalConsentAccepted: true,
    };
    return { pathname: 'auth/register', method: 'POST', token, body, temporary: true };
  }

  // The id is encoded in the path below, so 'a/b' becomes 'a%2Fb' and stays one segment.
  const userId = textOf(given.userId).trim();
  if (!token || !userId) throw new Error(SESSION_EXPIRED);
  return {
    pathname: `users/update/${encodeURIComponent(userId)}`,
    method: 'PUT',
    token,
    body: { formData: { ...form }, isWebsite: given.registrationSource === 'studio_web' },
    temporary: false,
  };
};
