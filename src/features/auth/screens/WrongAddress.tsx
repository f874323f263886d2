/*
 * Lets the operator replace the phone number or email address that got the last code, and has a
 * new code sent to the new one. The channel picks the field, the check and the bridge call, and it
 * stays the same throughout. A checked address goes to the service; success reports the
 * destination, with a session if there is a new one. After a failure the session is still renewed,
 * and a renewed one goes to the parent.
 */
import { useState } from 'react';
import type { VerificationChannel } from '../../../../bridge/account/auth';
import { Button, TextField } from '../../../ui';
import { FormActions } from '../form/FormActions';
import { PhoneRegistrationField } from '../form/PhoneRegistrationField';
import { validateEmailField, validatePhoneField } from '../registration/fieldRules';
import { composeInternationalPhone } from '../registration/phoneNumber';
import { usePhoneRegistrationState } from '../registration/usePhoneRegistration';
import type { GivenSession } from '../session/operatorSession';
import { useAuthCall } from '../session/useAuthCall';
import { EntryForm, EntryTitle } from './SignInFrame';

const NOT_SENT = 'The code could not be sent. Please try again.';

type WrongAddressProps = {
  token: string;
  userId: string;
  channel: VerificationChannel;
  /** The phone number or email address that got the last code. */
  sentTo: string;
  /** Called after a new code was sent. The account may have a new token. */
  onSent: (destination: string, session?: GivenSession) => void;
  /** Called when no code was sent, although the account may have the new address. */
  onRenewed: (session: GivenSession) => void;
  onBack: () => void;
};

/**
 * Gives a renewed session or undefined. A missing bridge, a rejected call and a refusal all end as
 * undefined, so the callers need no error handling of their own.
 */
const renewSession = async () => {
  const answer = await window.varnelo?.auth?.refreshSession?.().catch(() => undefined);
  return answer?.ok ? answer : undefined;
};

/** Corrects a mistyped phone number or email address, and sends a new code there. */
export const WrongAddress = ({ token, userId, channel, sentTo, onSent, onRenewed, onBack }: WrongAddressProps) => {
  const isPhone = channel === 'sms';
  // Hooks must run on every render, so this one is called for email too and then starts with an
  // empty number.
  const phone = usePhoneRegistrationState('', isPhone ? sentTo : '');
  const [email, setEmail] = useState(isPhone ? '' : sentTo);
  const [problem, setProblem] = useState('');
  const [error, setError] = useState('');
  const { isBusy: isSending, ask } = useAuthCall();

  // The message is set before the renewal starts, so the operator sees it without waiting for a
  // second call. If the renewal fails as well, the message is all that changes.
  const fail = async (message: string) => {
    setError(message);
    // The service may have saved the address before it failed to send the code.
    const renewed = await renewSession();
    if (renewed) onRenewed(renewed);
  };

  // This answer is not read for a token, so the session is renewed separately. `onSent` waits for
  // that, but is called even when the renewal gives nothing, because the code is already on its
  // way.
  const sendToPhone = async (newPhoneNumber: string) => {
    const answer = await ask(window.varnelo?.auth?.updatePhone, { token, userId, newPhoneNumber }, NOT_SENT);
    if (!answer.ok) return fail(answer.message);
    onSent(newPhoneNumber, await renewSession());
  };
  // Unlike the phone call, this answer may carry the new token itself. Without one, `onSent` gets
  // no session.
  const sendToEmail = async (address: string) => {
    const request = { token, userId, fields: { email: address } };
    const answer = await ask(window.varnelo?.account?.update, request, NOT_SENT);
    if (!answer.ok) return fail(answer.message);
    onSent(address, answer.token ? { token: answer.token } : undefined);
  };

  const send = async () => {
    // A form can also be submitted with the Enter key, so a request that is still running is
    // guarded here too.
    if (isSending) return;
    // The composed or normalized value is what gets checked, sent and reported, so all three
    // agree.
    const address = isPhone ? composeInternationalPhone(phone.countryIso, phone.phone) : email.trim().toLowerCase();
    const check = isPhone ? validatePhoneField(address) : validateEmailField(address);
    setError('');
    // Set for a valid address too, so that the message of an earlier attempt does not stay under
    // the field.
    setProblem(check.message);
    if (check.invalid) return;
    await (isPhone ? sendToPhone(address) : sendToEmail(address));
  };

  return (
    <EntryForm onSubmit={send}>
      <EntryTitle title={isPhone ? 'Correct your phone number' : 'Correct your email'}>
        We send a new code there. It replaces {sentTo} in your account.
      </EntryTitle>
      {isPhone ? (
        <PhoneRegistrationField state={phone} error={problem} />
      ) : (
        <TextField
          label="Email"
          type="email"
          name="email"
          size="l"
          autoComplete="email"
          autoFocus
          value={email}
          error={problem}
          onChange={setEmail}
        />
      )}
      <FormActions error={error}>
        <Button type="submit" kind="main" size="l" isWide isBusy={isSending}>
          {isSending ? 'Sending…' : 'Send code'}
        </Button>
      </FormActions>
      <p className="new">
        <button type="button" className="link" onClick={onBack}>
          Back
        </button>
      </p>
    </EntryForm>
  );
};
