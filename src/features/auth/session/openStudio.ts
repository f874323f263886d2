import { type StudioSession, stableAccountId } from './studioSession';

/** The account whose Studio is open in this window. Survives a reload of the page, but not the window. */
const KEY = 'varnelo:open-studio';

export const isStudioOpenFor = (session: StudioSession | undefined): boolean => {
  const account = stableAccountId(session?.user);
  return account !== '' && sessionStorage.getItem(KEY) === account;
};

export const rememberOpenStudio = (session: StudioSession | undefined): void =>
  sessionStorage.setItem(KEY, stableAccountId(session?.user));
