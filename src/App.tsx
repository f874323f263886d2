import { lazy, useEffect, useMemo, useState } from 'react';
import { setAccountForStorage, storageAccount } from './config/accountStorage';
import { onStudioRequest, requestOfStudio } from './config/windowEvents';
import { CompleteProfileScreen } from './features/auth/screens/CompleteProfileScreen';
import { OtpScreen } from './features/auth/screens/OtpScreen';
import { SignInScreens } from './features/auth/screens/SignInScreens';
import {
  FirstLaunchPrepScreen,
  SessionRestoringScreen,
  SignInRefusedScreen,
} from './features/auth/screens/StudioPreparingScreen';
import { useAccountDeletedSignOut } from './features/auth/session/accountEvents';
import { isStudioOpenFor, rememberOpenStudio } from './features/auth/session/openStudio';
import { createOperatorSession, type GivenSession } from './features/auth/session/operatorSession';
import { resolveRegistrationGate } from './features/auth/session/registrationGate';
import { noteSentCode } from './features/auth/session/sentCode';
import { getSessionTokenManager } from './features/auth/session/sessionTokenManager';
import { stableAccountId } from './features/auth/session/studioSession';
import { useEncoderTests } from './features/auth/session/useEncoderTests';
import { useStore } from './store';

const loadStudio = () => import('./studio/Studio').then(({ Studio }) => ({ default: Studio }));
const Studio = lazy(loadStudio);

const createSession = () =>
  createOperatorSession({
    bridge: () => window.varnelo,
    tokens: getSessionTokenManager(),
    storage: window.localStorage,
    preferences: { account: storageAccount, setAccount: setAccountForStorage },
    page: window,
  });

/** Shows the sign-in screens or the Studio, and moves the operator from one to the other. */
export const App = () => {
  const [operator] = useState(createSession);
  const state = useStore(operator.store, (current) => current);
  const { session, isRestoring, isChangingAccount, isAtWork, hasExpired, wasEnded, visit } = state;
  const { signIn, update, signOut, expire, setAtWork } = useMemo(() => operator.during(visit), [operator, visit]);
  const asked = resolveRegistrationGate(session?.token ?? '');
  // An open Studio stays open: a new phone number is confirmed at the next start.
  const gate = isAtWork || (asked === 'otp' && isStudioOpenFor(session)) ? 'studio' : asked;
  const encoderTests = useEncoderTests(gate === 'studio');
  const waitsForTests = gate === 'studio' && encoderTests !== 'over' && !isAtWork;
  const isStudioShown = gate === 'studio' && !isRestoring && !isChangingAccount && !waitsForTests;

  useEffect(() => operator.start(), [operator]);
  // Load the Studio's code while the encoders are being tested.
  useEffect(() => void (waitsForTests && loadStudio()), [waitsForTests]);
  useEffect(() => {
    if (isStudioShown || !(session || isRestoring)) rememberOpenStudio(session);
  }, [isStudioShown, isRestoring, session]);

  // React runs this after the clean-ups of the closed Studio, so it has already saved its preferences.
  useEffect(() => {
    if (isChangingAccount) operator.changeAccount();
  }, [operator, isChangingAccount]);

  useAccountDeletedSignOut(session?.token ?? '', expire);
  useEffect(
    () => (session ? onStudioRequest('varnelo:request-logout', () => signOut()) : undefined),
    [session, signOut],
  );

  useEffect(
    () =>
      window.varnelo?.app?.onCloseRequest?.(() => {
        // An open Studio asks before it closes, because it may be on air. Before that, the window just closes.
        const isAsking = isStudioShown && requestOfStudio('varnelo:open-exit');
        if (!isAsking) window.varnelo?.app?.confirmClose?.();
      }),
    [isStudioShown],
  );

  // When it answers these requests, the service has also sent a verification code if one is needed.
  const enter = (given: GivenSession) => {
    noteSentCode();
    signIn(given);
  };
  const complete = (given: GivenSession) => {
    noteSentCode();
    update(given);
  };

  if (isRestoring && state.isRestoreRefused) return <SignInRefusedScreen onSignInAgain={signOut} />;
  if (isRestoring) return <SessionRestoringScreen problem={state.restoreProblem} />;
  if (!session) return <SignInScreens wasEnded={wasEnded} onSignedIn={enter} />;
  if (isChangingAccount || (waitsForTests && encoderTests === 'asked')) return <SessionRestoringScreen />;
  if (waitsForTests) return <FirstLaunchPrepScreen />;
  if (gate === 'otp') return <OtpScreen session={session} onUpdate={update} onLogout={signOut} />;
  if (gate === 'complete') return <CompleteProfileScreen session={session} onCompleted={complete} onLogout={signOut} />;
  return (
    <Studio
      key={`studio-${stableAccountId(session.user) || 'anon'}`}
      session={session}
      onLogout={signOut}
      onSessionExpired={expire}
      onSessionUpdate={update}
      onWork={setAtWork}
      asksAfterwards={hasExpired ? 'logout' : asked}
    />
  );
};
