import { DEFAULT_VARNELO_WATERMARK_URL, type DesktopUser, type VerificationChannel } from '../../bridge/account/auth';
import { type Fields, fieldsOf, firstText, isRecord, textOf, valueAt } from '../../bridge/reading';
import { decodeJwtPayload } from '../api/tokenPayload';

export const normalizeUserForDesktop = (user: unknown): DesktopUser => {
  const claim = fieldsOf(user);
  const id = String(claim._id || claim.id || claim.sub || '');
  return {
    ...claim,
    id,
    _id: id,
    name: firstText(claim.fullName, claim.name, claim.nickname, claim.email),
    email: textOf(claim.email),
    pictureURL: firstText(claim.pictureURL, claim.pictureUrl, claim.avatar),
    watermarkURL: firstText(claim.watermarkURL, claim.watermarkUrl) || DEFAULT_VARNELO_WATERMARK_URL,
  };
};

/** Some tokens have the user's fields directly in their payload. */
export const accountOfToken = (accessToken: string): DesktopUser => {
  const payload = fieldsOf(decodeJwtPayload(accessToken));
  return normalizeUserForDesktop(isRecord(payload.user) ? payload.user : payload);
};

/** The user inside an access token; `null` when the token contains none. */
export const userFromToken = (accessToken: string): DesktopUser | null => {
  const account = accountOfToken(accessToken);
  return account.id || isRecord(decodeJwtPayload(accessToken)?.user) ? account : null;
};

/**
 * How the verification code is sent. The service derives it in the same way, and refuses a code for the other channel.
 */
export const verificationChannelFromAccessToken = (accessToken: string): VerificationChannel => {
  const { phoneNumberToChange, verificationChannel } = fieldsOf(decodeJwtPayload(accessToken)?.user);
  if (textOf(phoneNumberToChange).trim()) return 'sms';
  return textOf(verificationChannel).trim().toLowerCase() === 'email' ? 'email' : 'sms';
};

export type IssuedTokens = { token: string; refreshToken: string };
/** The tokens in an answer to a sign-in or a renewal. */
export const tokensOf = (answer: unknown): IssuedTokens => {
  const { accessToken, token, refreshToken, data } = fieldsOf(answer);
  const inner = fieldsOf(data);
  return {
    token: firstText(accessToken, token, inner.accessToken, inner.token),
    refreshToken: firstText(refreshToken, inner.refreshToken),
  };
};

const SHAPE = {
  hasAccessTokenPath: [
    'accessToken',
    'data.accessToken',
    'result.accessToken',
    'token',
    'data.token',
    'result.token',
    'tokens.accessToken',
    'data.tokens.accessToken',
  ],
  hasRefreshTokenPath: [
    'refreshToken',
    'data.refreshToken',
    'result.refreshToken',
    'tokens.refreshToken',
    'data.tokens.refreshToken',
  ],
  hasBodyUserPath: ['user', 'data.user', 'result.user', 'data.data.user', 'userData', 'profile', 'data.profile'],
  hasMessage: ['message', 'data.message'],
  isRegister: ['isRegister', 'data.isRegister', 'result.isRegister'],
};

/** Describes an answer for a diagnostic line. It contains names of keys and whether values exist, but never a value. */
export const describeAuthResponseShape = (data: unknown): Fields => ({
  topLevelKeys: Object.keys(fieldsOf(data)),
  dataKeys: Object.keys(fieldsOf(fieldsOf(data).data)),
  resultKeys: Object.keys(fieldsOf(fieldsOf(data).result)),
  ...Object.fromEntries(
    Object.entries(SHAPE).map(([name, paths]) => [name, paths.some((path) => Boolean(valueAt(data, path)))]),
  ),
});
