import { useState } from 'react';
import type { GivenSession } from '../session/operatorSession';
import { LoginScreen } from './LoginScreen';
import { RecoveryScreen } from './RecoveryScreen';
import { SignUpScreen } from './SignUpScreen';

/** What somebody sees who is not signed in, beginning with the login. */
export const SignInScreens = ({ onSignedIn }: { onSignedIn: (session: GivenSession) => void }) => {
  const [screen, setScreen] = useState<'login' | 'signup' | 'recovery'>('login');
  const [recoveryEmail, setRecoveryEmail] = useState('');
  const backToLogin = () => setScreen('login');

  if (screen === 'signup') return <SignUpScreen onRegistered={onSignedIn} onBackToLogin={backToLogin} />;
  if (screen === 'recovery') return <RecoveryScreen initialEmail={recoveryEmail} onBackToLogin={backToLogin} />;
  return (
    <LoginScreen
      onLogin={onSignedIn}
      onSignUp={() => setScreen('signup')}
      onRecovery={(email) => {
        setRecoveryEmail(email);
        setScreen('recovery');
      }}
    />
  );
};
