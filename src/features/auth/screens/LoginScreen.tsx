import { type KeyboardEvent, useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { FormMessage } from '../form/FormMessage';
import { SubmitButton } from '../form/SubmitButton';
import { TextField } from '../form/TextField';
import { answerOf } from '../session/answerOf';
import type { GivenSession } from '../session/operatorSession';
import { rememberedLoginEmail, rememberLoginEmail } from '../session/remembered';
import { EntryForm, EntryTitle } from './SignInFrame';
import { SocialLogin } from './SocialLogin';

type LoginScreenProps = {
  onLogin: (session: GivenSession) => void;
  onSignUp: () => void;
  onRecovery: (email: string) => void;
};

export const LoginScreen = ({ onLogin, onSignUp, onRecovery }: LoginScreenProps) => {
  const [email, setEmail] = useState(rememberedLoginEmail);
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const [isSubmitting, setSubmitting] = useState(false);
  const [isCapsLockOn, setCapsLockOn] = useState(false);

  const logIn = async () => {
    if (isSubmitting) return;
    setError('');
    if (!email.trim() || !password.trim()) return setError('Enter your email and password.');
    const login = window.varnelo?.auth?.login;
    if (!login) return setError('The secure VarNelo desktop authentication bridge is unavailable.');
    rememberLoginEmail(email);
    setSubmitting(true);
    const answer = await answerOf(login({ email, password }));
    setSubmitting(false);
    if (answer.ok) onLogin(answer);
    else setError(answer.message || 'Login failed');
  };
  const readCapsLock = (event: KeyboardEvent) => setCapsLockOn(event.getModifierState('CapsLock'));

  return (
    <EntryForm onSubmit={logIn}>
      <EntryTitle title="Log in to Studio">Use the same VarNelo account as the website and mobile app.</EntryTitle>
      <TextField
        label="Email"
        type="email"
        name="email"
        autoComplete="email"
        placeholder="Your VarNelo email"
        autoFocus
        value={email}
        onChange={setEmail}
        onBlur={() => rememberLoginEmail(email)}
      />
      <TextField
        label="Password"
        type="password"
        name="password"
        autoComplete="current-password"
        placeholder="Enter your password"
        value={password}
        onChange={setPassword}
        onKeyDown={readCapsLock}
        onKeyUp={readCapsLock}
        onBlur={() => setCapsLockOn(false)}
        mark={
          isCapsLockOn && (
            <span className="chip" data-tally="alert" role="status">
              Caps Lock is ON
            </span>
          )
        }
        aside={
          <button
            type="button"
            className="link"
            onClick={() => {
              rememberLoginEmail(email);
              onRecovery(email.trim());
            }}
          >
            Forgot password?
          </button>
        }
      />
      <FormMessage error={error} />
      <SubmitButton isBusy={isSubmitting}>{isSubmitting ? 'Opening Studio…' : 'Log in'}</SubmitButton>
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
