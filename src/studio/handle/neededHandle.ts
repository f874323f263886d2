import { trimmedText } from '../../../bridge/reading';
import { REGISTRATION_CATEGORIES, validateNicknameField } from '../../features/auth/registration/fieldRules';
import type { StudioUser } from '../runtime';

const LONGEST_SUGGESTION = 30;
const SHORTEST = 3;

/** A nickname out of what is known of somebody; empty when that is too little. */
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

/** What the account lacks. The service may refuse one that looks complete; then both are asked for. */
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
