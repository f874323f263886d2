/*
 * Checks profile fields and passwords, and answers the first broken rule with a refusal that
 * carries the field. `readProfile` looks only at what was given, so its result can lack fields;
 * `requireFields` is the separate step that insists on some of them.
 */
import type { Fields } from '../http/fields';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';

export const PROFILE_FIELDS = [
  'fullName',
  'nickname',
  'email',
  'phoneNumber',
  'location',
  'birthday',
  'category',
] as const;
export type ProfileField = (typeof PROFILE_FIELDS)[number];
export type Profile = Record<ProfileField, string>;

const YOUNGEST_YEARS = 13;

/** "dd/mm/yyyy", a real day, and old enough. */
const isBirthday = (value: string): boolean => {
  // Without a match, all parts are undefined and the date is invalid. Its day is then NaN, which
  // equals nothing, so the text is refused.
  const [, day, month, year] = value.match(/^(\d{2})\/(\d{2})\/(\d{4})$/) ?? [];
  const date = new Date(`${year}-${month}-${day}T00:00:00Z`);
  const latest = new Date();
  latest.setUTCFullYear(latest.getUTCFullYear() - YOUNGEST_YEARS);
  // Comparing the day catches dates that do not exist: 31/02/2000 turns into 2 March or no date at
  // all, never into a 31st. Whoever turns 13 today, in UTC, is old enough.
  return date.getUTCDate() === Number(day) && date <= latest;
};

const RULES: Record<ProfileField, { name: string; isValid: (value: string) => boolean }> = {
  fullName: { name: 'Full Name', isValid: (value) => /^[\u200c-\u200d\p{L}\p{M}'’ ·・׳״־.-]{2,50}$/u.test(value) },
  nickname: { name: 'Username', isValid: (value) => /^(?![._])(?=.*[a-z])[a-z0-9._]{3,50}$/.test(value) },
  // Check the length first: a long text made for the purpose keeps the pattern busy for minutes.
  email: {
    name: 'Email',
    isValid: (value) => value.length <= 254 && /^[^\s@\p{Cc}]+@[^\s@\p{Cc}]+\.[^\s@\p{Cc}]+$/u.test(value),
  },
  phoneNumber: { name: 'Phone Number', isValid: (value) => /^\+[1-9]\d{6,14}$/.test(value) },
  location: { name: 'Location', isValid: (value) => value.length <= 100 },
  birthday: { name: 'Birthday', isValid: isBirthday },
  category: { name: 'Category', isValid: (value) => value.length <= 60 },
};

/** Cleans the given profile fields, and refuses the first that breaks its rule. */
export const readProfile = (given: Fields): Partial<Profile> => {
  const profile: Partial<Profile> = {};
  for (const field of PROFILE_FIELDS) {
    // Null counts as not given, but an empty text is refused below, so no field can be emptied
    // through here.
    if (given[field] === undefined || given[field] === null) continue;
    const value = field === 'email' ? asText(given[field]).toLowerCase() : asText(given[field]);
    const { name, isValid } = RULES[field];
    if (!value) throw new Refusal(400, `${name} is required`, { field });
    if (!isValid(value)) throw new Refusal(400, `${name} is invalid`, { field });
    profile[field] = value;
  }
  return profile;
};

export const requireFields = (profile: Partial<Profile>, fields: readonly ProfileField[]): void => {
  // An empty text counts as missing too. The order of `fields` decides which one is named.
  const missing = fields.find((field) => !profile[field]);
  if (missing) throw new Refusal(400, `${RULES[missing].name} is required`, { field: missing });
};

const PASSWORD_NEEDS = [/[a-z]/, /[A-Z]/, /\d/, /[!#$%^&*()_+.,;:@-]/];

export const checkPassword = (password: string): void => {
  const isLongEnough = password.length >= 8 && password.length <= 16;
  // Only the listed special characters count: "Abcdef1!" passes, "Abcdef1?" does not.
  if (isLongEnough && PASSWORD_NEEDS.every((need) => need.test(password))) return;
  throw new Refusal(
    400,
    'Password must have 8 to 16 characters, with a lowercase and an uppercase letter, a digit and a special character',
    { field: 'password' },
  );
};
