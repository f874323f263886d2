import type { StudioUser } from '../runtime';

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

const capitalised = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1);

/** The line under the name. */
export const accountLineOf = (user: StudioUser | null): string => capitalised(textOf(user?.nickname));

/** Some accounts have their e-mail address as their name; that is nothing to show on a screen that others see. */
export const displayNameOf = (user: StudioUser | null): string => {
  if (!user) return '';
  const name = textOf(user.name);
  const isAddress = name.toLowerCase() === textOf(user.email).toLowerCase();
  return textOf(user.fullName) || (isAddress ? '' : name) || accountLineOf(user);
};
