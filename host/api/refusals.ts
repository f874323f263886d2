import type { Failure } from '../../bridge/declaration';

/** Answers that handlers give without asking a server. */

export const signedOut: Failure = {
  ok: false,
  authInvalid: true,
  message: 'User token is missing. Please sign in again.',
};
export const guestsDisabled: Failure = {
  ok: false,
  disabled: true,
  message: 'Remote production contribution is disabled in this build.',
};
