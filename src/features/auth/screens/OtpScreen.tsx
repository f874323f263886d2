/*
 * Asks for the code that verifies an account, and can send a new code or correct the address it
 * goes to. Who gets the code is worked out from the session on each render, with a corrected
 * address taking precedence. Sending a code restarts the countdown, and verification is refused
 * once that reaches zero. Verifying and resending have separate busy states but share one outcome
 * text. A renewed session leaves through `onUpdate`, whether it comes from a verified code or a
 * corrected address.
 */
import { useState } from 'react';
import type { VerificationChannel } from '../../../../bridge/account/auth';
import { Button, formatClock } from '../../../ui';
import { CodeBoxes } from '../form/CodeBoxes';
import { FormActions } from '../form/FormActions';
import { decodeRawJwtUser } from '../session/accessToken';
import type { GivenSession } from '../session/operatorSession';
import { welcomeNewStudioAccount } from '../session/remembered';
import { isCodeUnderWay, noteSentCode, whereMessagesArrive } from '../session/sentCode';
import { firstFilled, type StudioSession } from '../session/studioSession';
import { useAuthCall } from '../session/useAuthCall';
import { useCountdown } from '../session/useCountdown';
import { usePassedElsewhere } from '../session/usePassedElsewhere';
import { OTP_EXPIRY_SECONDS, resolveVerificationChannel, verificationDestination } from '../session/verification';
import { EMPTY_CODE } from '../session/verificationCode';
import { EntryForm, EntryTitle } from './SignInFrame';
import { WrongAddress } from './WrongAddress';

/**
 * Used both as the fallback for a failed request and for an accepted answer that brings no token.
 */
const WRONG = 'The code you entered is incorrect.';
const NOT_SENT = 'Could not resend the code.';

type OtpScreenProps = {
  session: StudioSession;
  /** The account was verified, or has a new address. */
  onUpdate: (session: GivenSession) => void;
  onLogout: () => void;
};

/**
 * The token's own details come before those of the user object, which fills the gaps. If the token
 * yields no user, the empty object leaves only the session's user. The channel is read from the
 * token's details alone.
 */
const recipientOf = ({ token, user }: StudioSession) => {
  const tokenUser = decodeRawJwtUser(token) ?? {};
  const email = firstFilled(tokenUser.email, user.email);
  return {
    email,
    userId: firstFilled(tokenUser._id, tokenUser.id, user.id, user._id),
    verificationChannel: resolveVerificationChannel(tokenUser),
    destination: verificationDestination(tokenUser, email),
  };
};

/**
 * "by text message " carries its own trailing space, so the email wording has no double space. If
 * the hint about where to look is empty, the trim removes the space before it.
 */
const sentText = (channel: VerificationChannel, destination: string): string => {
  const isSms = channel === 'sms';
  const where = whereMessagesArrive(isSms ? '' : 'Check your inbox, and your spam folder if it is not there.');
  return `We sent a four-digit verification code ${isSms ? 'by text message ' : ''}to ${destination}. ${where}`.trim();
};

/**
 * One value for errors and information, so the screen cannot show both at once.
 */
type Outcome = { text: string; isError: boolean };
const NOTHING: Outcome = { text: '', isError: false };

