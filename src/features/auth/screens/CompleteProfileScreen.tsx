/*
 * Fills the registration form with what an account already has and sends the completed details. A
 * submit passes through the form state first, then makes one request, and a failure goes back to
 * the form as a message. On success the completion marks are written before the new session is
 * handed to `onCompleted`, which is also given to `usePassedElsewhere`.
 */
import { buildProfileFormData, readAccount } from '../registration/profile';
import { useRegistrationForm } from '../registration/useRegistrationForm';
import type { GivenSession } from '../session/operatorSession';
import { resolveRegistrationGate } from '../session/registrationGate';
import { markProfileCompletion, welcomeNewStudioAccount } from '../session/remembered';
import type { StudioSession } from '../session/studioSession';
import { useAuthCall } from '../session/useAuthCall';
import { usePassedElsewhere } from '../session/usePassedElsewhere';
import { RegistrationSteps } from './RegistrationSteps';

type CompleteProfileScreenProps = {
  session: StudioSession;
  onCompleted: (session: GivenSession) => void;
  onLogout: () => void;
};

/** Asks for the details that the service still needs from an account. */
export const CompleteProfileScreen = ({ session, onCompleted, onLogout }: CompleteProfileScreenProps) => {
  const account = readAccount(session);
  const state = useRegistrationForm({ stored: account.stored, hasPassword: false });
  const { isBusy: isSaving, ask } = useAuthCall();
  usePassedElsewhere('complete', session, onCompleted);

  const submit = async () => {
    // False means either an invalid step or a move from step 1 to step 2. The request starts only
    // after step 2 has passed.
    if (!state.submit()) return;
    const { token } = session;
    const { userId, pictureURL } = account;
    const formData = buildProfileFormData(state.form, account);
    const request = { token, userId, formData, legalConsentAccepted: true };
    const complete = window.varnelo?.auth?.completeRegistration;
    const answer = await ask(complete, request, 'Could not save your details. Please try again.');
    if (!answer.ok) return state.report(answer.message);
    // Without a token there is no new session to hand over, so even an accepted request is
    // reported as a failure.
    if (!answer.token) return state.report('Could not update your profile.');
    // The two uses of 'complete' differ. If the gate still answers 'complete' for the new token,
    // the mark is 'pending'; with any other gate answer the mark is 'complete'.
    const mark = resolveRegistrationGate(answer.token) === 'complete' ? 'pending' : 'complete';
    // The old token and its replacement get the same mark.
    markProfileCompletion(token, mark);
    markProfileCompletion(answer.token, mark);
    welcomeNewStudioAccount();
    const { fullName, nickname, email } = formData;
    // When the answer has no user, the submitted values are laid over the present user. The spread
    // comes first so that they replace its older values.
    onCompleted({
      token: answer.token,
      user: answer.user ?? { ...session.user, name: fullName, fullName, nickname, email, pictureURL },
    });
  };

  return (
    <RegistrationSteps
      state={state}
      title="Complete your profile"
      introductions={['Confirm your account identity.', 'Add the details used to secure your account.']}
      locked={account.locked}
      isSaving={isSaving}
      submitLabel="Finish setup"
      savingLabel="Saving…"
      onSubmit={submit}
    >
      <button type="button" className="link" onClick={onLogout}>
        Sign out
      </button>
    </RegistrationSteps>
  );
};
