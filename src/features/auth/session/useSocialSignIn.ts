/*
 * Connects the sign-in state to the host and to React. A click starts an attempt, the host's event
 * marks the browser as opened, and the answer settles the attempt before any error or login is
 * passed on. The ref and the React state are always written together, because the async steps read
 * the ref.
 */
import { useEffect, useRef, useState } from 'react';
import { answerOf } from './answerOf';
import type { GivenSession } from './operatorSession';
import { welcomeNewStudioAccount } from './remembered';
import {
  IDLE_SOCIAL_SIGN_IN,
  markBrowserOpened,
  type SocialProvider,
  type SocialSignIn,
  settleAttempt,
  startAttempt,
} from './socialSignIn';

type Given = { onLogin: (session: GivenSession) => void; onError: (message: string) => void };

/** Signs in through the system's browser. Leaving the screen cancels the attempt. */
export const useSocialSignIn = ({ onLogin, onError }: Given) => {
  const [state, setState] = useState(IDLE_SOCIAL_SIGN_IN);
  // The newest attempt, also before React has rendered it.
  const latest = useRef(state);
  const move = (next: SocialSignIn) => {
    latest.current = next;
    setState(next);
  };

  useEffect(() => {
    const auth = window.varnelo?.auth;
    const stop = auth?.onExternalBrowserOpened?.(() => {
      latest.current = markBrowserOpened(latest.current);
      setState(latest.current);
    });
    return () => {
      stop?.();
      // Zero means that no sign-in was started here, so there is nothing to cancel.
      if (latest.current.attemptId > 0) auth?.cancelSocialLogin?.().catch(() => {});
    };
  }, []);

  const signIn = async (provider: SocialProvider) => {
    const socialLogin = window.varnelo?.auth?.socialLogin;
    if (!socialLogin) return;
    onError('');
    // Remembered by this call, because `latest` may belong to a newer click when the answer comes.
    const { attemptId } = startAttempt(latest.current, provider);
    move(startAttempt(latest.current, provider));
    const answer = await answerOf(socialLogin({ provider }), 'Social login failed.');
    const { apply, next } = settleAttempt(latest.current, attemptId);
    // A newer attempt has taken over, so even an error of this one stays silent.
    if (!apply) return;
    move(next);
    if (!answer.ok) {
      // Cancelling is the operator's own choice and shows no error.
      const isCancelled = 'cancelled' in answer && answer.cancelled;
      if (!isCancelled) onError(answer.message || 'Sign-in failed. Please try again.');
      return;
    }
    if (!answer.token || !answer.user) return onError('The server did not return your user profile. Please try again.');
    if (answer.isNewUser) welcomeNewStudioAccount();
    onLogin(answer);
  };

  return { state, signIn };
};
