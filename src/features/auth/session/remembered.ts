import { decodeRawJwtUser } from './accessToken';

const EMAIL_KEY = 'varnelo:lastLoginEmail';
const RELEASE_NOTES_KEY = 'varnelo-whats-new-v1';

/** Ignores a failing storage: the operator only has to type a little more. */
const quietly = <Value>(use: (storage: Storage) => Value): Value | undefined => {
  try {
    return use(window.localStorage);
  } catch {
    return undefined;
  }
};

export const rememberedLoginEmail = (): string => quietly((storage) => storage.getItem(EMAIL_KEY)) ?? '';

export const rememberLoginEmail = (given: string): void => {
  const email = given.trim();
  // Without an @ this may be a password in the wrong field.
  if (email.includes('@')) quietly((storage) => storage.setItem(EMAIL_KEY, email));
};

export const markProfileCompletion = (token: string, mark: 'complete' | 'pending'): void => {
  const { _id, id, email } = decodeRawJwtUser(token) ?? {};
  const identity = String(_id || id || email || '')
    .trim()
    .toLowerCase();
  if (identity) quietly((storage) => storage.setItem(`varnelo:profile-completion:${identity}`, mark));
};

/** Shows the release notes to a new account, even if another account has hidden them on this computer. */
export const welcomeNewStudioAccount = (): void => {
  quietly((storage) => storage.removeItem(RELEASE_NOTES_KEY));
};
