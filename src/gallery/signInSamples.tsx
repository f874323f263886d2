/*
 * Mounts the sign-in screens one by one with handlers that do nothing, so no button leads on to
 * another screen. The code screen also needs a session and a noted code, both prepared here from
 * the shared fixture user.
 */
import { LoginScreen } from '../features/auth/screens/LoginScreen';
import { OtpScreen } from '../features/auth/screens/OtpScreen';
import { RecoveryScreen } from '../features/auth/screens/RecoveryScreen';
import { SignUpScreen } from '../features/auth/screens/SignUpScreen';
import { SignInRefusedScreen } from '../features/auth/screens/StudioPreparingScreen';
import { noteSentCode } from '../features/auth/session/sentCode';
import { normalizeVarNeloUser } from '../features/auth/session/studioSession';
import { ines, tokenOf } from '../features/auth/session/tokenFixture';

export { SessionRestoringScreen as Restoring } from '../features/auth/screens/StudioPreparingScreen';

const stay = () => {};
const unconfirmed = { ...ines, isConfirmed: false, verificationChannel: 'email' };
/**
 * Token and user are made from the same unconfirmed record, so the two halves of the session
 * agree. Built once, when the module loads.
 */
const session = { token: tokenOf(unconfirmed), user: normalizeVarNeloUser(unconfirmed) };

export const Login = () => <LoginScreen onLogin={stay} onSignUp={stay} onRecovery={stay} />;
export const SignUp = () => <SignUpScreen onRegistered={stay} onBackToLogin={stay} />;
export const Code = () => {
  // Must come before the screen is returned, so that a sent code is already on record when
  // OtpScreen first renders. It runs again on each render of this sample.
  noteSentCode();
  return <OtpScreen session={session} onUpdate={stay} onLogout={stay} />;
};
export const SignInRefused = () => <SignInRefusedScreen onSignInAgain={stay} />;
export const Recovery = () => <RecoveryScreen initialEmail={ines.email} onBackToLogin={stay} />;
