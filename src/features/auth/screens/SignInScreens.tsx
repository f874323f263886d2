/*
 * Switches between sign-in, sign-up and recovery with one piece of state, starting at sign-in.
 * Sign-in and sign-up both end in `onSignedIn`, while recovery can only lead back to sign-in.
 */
import { useState } from 'react';
import type { GivenSession } from '../session/operatorSession';
import { LoginScreen } from './LoginScreen';
import { RecoveryScreen } from './RecoveryScreen';
import { SignUpScreen } from './SignUpScreen';

type SignInScreensProps = {
  /** The service has ended the operator's last session. */
  wasEnded: boolean;
  onSignedIn: (session: GivenSession) => void;
};

/** The screens for somebody who is not signed in. */
export const SignInScreens = ({ wasEnded, onSignedIn }: SignInScreensProps) => {
  const [screen, setScreen] = useState<'login' | 'signup' | 'recovery'>('login');
  // Kept here because the sign-in screen is unmounted on the switch and its typed email goes with
  // it.
  const [recoveryEmail, setRecoveryEmail] = useState('');
  const backToLogin = () => setScreen('login');

  if (screen === 'signup') return <SignUpScreen onRegistered={onSignedIn} onBackToLogin={backToLogin} />;
  if (screen === 'recovery') return <RecoveryScreen initialEmail={recoveryEmail} onBackToLogin={backToLogin} />;
  return (
    <LoginScreen
      information={wasEnded ? 'Your session has ended. Please sign in again.' : ''}
      onLogin={onSignedIn}
      onSignUp={() => setScreen('signup')}
      onRecovery={(email) => {
        // React applies both updates in one render, so the recovery screen mounts with the email
        // already set. That matters because it reads its initial email only once.
        setRecoveryEmail(email);
        setScreen('recovery');
      }}
    />
  );
};
