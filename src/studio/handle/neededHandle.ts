import { trimmedText } from '../../../bridge/reading';
import { REGISTRATION_CATEGORIES, validateNicknameField } from '../../features/auth/registration/fieldRules';
import type { StudioUser } from '../runtime';

const LONGEST_SUGGESTION = 30;
const SHORTEST = 3;

/** Suggests a username from the name or email address; empty if they are too short. */
export const suggestHandle = (fullName: string, email: string): string => {
  const suggested = (fullName || (email.split('@')[0] ?? ''))
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '.')
    .replace(/^[^a-z]+/, '')
    .replace(/\.+$/, '')
    .slice(0, LONGEST_SUGGESTION);
  return suggested.length >= SHORTEST ? suggested : '';
};

/** Finds out what the account is missing. If it looks complete, but the service has refused it, the dialog asks for both. */
export const neededHandle = (user: StudioUser | null) => {
  const nickname = trimmedText(user?.nickname);
  const category = trimmedText(user?.category);
  const needsNickname = !nickname || validateNicknameField(nickname.toLowerCase()).invalid;
  const needsCategory = !(REGISTRATION_CATEGORIES as readonly string[]).includes(category);
  return {
    nickname: nickname.toLowerCase() || suggestHandle(trimmedText(user?.fullName), trimmedText(user?.email)),
    category,
    asksNickname: needsNickname || !needsCategory,
    asksCategory: needsCategory || !needsNickname,
  };
};
