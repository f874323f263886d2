import { DEFAULT_VARNELO_WATERMARK_URL, type DesktopUser, type VerificationChannel } from '../../bridge/account/auth';
import { type Fields, fieldsOf, firstText, isRecord, textOf } from '../../bridge/reading';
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

/** The user inside an access token; nobody when the token carries none. */
export const userFromToken = (accessToken: string): DesktopUser | null => {
  const user = decodeJwtPayload(accessToken)?.user;
  return isRecord(user) ? normalizeUserForDesktop(user) : null;
};

/** Some tokens say who they belong to in their payload itself. */
export const accountOfToken = (accessToken: string): DesktopUser => {
  const payload = fieldsOf(decodeJwtPayload(accessToken));
  return normalizeUserForDesktop(isRecord(payload.user) ? payload.user : payload);
};

/** The service derives the channel in the same way and refuses a code that comes over the other one. */
export const verificationChannelFromAccessToken = (accessToken: string): VerificationChannel => {
  const { phoneNumberToChange, verificationChannel } = fieldsOf(decodeJwtPayload(accessToken)?.user);
  if (textOf(phoneNumberToChange).trim()) return 'sms';
  return textOf(verificationChannel).trim().toLowerCase() === 'email' ? 'email' : 'sms';
};

export type IssuedTokens = { token: string; refreshToken: string };
/** What the service gives to somebody who has signed in or has been renewed. */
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
    ...['accessToken', 'data.accessToken', 'result.accessToken', 'token', 'data.token', 'result.token'],
    ...['tokens.accessToken', 'data.tokens.accessToken'],
  ],
  hasRefreshTokenPath: [
    ...['refreshToken', 'data.refreshToken', 'result.refreshToken', 'tokens.refreshToken'],
    'data.tokens.refreshToken',
  ],
  hasBodyUserPath: [...['user', 'data.user', 'result.user', 'data.data.user', 'userData', 'profile', 'data.profile']],
  hasMessage: ['message', 'data.message'],
  isRegister: ['isRegister', 'data.isRegister', 'result.isRegister'],
};
const valueAt = (data: unknown, path: string): unknown =>
  path.split('.').reduce<unknown>((value, name) => fieldsOf(value)[name], data);

/** What an answer looked like, for a diagnostic line: names of keys and what was there, never a value. */
export const describeAuthResponseShape = (data: unknown): Fields => ({
  topLevelKeys: Object.keys(fieldsOf(data)),
  dataKeys: Object.keys(fieldsOf(fieldsOf(data).data)),
  resultKeys: Object.keys(fieldsOf(fieldsOf(data).result)),
  ...Object.fromEntries(
    Object.entries(SHAPE).map(([name, paths]) => [name, paths.some((path) => Boolean(valueAt(data, path)))]),
  ),
});
