/*
 * Turns a session into the account details that registration starts from, and turns a filled form
 * into the fields of a profile. readAccount merges the token with the session's user, checks three
 * fields and decides which of them are locked. Its result goes into buildProfileFormData together
 * with the form: the editable details come from the form, while the legal name, sign-in method and
 * picture come from the account.
 */
import { decodeRawJwtUser } from '../session/accessToken';
import { firstFilled, type StudioSession } from '../session/studioSession';
import { birthdayBackendToIso } from './birthday';
import { validateBirthdayField, validateEmailField, validateFullNameField } from './fieldRules';
import { commonDetails, type RegistrationField, type RegistrationForm } from './registrationForm';
import type { StoredAccount } from './useRegistrationForm';

/** The profile in the service's own fields. */
export type ProfileFormData = {
  nickname: string;
  displayName: string;
  fullName: string;
  legalName: string;
  category: string;
  location: string;
  email: string;
  phoneNumber: string;
  /** dd/mm/yyyy */
  birthday: string;
  authMethod: string;
  expoPushToken: string;
  pictureURL?: string;
};

/** Reads the account from a session. The token comes first, because the service has signed it. */
export const readAccount = ({ token, user }: StudioSession) => {
  // Without a decoded user, the token's fields are undefined, and values fall back to the
  // session's user where one is listed.
  const tokenUser = decodeRawJwtUser(token) ?? {};
  const authMethod = firstFilled(tokenUser.authMethod, 'varnelo');
  // An account without a method counts as varnelo, so none of its fields are locked.
  const isSocial = authMethod !== 'varnelo';
  const stored: StoredAccount = {
    fullName: firstFilled(tokenUser.fullName, user.fullName, user.name),
    nickname: firstFilled(tokenUser.nickname),
    email: firstFilled(tokenUser.email, user.email).trim().toLowerCase(),
    birthday: birthdayBackendToIso(firstFilled(tokenUser.birthday)),
    category: firstFilled(tokenUser.category),
    location: firstFilled(tokenUser.location),
    phoneNumber: firstFilled(tokenUser.phoneNumber),
  };
  // The birthday is checked after its conversion to yyyy-mm-dd; a missing one is invalid and
  // therefore stays editable.
  const checks = {
    email: validateEmailField(stored.email),
    fullName: validateFullNameField(stored.fullName),
    birthday: validateBirthdayField(stored.birthday),
  };
  /** Valid fields of a social account come from its provider and are read-only. Invalid ones can be corrected. */
  const locked: RegistrationField[] = (['email', 'fullName', 'birthday'] as const).filter(
    (field) => isSocial && !checks[field].invalid,
  );

  return {
    userId: firstFilled(tokenUser._id, tokenUser.id, user.id, user._id),
    authMethod,
    legalName: firstFilled(tokenUser.legalName, tokenUser.fullName).trim(),
    pictureURL: firstFilled(tokenUser.pictureURL, user.pictureURL),
    stored,
    locked,
  };
};
export type Account = ReturnType<typeof readAccount>;

export const buildProfileFormData = (form: RegistrationForm, account: Account): ProfileFormData => {
  // Brings the number into international form and the birthday back to dd/mm/yyyy, so 1990-05-04
  // is sent as 04/05/1990.
  const details = commonDetails(form);
  return {
    nickname: details.nickname,
    displayName: details.fullName,
    fullName: details.fullName,
    legalName: account.legalName,
    category: details.category,
    location: details.location,
    email: details.email,
    phoneNumber: details.phoneNumber,
    birthday: details.birthday,
    authMethod: account.authMethod,
    expoPushToken: '',
    ...(account.pictureURL && { pictureURL: account.pictureURL }),
  };
};
