/**
 * Models a social sign-in as plain state that is passed in and returned, never changed in place.
 * An attempt goes from idle to starting, then to awaiting the browser, and back to idle once it is
 * settled. The attempt number ties a late answer to the click that caused it, so the caller has to
 * keep the number it started with.
 */
export type SocialProvider = 'google' | 'facebook' | 'apple';

/**
 * A sign-in through the system's browser. The operator may close that browser and start again, so attempts can overlap.
 * Only the newest one counts.
 */
export type SocialSignIn = {
  attemptId: number;
  provider: SocialProvider | null;
  phase: 'idle' | 'starting' | 'awaiting-browser';
};

export const IDLE_SOCIAL_SIGN_IN: SocialSignIn = { attemptId: 0, provider: null, phase: 'idle' };

export const startAttempt = ({ attemptId }: SocialSignIn, provider: SocialProvider): SocialSignIn => ({
  attemptId: attemptId + 1,
  provider,
  phase: 'starting',
});

export const markBrowserOpened = (state: SocialSignIn): SocialSignIn =>
  state.phase === 'starting' ? { ...state, phase: 'awaiting-browser' } : state;

/**
 * Keeps the number when going idle, so the next attempt gets a fresh one. If attempt 1 answers
 * while 2 is running, `apply` is false and the state stays as it is.
 */
export const settleAttempt = (state: SocialSignIn, attemptId: number): { apply: boolean; next: SocialSignIn } =>
  state.attemptId === attemptId
    ? { apply: true, next: { ...IDLE_SOCIAL_SIGN_IN, attemptId } }
    : { apply: false, next: state };

export const busyProvider = ({ phase, provider }: SocialSignIn): SocialProvider | null =>
  phase === 'starting' ? provider : null;

const NAMES: Partial<Record<SocialProvider, string>> = { google: 'Google', facebook: 'Facebook' };

export const browserHint = ({ phase, provider }: SocialSignIn): string => {
  if (phase !== 'awaiting-browser' || !provider) return '';
  const name = NAMES[provider] ?? 'the provider';
  return `Continue with ${name} in your browser. Closed it by mistake? Just click again.`;
};
