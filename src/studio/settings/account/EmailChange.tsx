/*
 * Confirms a new email address with the code sent to it. The parent owns the pending address and
 * the time of sending; this form owns the typed code, the countdown and the status line. It
 * reports back through `onSent`, `onConfirmed` and `onClose`, and relies on the parent to remove
 * it after the last two.
 */
import { type FormEvent, useState } from 'react';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { useCountdown } from '../../../features/auth/session/useCountdown';
import { OTP_EXPIRY_SECONDS } from '../../../features/auth/session/verification';
import { withPlainDigits } from '../../../typedText';
import { Button, formatClock, TextField } from '../../../ui';
import { FormStatus, failedWith, NOTHING } from './FormStatus';

const EXPIRED = 'This code has expired. Send a new one.';
const UNAVAILABLE = 'Changing the email is not available in this version.';
const CODE_DIGITS = 4;
/**
 * HTTP 409 Conflict, the answer for an address that belongs to another account.
 */
const ALREADY_TAKEN = 409;

type Props = {
  host: VarNeloBridge['account'];
  email: string;
  /** Undefined if the code could not be sent. */
  sentAt?: number;
  onSent: () => void;
  onConfirmed: (email: string) => void;
  /** Gets a reason if the service refused the address, and none if the operator cancelled. */
  onClose: (reason?: string) => void;
};

/**
 * `sentAt` has to come from `performance.now()` in the same page, as that clock counts from the
 * page's own start. After 90.7 seconds, 90 are taken off; a code older than its lifetime gives 0,
 * not a negative number.
 */
const secondsLeft = (sentAt: number): number =>
  Math.max(0, OTP_EXPIRY_SECONDS - Math.floor((performance.now() - sentAt) / 1000));

/** Asks for the code that was sent to the new address. Until it is entered, the account keeps its old one. */
export const EmailChange = ({ host, email, sentAt, onSent, onConfirmed, onClose }: Props) => {
  const isSent = sentAt !== undefined;
  const [code, setCode] = useState('');
  const [busy, setBusy] = useState<'verifying' | 'resending'>();
  const [outcome, setOutcome] = useState(
    isSent ? NOTHING : failedWith('Your other details were saved, but the code could not be sent. Send it again.'),
  );
  // Time that passed before this form was mounted is already taken off. A code that was never sent
  // starts at 0.
  const { remaining, restart } = useCountdown(isSent ? secondsLeft(sentAt) : 0);
  const isOver = remaining <= 0;

  const confirm = async (event: FormEvent) => {
    event.preventDefault();
    if (busy || !isSent || code.length !== CODE_DIGITS) return;
    // Expiry is checked apart from the other conditions so that it can give its reason.
    if (isOver) return setOutcome(failedWith(EXPIRED));
    if (!host?.verifyEmailChange) return setOutcome(failedWith(UNAVAILABLE));
    setBusy('verifying');
    setOutcome({ text: 'Checking…' });
    const answer = await host.verifyEmailChange({ email, code }).catch(() => undefined);
    // Success needs both `ok` and a token. `busy` stays set here, because the parent takes the
    // form away.
    if (answer?.ok && answer.token) return onConfirmed(answer.email || email);
    // An `ok` without a token has no refusal to quote, so it ends in the general message below.
    const refusal = answer?.ok ? undefined : answer;
    // Another code cannot help with an address that is taken, so the form closes and the parent
    // shows the reason.
    if (refusal?.status === ALREADY_TAKEN) return onClose(refusal.message || 'Email is already in use');
    setBusy(undefined);
    // A refused code is cleared, so the next attempt starts with an empty field.
    setCode('');
    setOutcome(failedWith(refusal?.message || 'The code could not be checked. Try again.'));
  };

  const sendAgain = async () => {
    if (!host?.resendEmailChange) return setOutcome(failedWith(UNAVAILABLE));
    setBusy('resending');
    setOutcome({ text: 'Sending…' });
    const answer = await host.resendEmailChange({}).catch(() => undefined);
    setBusy(undefined);
    if (!answer?.ok) return setOutcome(failedWith(answer?.message || 'The code could not be sent. Try again.'));
    // Gives the parent a new sending time, while `restart` resets the countdown that is already
    // running here. The old code is cleared from the field too.
    onSent();
    setCode('');
    restart(OTP_EXPIRY_SECONDS);
    setOutcome({ text: `A new code was sent to ${email}.` });
  };

  return (
    <form className="settings__form" onSubmit={confirm}>
      <div>
        <h3>Confirm your new email</h3>
        <p className="note">
          {isSent
            ? `We sent a code to ${email}. Your account keeps its current email until you enter it.`
            : `Your account keeps its current email until the code sent to ${email} is entered.`}
        </p>
      </div>
      <TextField
        label="4-digit code"
        inputMode="numeric"
        autoComplete="one-time-code"
        autoFocus
        disabled={Boolean(busy) || !isSent}
        hint={isSent && (isOver ? EXPIRED : `Code expires in ${formatClock(remaining * 1000)}`)}
        value={code}
        onChange={(text) => {
          // The digits are converted first, because `\D` removes everything except ASCII 0 to 9.
          // Pasting '12-345' gives '12345' and then '1234'.
          setCode(withPlainDigits(text).replace(/\D/g, '').slice(0, CODE_DIGITS));
          setOutcome(NOTHING);
        }}
      />
      <div className="settings__keys">
        <FormStatus outcome={outcome} />
        <Button kind="quiet" disabled={Boolean(busy)} onClick={() => onClose()}>
          Cancel
        </Button>
        <Button disabled={Boolean(busy)} onClick={sendAgain}>
          {isSent ? 'Resend code' : 'Send code'}
        </Button>
        <Button type="submit" kind="main" disabled={Boolean(busy) || !isSent || isOver || code.length !== CODE_DIGITS}>
          Confirm email
        </Button>
      </div>
    </form>
  );
};
