/*
 * Registers a new account with the two-step form, starting from empty details and asking for a
 * password. The form state decides when the data is ready; then one request is made, and its
 * failure returns to the form as a message. A returned token becomes the session that the parent
 * receives.
 */
import { buildManualRegistrationPayload } from '../registration/registrationForm';
import { NOTHING_STORED, useRegistrationForm } from '../registration/useRegistrationForm';
import type { GivenSession } from '../session/operatorSession';
import { markProfileCompletion } from '../session/remembered';
import { useAuthCall } from '../session/useAuthCall';
import { RegistrationSteps } from './RegistrationSteps';

type SignUpScreenProps = { onRegistered: (session: GivenSession) => void; onBackToLogin: () => void };

export const SignUpScreen = ({ onRegistered, onBackToLogin }: SignUpScreenProps) => {
  const state = useRegistrationForm({ stored: NOTHING_STORED, hasPassword: true });
  const { isBusy: isSaving, ask } = useAuthCall();

  const submit = async () => {
    // The first press normally ends here, because passing step 1 only opens step 2.
    if (!state.submit()) return;
    const payload = buildManualRegistrationPayload(state.form);
    const answer = await ask(window.varnelo?.auth?.register, payload, 'Registration failed. Please try again.');
    if (!answer.ok) return state.report(answer.message);
    // Accepted, but without a token there is nothing to sign in with, so the operator stays on the
    // form with this message.
    if (!answer.token) return state.report('Registration succeeded but no session was returned.');
    // Marked before the parent gets the session, so the mark is already there when it acts on the
    // token.
    markProfileCompletion(answer.token, 'complete');
    const { fullName, nickname, email } = payload;
    // If the answer has no user, one is built from the payload that was sent, not from the raw
    // form.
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
        Sign in
      </button>
    </RegistrationSteps>
  );
};
