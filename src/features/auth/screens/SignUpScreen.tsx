import { useState } from 'react';
import { buildManualRegistrationPayload } from '../registration/registrationForm';
import { NOTHING_STORED, useRegistrationForm } from '../registration/useRegistrationForm';
import { answerOf } from '../session/answerOf';
import type { GivenSession } from '../session/operatorSession';
import { markProfileCompletion } from '../session/remembered';
import { RegistrationSteps } from './RegistrationSteps';

type SignUpScreenProps = { onRegistered: (session: GivenSession) => void; onBackToLogin: () => void };

export const SignUpScreen = ({ onRegistered, onBackToLogin }: SignUpScreenProps) => {
  const state = useRegistrationForm({ stored: NOTHING_STORED, hasPassword: true });
  const [isSaving, setSaving] = useState(false);

  const submit = async () => {
    if (!state.submit()) return;
    const register = window.varnelo?.auth?.register;
    if (!register) return state.report('This is not possible right now. Start the Studio again.');
    const payload = buildManualRegistrationPayload(state.form);
    setSaving(true);
    const answer = await answerOf(register(payload), 'Registration failed.');
    setSaving(false);
    if (!answer.ok) return state.report(answer.message || 'Registration failed. Please try again.');
    if (!answer.token) return state.report('Registration succeeded but no session was returned.');
    markProfileCompletion(answer.token, 'complete');
    const { fullName, nickname, email } = payload;
    onRegistered({ token: answer.token, user: answer.user ?? { name: fullName, fullName, nickname, email } });
  };

  return (
    <RegistrationSteps
      state={state}
      title="Start broadcasting"
      introductions={['Create your VarNelo identity.', 'Complete the details used to secure your account.']}
      hasPassword
      isSaving={isSaving}
      submitLabel="Create account"
      savingLabel="Creating account…"
      onSubmit={submit}
    >
      Already registered?{' '}
      <button type="button" className="link" onClick={onBackToLogin}>
        Log in
      </button>
    </RegistrationSteps>
  );
};
