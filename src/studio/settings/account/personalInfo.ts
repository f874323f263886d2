import type { AccountFields } from '../../../../bridge/account/account';
import { textOf } from '../../../../bridge/reading';
import { birthdayBackendToIso, birthdayIsoToBackend } from '../../../features/auth/registration/birthday';
import type { StudioUser } from '../../runtime';

export const PERSONAL_INFO_FIELDS = ['fullName', 'nickname', 'email', 'phoneNumber', 'birthday'] as const;
export type PersonalInfoField = (typeof PERSONAL_INFO_FIELDS)[number];
/** The texts of the form. The birthday is yyyy-mm-dd. */
export type PersonalInfo = Record<PersonalInfoField, string>;

/** Prefers a new phone number that is not confirmed yet: it is the one that the operator entered. */
export const personalInfoFromUser = (user: StudioUser | null): PersonalInfo => ({
  fullName: textOf(user?.fullName),
  nickname: textOf(user?.nickname),
  email: textOf(user?.email),
  phoneNumber: textOf(user?.phoneNumberToChange) || textOf(user?.phoneNumber),
  birthday: birthdayBackendToIso(textOf(user?.birthday)).slice(0, 10),
});

export const changedInfo = (saved: PersonalInfo, draft: PersonalInfo): Partial<PersonalInfo> =>
  Object.fromEntries(
    PERSONAL_INFO_FIELDS.filter((field) => draft[field] !== saved[field]).map((field) => [field, draft[field]]),
  );

/**
 * The requests to send, one after the other. A new email address and a new phone number need a request each, because
 * the service sends only one code per request.
 */
export const updatesFor = (changed: Partial<PersonalInfo>): AccountFields[] => {
  const { email, birthday, ...others } = changed;
  const fields: AccountFields = {
    ...others,
    ...(birthday !== undefined && { birthday: birthdayIsoToBackend(birthday) }),
  };
  if (email === undefined) return [fields];
  return fields.phoneNumber === undefined ? [{ ...fields, email }] : [fields, { email }];
};

/** An account that was made through another provider has no password at first. `authMethod` is the fallback. */
export const hasOwnPassword = (user: StudioUser | null): boolean =>
  typeof user?.hasPassword === 'boolean'
    ? user.hasPassword
    : ['', 'varnelo'].includes(textOf(user?.authMethod).toLowerCase());
