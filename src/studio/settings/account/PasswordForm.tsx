/*
 * Changes the account's password, or adds a first one if the account has none. The three fields
 * live in one `form` object, from which the current problem and the readiness to submit are worked
 * out at each render. A problem with the input takes the place of the last outcome in the status
 * line.
 */
import { type FormEvent, useState } from 'react';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { validatePasswordField } from '../../../features/auth/registration/fieldRules';
import { Button, TextField } from '../../../ui';
import { useAccount } from '../../account';
import { FormStatus, failedWith, NOTHING } from './FormStatus';

const EMPTY = { current: '', next: '', confirm: '' };

const problemOf = ({ next, confirm }: typeof EMPTY): string => {
  // An empty new password is not reported as a mistake, so an untouched form shows no error.
  // `isComplete` therefore has to test for it separately.
  if (!next) return '';
  // The password rules come first and the comparison second, so only one message shows at a time.
  // Once the rules are met, the mismatch shows until the confirmation is the same.
  return validatePasswordField(next).message || (next === confirm ? '' : 'The two new passwords are not the same');
};

export const PasswordForm = ({ host, hasPassword }: { host: VarNeloBridge['account']; hasPassword: boolean }) => {
  const { refreshUserProfile } = useAccount().actions;
  const [form, setForm] = useState(EMPTY);
  const [isChanging, setChanging] = useState(false);
  const [outcome, setOutcome] = useState(NOTHING);
  const problem = problemOf(form);
  // The current password is required only if there is one, since its field is not on screen
  // otherwise.
  const isComplete = form.next !== '' && !problem && (!hasPassword || form.current !== '');

  const edit = (fields: Partial<typeof EMPTY>) => {
    setForm({ ...form, ...fields });
    // Typing clears the last result, so 'Password changed' or an old refusal does not stand beside
    // new input.
    setOutcome(NOTHING);
  };
  const change = async (event: FormEvent) => {
    event.preventDefault();
    if (!isComplete || isChanging) return;
    setChanging(true);
    setOutcome({ text: 'Changing…' });
    const request = { oldPassword: hasPassword ? form.current : '', newPassword: form.next };
    // A missing host or method and a rejected call all become undefined and end in the general
    // message.
    const answer = await host?.changePassword?.(request).catch(() => undefined);
    // Unlocked before the answer is examined, so success and failure both leave a usable form.
    setChanging(false);
    if (!answer?.ok) return setOutcome(failedWith(answer?.message || 'The password could not be changed. Try again.'));
    // Passwords are cleared only after success; after a refusal they stay, so one of them can be
    // corrected.
    setForm(EMPTY);
    setOutcome({ text: 'Password changed' });
    // The form has to ask for the current password from now on.
    if (!hasPassword) void refreshUserProfile();
  };

  return (
    <form className="settings__form" onSubmit={change}>
      <div>
        <h3>Password</h3>
        <p className="note">
          {hasPassword ? 'Change the password you sign in with.' : 'Add a password to sign in with your email too.'}
        </p>
      </div>
      {hasPassword && (
        <TextField
          label="Current password"
          type="password"
          autoComplete="current-password"
          disabled={isChanging}
          value={form.current}
          onChange={(current) => edit({ current })}
        />
      )}
      <div className="settings__pair">
        <TextField
          label="New password"
          type="password"
          autoComplete="new-password"
          disabled={isChanging}
          value={form.next}
          onChange={(next) => edit({ next })}
        />
        <TextField
          label="Confirm new password"
          type="password"
          autoComplete="new-password"
          disabled={isChanging}
          value={form.confirm}
          onChange={(confirm) => edit({ confirm })}
        />
      </div>
      <div className="settings__keys">
        <FormStatus outcome={problem ? failedWith(problem) : outcome} />
        <Button type="submit" isBusy={isChanging} disabled={!isComplete}>
          Change password
        </Button>
      </div>
    </form>
  );
};
