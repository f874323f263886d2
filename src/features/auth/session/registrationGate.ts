import { trimmed } from '../../../../bridge/reading';
import { decodeRawJwtUser, readJwtPayload } from './accessToken';

/** The screen that an account gets after signing in. */
export type RegistrationGate = 'logout' | 'complete' | 'otp' | 'studio';

/** Required for an account with a VarNelo password. */
export const REQUIRED_PROFILE_FIELDS = [
  'nickname',
  'fullName',
  'email',
  'birthday',
  'category',
  'phoneNumber',
  'location',
] as const;
export const SOCIAL_PROFILE_FIELDS = ['fullName', 'email'] as const;

type User = Record<string, unknown>;

export const isTemporaryRegistrationToken = (token: string): boolean =>
  readJwtPayload(token)?.tokenType === 'temporary-registration';

export const isProfileIncomplete = (user: User | null): boolean => {
  if (!user) return true;
  const isOwnAccount = ['', 'varnelo'].includes(trimmed(user.authMethod));
  const fields = isOwnAccount ? REQUIRED_PROFILE_FIELDS : SOCIAL_PROFILE_FIELDS;
  return fields.some((field) => trimmed(user[field]) === '');
};

/** Decides by the token alone, never by what the page has stored. */
export const resolveRegistrationGate = (token: string): RegistrationGate => {
  const user = decodeRawJwtUser(token);
  if (!user || user.isDeleted) return 'logout';
  if (isTemporaryRegistrationToken(token)) return 'complete';
  if (trimmed(user.phoneNumberToChange) || user.isConfirmed === false) return 'otp';
  return isProfileIncomplete(user) ? 'complete' : 'studio';
};
