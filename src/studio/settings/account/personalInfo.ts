import type { AccountFields } from '../../../../bridge/account/account';
import { textOf } from '../../../../bridge/reading';
import { birthdayBackendToIso, birthdayIsoToBackend } from '../../../features/auth/registration/birthday';
import type { StudioUser } from '../../runtime';

export const PERSONAL_INFO_FIELDS = ['fullName', 'nickname', 'email', 'phoneNumber', 'birthday'] as const;
export type PersonalInfoField = (typeof PERSONAL_INFO_FIELDS)[number];
/** As the form shows it: the birthday is yyyy-mm-dd. */
export type PersonalInfo = Record<PersonalInfoField, string>;

/** A new phone number that waits for its code is shown: the operator has entered it. */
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
 * What is sent, one call after the other. A new e-mail address has a call of its own when there is a new phone number
 * too: each gets a code, and one call sends only one.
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

/**
 * An account that was made with a provider's sign-in has no password until one is added. How it was made decides only
 * where the service does not say.
 */
export const hasOwnPassword = (user: StudioUser | null): boolean =>
  typeof user?.hasPassword === 'boolean'
    ? user.hasPassword
    : ['', 'varnelo'].includes(textOf(user?.authMethod).toLowerCase());
