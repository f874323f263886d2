/*
 * Requests a password reset email for one address and confirms on the same screen that it was
 * sent. The address is checked here first, then cleaned, remembered and sent. A complaint about
 * the address appears at the field, and a failed request appears above the button, so the two are
 * kept in separate states.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { Button, Icon, TextField } from '../../../ui';
import { FormActions } from '../form/FormActions';
import { validateEmailField } from '../registration/fieldRules';
import { rememberedLoginEmail, rememberLoginEmail } from '../session/remembered';
import { whereMessagesArrive } from '../session/sentCode';
import { useAuthCall } from '../session/useAuthCall';
import { EntryForm, EntryTitle } from './SignInFrame';

/**
 * The fallback text given to `ask` for a request that fails.
 */
const FAILED = 'Could not send the password reset email.';

type RecoveryScreenProps = { initialEmail: string; onBackToLogin: () => void };

export const RecoveryScreen = ({ initialEmail, onBackToLogin }: RecoveryScreenProps) => {
  // The address brought from the sign-in screen wins. If it is empty, the remembered one is used,
  // and later changes of the prop have no effect.
  const [email, setEmail] = useState(() => initialEmail || rememberedLoginEmail());
  const [fieldError, setFieldError] = useState('');
  const [error, setError] = useState('');
  const { isBusy: isSending, ask } = useAuthCall();
  const [isSent, setSent] = useState(false);

  const send = async () => {
    if (isSending) return;
    setError('');
    // Cleared before the new attempt, so an earlier confirmation does not stand beside a new
    // error.
    setSent(false);
    const check = validateEmailField(email);
    setFieldError(check.message);
    // An invalid address stops here, before it is remembered or sent.
    if (check.invalid) return;
    const address = email.trim().toLowerCase();
    rememberLoginEmail(address);
    const answer = await ask(window.varnelo?.auth?.resetPassword, { email: address }, FAILED);
    if (answer.ok) setSent(true);
    else setError(answer.message);
  };

  return (
    <EntryForm onSubmit={send}>
      <EntryTitle title="Reset your password">Enter the email associated with your VarNelo account.</EntryTitle>
      <TextField
        label="Email"
        type="email"
        name="email"
        size="l"
        autoComplete="email"
        placeholder="you@example.com"
        autoFocus
        value={email}
        error={fieldError}
        onChange={(text) => {
          // Typing clears the field's complaint only. The error of a failed request stays until
          // the next attempt.
          setEmail(text);
          setFieldError('');
        }}
      />
      <FormActions error={error}>
        <Button type="submit" kind="main" size="l" isWide isBusy={isSending}>
          {isSending ? 'Sending…' : 'Send recovery link'}
        </Button>
      </FormActions>
      <div className="sent" role="status">
        {isSent && (
          <>
            <Icon of={Check} />
            <p>Recovery email sent</p>
            <p className="note">{whereMessagesArrive('Check your inbox and spam folder.')}</p>
          </>
        )}
      </div>
      <p className="new">
        <button type="button" className="link" onClick={onBackToLogin}>
          Back to sign-in
        </button>
      </p>
    </EntryForm>
  );
};
