import { trimmedText } from '../../../bridge/reading';
import type { StudioUser } from '../runtime';

const capitalised = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1);

/** The line under the account's name. */
export const accountLineOf = (user: StudioUser | null): string => capitalised(trimmedText(user?.nickname));

/** Never returns an email address, which some accounts have as their name: other people may see the screen. */
export const displayNameOf = (user: StudioUser | null): string => {
  if (!user) return '';
  const name = trimmedText(user.name);
  const isAddress = name.toLowerCase() === trimmedText(user.email).toLowerCase();
  return trimmedText(user.fullName) || (isAddress ? '' : name) || accountLineOf(user);
};
