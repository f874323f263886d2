/*
 * Signs the operator in with an email and a password, and hands the resulting session to the
 * parent. The email is remembered when its field is left, before a request and on the way to
 * recovery, so it can be filled in next time. The password form and the social sign-in share one
 * error text, which takes the place of the information.
 */
import { type KeyboardEvent, useState } from 'react';
import { ENVIRONMENT } from '../../../config/serverEnvironment';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button, Chip, TextField } from '../../../ui';
import { FormActions } from '../form/FormActions';
import type { GivenSession } from '../session/operatorSession';
import { rememberedLoginEmail, rememberLoginEmail } from '../session/remembered';
import { useAuthCall } from '../session/useAuthCall';
import { EntryForm, EntryTitle } from './SignInFrame';
import { SocialLogin } from './SocialLogin';

type LoginScreenProps = {
  /** Shown until there is an error. */
  information?: string;
  onLogin: (session: GivenSession) => void;
  onSignUp: () => void;
  onRecovery: (email: string) => void;
};

export const LoginScreen = ({ information, onLogin, onSignUp, onRecovery }: LoginScreenProps) => {
  // The function itself is passed, so React calls it for the first render only and not on every
  // key press.
  const [email, setEmail] = useState(rememberedLoginEmail);
  // State without a setter keeps the answer of the first render. It decides whether the email or
  // the password field takes the focus, and typing an email must not change that.
  const [isRemembered] = useState(email !== '');
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const { isBusy: isSubmitting, ask } = useAuthCall();
  const [isCapsLockOn, setCapsLockOn] = useState(false);

  const logIn = async () => {
    // A second submit during a request is dropped here, whatever way the form was submitted.
    if (isSubmitting) return;
    setError('');
    // Trimming serves this test only. A password of three spaces is refused, but " abc " is sent
    // with its spaces, since they may belong to it.
    if (!email.trim() || !password.trim()) return setError('Enter your email and password.');
    // Stored before the request, so the email is kept even if the sign-in fails.
    rememberLoginEmail(email);
    const answer = await ask(window.varnelo?.auth?.login, { email, password }, 'Sign-in failed');
    if (answer.ok) onLogin(answer);
    else setError(answer.message);
  };
  // The browser reports Caps Lock only as part of a key or pointer event. Both key down and key up
  // are read, because the Caps Lock key itself may change the state on either one. Leaving the
  // field removes the note.
  const readCapsLock = (event: KeyboardEvent) => setCapsLockOn(event.getModifierState('CapsLock'));

  return (
    <EntryForm onSubmit={logIn}>
      <EntryTitle title="Sign in to Studio">
        {ENVIRONMENT === 'local'
          ? 'The terminal in which you started Studio says how to sign in.'
          : 'Use the same VarNelo account as the website and mobile app.'}
      </EntryTitle>
      <TextField
        label="Email"
        type="email"
        name="email"
        size="l"
        autoComplete="email"
        placeholder="Your VarNelo email"
        autoFocus={!isRemembered}
        value={email}
        onChange={setEmail}
        onBlur={() => rememberLoginEmail(email)}
      />
      <div className="password">
        <TextField
          label="Password"
          type="password"
          name="password"
          autoFocus={isRemembered}
          size="l"
          autoComplete="current-password"
          placeholder="Enter your password"
          value={password}
          onChange={setPassword}
          onKeyDown={readCapsLock}
          onKeyUp={readCapsLock}
          onBlur={() => setCapsLockOn(false)}
        />
        <span className="password__note" role="status">
          {isCapsLockOn && <Chip tally="alert">Caps Lock is ON</Chip>}
        </span>
        {/* Above the field on the screen, but after it in the tab order. */}
        <button
          type="button"
          className="link password__forgot"
          onClick={() => {
            // The email is passed on as well as remembered, so the recovery screen can start with
            // exactly what was typed here, without outer spaces.
            rememberLoginEmail(email);
            onRecovery(email.trim());
          }}
        >
          Forgot password?
        </button>
      </div>
      <FormActions error={error} information={information}>
        <Button type="submit" kind="main" size="l" isWide isBusy={isSubmitting}>
          {isSubmitting ? 'Opening Studio…' : 'Sign in'}
        </Button>
      </FormActions>
      {readStudioCapabilities().socialSignIn && <SocialLogin onLogin={onLogin} onError={setError} />}
      <p className="new">
        New to VarNelo?{' '}
        <button type="button" className="link" onClick={onSignUp}>
          Create an account
        </button>
      </p>
    </EntryForm>
  );
};
