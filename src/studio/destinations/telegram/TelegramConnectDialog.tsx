/*
 * Draws the Telegram login that `createTelegramLogin` runs, and holds no login state itself. What
 * is typed goes to the login store through `type`, and submitting the form calls `submit`. The
 * store's `step` then decides which single field is visible: the phone number without a step, then
 * the code or the password. Closing and cancelling both go through `close`, which also gives up a
 * started attempt.
 */
import { type FormEvent, useId } from 'react';
import { useStore } from '../../../store';
import { Button, Dialog, TextField } from '../../../ui';
import { useDestinations } from '../createDestinations';

/**
 * Limits the code field when the service has not said how long the code is.
 */
const LONGEST_CODE = 12;

/** The dialog for connecting a Telegram account. */
export const TelegramConnectDialog = () => {
  const login = useDestinations().telegramLogin;
  const { isOpen, step, phone, code, password, isBusy, error } = useStore(login.store, (state) => state);
  // The submit button sits in the foot, outside the form, and is tied to it by this id. So the
  // Enter key and the button take the same path.
  const form = useId();
  // Must stay below the hooks, which have to run on every render, also while the dialog is closed.
  if (!isOpen) return null;

  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself and loading a page.
    event.preventDefault();
    login.submit();
  };
  // Shared by the three fields, of which one is rendered at a time, so each new step puts the
  // focus in its own field.
  const common = { error, disabled: isBusy, autoFocus: true, 'data-first-focus': true };
  // Spaces alone do not count as a phone number or code. The password is not trimmed, as spaces
  // can be part of it.
  const isFilled = step ? (step.status === 'code' ? code.trim() : password) : phone.trim();
  // The first submission only requests a code; the later ones can complete the connection.
  const verb = step ? 'Connect' : 'Send code';

  return (
    <Dialog
      title="Connect Telegram"
      closeLabel="Close dialog"
      isTopmost
      onClose={login.close}
      foot={
        <>
          <Button onClick={login.close}>Cancel</Button>
          <Button type="submit" form={form} kind="main" disabled={!isFilled} isBusy={isBusy}>
            {isBusy ? 'Checking…' : verb}
          </Button>
        </>
      }
    >
      <form id={form} className="hub__form" autoComplete="off" onSubmit={submit}>
        {!step && (
          <>
            <p>
              Go live in your Telegram profile, groups and channels. Enter the phone number of your Telegram account -
              Telegram sends the login code to your Telegram app.
            </p>
            <TextField
              {...common}
              key="phone"
              type="tel"
              label="Phone number, with country code"
              placeholder="+1 555 123 4567"
              value={phone}
              onChange={(typed) => login.type({ phone: typed })}
            />
          </>
        )}
        {step?.status === 'code' && (
          <TextField
            {...common}
            key="code"
            inputMode="numeric"
            autoComplete="one-time-code"
            label={
              step.codeType === 'app' ? 'Telegram sent the code to your Telegram app' : 'Telegram sent you a login code'
            }
            placeholder="Login code"
            maxLength={step.codeLength ?? LONGEST_CODE}
            value={code}
            onChange={(typed) => login.type({ code: typed })}
          />
        )}
        {step?.status === 'password' && (
          <TextField
            {...common}
            key="password"
            type="password"
            label="Two-step verification password"
            placeholder={step.passwordHint ? `Hint: ${step.passwordHint}` : 'Password'}
            value={password}
            onChange={(typed) => login.type({ password: typed })}
          />
        )}
      </form>
    </Dialog>
  );
};