export const OtpScreen = ({ session, onUpdate, onLogout }: OtpScreenProps) => {
  const [digits, setDigits] = useState(EMPTY_CODE);
  const [outcome, setOutcome] = useState(NOTHING);
  const verifying = useAuthCall();
  const resending = useAuthCall();
  const isVerifying = verifying.isBusy;
  const isResending = resending.isBusy;
  // If a code is already under way when the screen opens, the countdown starts at the full time.
  // Otherwise it starts at 0, and verifying stays blocked until a code is sent or a resend fails.
  const [isSent, setSent] = useState(isCodeUnderWay);
  const [isCorrecting, setCorrecting] = useState(false);
  const [correctedTo, setCorrectedTo] = useState('');
  const { remaining, restart } = useCountdown(isSent ? OTP_EXPIRY_SECONDS : 0);
  // `known` keeps the remaining two values, the email and the destination.
  const { userId, verificationChannel, ...known } = recipientOf(session);
  // After a correction the session may still name the old address, so the corrected one wins as
  // long as it is set.
  const destination = correctedTo || known.destination;
  // With the email channel, the verification request must name the address the code went to,
  // including a corrected one. With text messages the destination is a phone number, so the email
  // comes from the session.
  const email = verificationChannel === 'email' ? destination : known.email;
  const { token } = session;
  // An empty box is an empty string and counts as false, but the text '0' counts as true. So 0, 4,
  // 2, 1 is complete, and 0, 4, empty, 1 is not.
  const isFilled = digits.every(Boolean);

  const verify = async () => {
    setOutcome(NOTHING);
    // Expiry is judged before completeness, so an expired code gets its message even when boxes
    // are empty.
    if (remaining <= 0) return setOutcome({ text: 'This code has expired. Request a new code.', isError: true });
    if (!isFilled || isVerifying) return;
    const request = { token, email, code: digits.join(''), verificationChannel };
    const answer = await verifying.ask(window.varnelo?.auth?.verifyOtp, request, WRONG);
    if (!answer.ok || !answer.token) return setOutcome({ text: answer.ok ? WRONG : answer.message, isError: true });
    welcomeNewStudioAccount();
    // An answer without a user keeps the present one beside the new token.
    onUpdate({ token: answer.token, user: answer.user ?? session.user });
  };

  // The common end of a resend and of an address correction. The address is a parameter because
  // `destination` still has its old value in the render where a correction arrives.
  const showSent = (address: string) => {
    restart(OTP_EXPIRY_SECONDS);
    setSent(true);
    noteSentCode();
    // A new list: the boxes take the focus, although they may have been empty before.
    setDigits([...EMPTY_CODE]);
    setOutcome({ text: `A new code was sent to ${address}.`, isError: false });
  };

  // Also sends the first code, through the hook below, when none is under way.
  const resend = async () => {
    if (isResending) return;
    setOutcome(NOTHING);
    const request = { token, userId, verificationChannel };
    const answer = await resending.ask(window.varnelo?.auth?.resendOtp, request, NOT_SENT);
    if (!answer.ok) {
      // A code may have come before Studio was started. The service knows whether it is still good.
      if (!isSent) restart(OTP_EXPIRY_SECONDS);
      // Shown as information on purpose: an error outcome would also mark the code boxes as wrong,
      // although the digits were not judged.
      return setOutcome({ text: answer.message, isError: false });
    }
    showSent(destination);
  };
  // The last argument requests a code only if none is under way, so reopening the screen does not
  // by itself replace a code that was just sent. `void` drops the result, so the callback returns
  // nothing.
  usePassedElsewhere('otp', session, onUpdate, () => void (isCodeUnderWay() || resend()));

  // This return has to stay below all the hooks, so that they run in the same order in both views.
  // The digits and the countdown live in this component and survive the detour.
  if (isCorrecting)
    return (
      <WrongAddress
        token={token}
        userId={userId}
        channel={verificationChannel}
        sentTo={destination}
        onSent={(address, renewed) => {
          // The new address is set before `onUpdate`, so the texts name it whether or not a
          // renewed session came with it.
          setCorrecting(false);
          setCorrectedTo(address);
          showSent(address);
          if (renewed) onUpdate(renewed);
        }}
        onRenewed={(renewed) => {
          // The renewed session now supplies the destination, so the override is removed. The
          // correction view stays open.
          setCorrectedTo('');
          onUpdate(renewed);
        }}
        onBack={() => setCorrecting(false)}
      />
    );

  return (
    <EntryForm onSubmit={verify}>
      <EntryTitle title="Enter your code">
        {isSent
          ? sentText(verificationChannel, destination)
          : `Studio sends a four-digit verification code to ${destination}.`}
      </EntryTitle>
      <CodeBoxes
        digits={digits}
        isWrong={outcome.isError}
        onChange={(next) => {
          // Any change to the digits removes the last message, and with it the mark on the boxes.
          setDigits(next);
          setOutcome(NOTHING);
        }}
      />
      <FormActions error={outcome.isError ? outcome.text : ''} information={outcome.isError ? '' : outcome.text}>
        <Button
          type="submit"
          kind="main"
          size="l"
          isWide
          isBusy={isVerifying}
          disabled={!isVerifying && (!isFilled || remaining <= 0)}
        >
          {isVerifying ? 'Verifying…' : 'Verify account'}
        </Button>
      </FormActions>
      <div className="note code__more">
        {isSent && <p>Code expires in {formatClock(remaining * 1000)}</p>}
        <p>
          Didn’t receive it?{' '}
          <button type="button" className="link" aria-disabled={isResending || undefined} onClick={resend}>
            {isResending ? 'Sending…' : 'Resend code'}
          </button>
        </p>
        <p>
          <button type="button" className="link" onClick={() => setCorrecting(true)}>
            {verificationChannel === 'sms' ? 'Wrong number?' : 'Wrong address?'}
          </button>
        </p>
      </div>
      <p className="note">Tip · You can paste the full code into the first field.</p>
      <p className="new">
        <button type="button" className="link" onClick={onLogout}>
          Sign out
        </button>
      </p>
    </EntryForm>
  );
};
