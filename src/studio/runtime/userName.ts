import type { StudioUser } from './records';

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** Some accounts have their e-mail address as their name; that is nothing to show on a screen that others see. */
export const displayNameOf = (user: StudioUser | null): string => {
  if (!user) return '';
  const name = textOf(user.name);
  const isAddress = name.toLowerCase() === textOf(user.email).toLowerCase();
  const nickname = textOf(user.nickname);
  return textOf(user.fullName) || (isAddress ? '' : name) || nickname.charAt(0).toUpperCase() + nickname.slice(1);
};
