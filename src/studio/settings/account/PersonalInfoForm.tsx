/*
 * Edits the account's personal details and hosts the forms for a new email address and for the
 * password. What is on screen is built in layers: the account's `user`, then fields already saved
 * but not yet in it, then the operator's edits. Saving sends the changed fields in one or more
 * requests. An address that waits for its code goes into the shared `pendingEmail`, which opens
 * `EmailChange` until it is confirmed or given up.
 */
import { type FormEvent, useState } from 'react';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { maximumBirthdayIso } from '../../../features/auth/registration/birthday';
import { validateBirthdayField, validatePhoneField } from '../../../features/auth/registration/fieldRules';
import { useStore } from '../../../store';
import { Button, TextField } from '../../../ui';
import { useAccount } from '../../account';
import { useStudio } from '../../runtime';
import { EmailChange } from './EmailChange';
import { FormStatus, failedWith, NOTHING } from './FormStatus';
import { PasswordForm } from './PasswordForm';
import { PhoneNumberField } from './PhoneNumberField';
import { changedInfo, hasOwnPassword, type PersonalInfo, personalInfoFromUser, updatesFor } from './personalInfo';

const NOT_SAVED = 'Your details could not be saved. Try again.';
const CODE_LATER = 'Saved. Studio sends a code to your new number the next time you open it.';

/** The account's details. A field that the operator has edited keeps its text; the others follow the account. */
export const PersonalInfoForm = ({ host }: { host: VarNeloBridge['account'] }) => {
  const user = useStudio((state) => state.user);
  const { actions, pendingEmail } = useAccount();
  const { refreshUserProfile, updateSessionUser } = actions;
  const pending = useStore(pendingEmail, (email) => email);
  // Only touched fields are held here, which is what lets the others follow a refresh of the
  // account.
  const [edits, setEdits] = useState<Partial<PersonalInfo>>({});
  /** Fields that the service has saved, but that are not in `user` yet. */
  const [taken, setTaken] = useState({ over: user, fields: {} as Partial<PersonalInfo> });
  const [isSaving, setSaving] = useState(false);
  const [outcome, setOutcome] = useState(NOTHING);

  // The saved fields count only while `user` is the same object as when they were stored. As soon
  // as a refresh brings a new object, the account's own data applies again.
  const saved = { ...personalInfoFromUser(user), ...(taken.over === user && taken.fields) };
  const draft = { ...saved, ...edits };
  const changed = changedInfo(saved, draft);
  const userId = String(user?._id || user?.id || '');
  // This return has to stay below the hooks, as React needs the same hooks in the same order at
  // each render.
  if (!host?.update || !userId) return null;

  const edit = (fields: Partial<PersonalInfo>) => {
    setEdits((current) => ({ ...current, ...fields }));
    // While a save is running, its 'Saving…' text must stay.
    if (!isSaving) setOutcome(NOTHING);
  };
  // Moves fields from edited to saved: their new values go into `taken`, and their edits are
  // removed so that they follow the account again.
  const keep = (fields: Partial<PersonalInfo>) => {
    // Fields taken over an older `user` are dropped here; spreading false adds nothing.
    setTaken((current) => ({ over: user, fields: { ...(current.over === user && current.fields), ...fields } }));
    setEdits((current) =>
      Object.fromEntries(Object.entries(current).filter(([field]) => !Object.hasOwn(fields, field))),
    );
  };

  const send = async () => {
    // The groups go one after another and the first failure ends the loop. Groups saved before it
    // were already passed to `keep`, so a second press sends only what is left.
    for (const fields of updatesFor(changed)) {
      const answer = await host.update?.({ userId, fields }).catch(() => undefined);
      // Details also count as saved when only the sending of the code failed.
      const isSaved = answer?.ok || (answer && 'codeNotSent' in answer && answer.codeNotSent);
      if (!answer || !isSaved) return failedWith((answer && 'message' in answer && answer.message) || NOT_SAVED);
      if (answer.token) updateSessionUser({ token: answer.token });
      const { pendingEmail: email } = answer;
      // The values come from `draft` and not from `fields`, which are in the service's format: a
      // birthday sent as 01/12/1990 is 1990-12-01 in the form.
      const { email: _waits, ...others } = Object.fromEntries(
        Object.keys(fields).map((field) => [field, draft[field as keyof PersonalInfo]]),
      ) as Partial<PersonalInfo>;
      // An address that waits for its code is put back to the old one, which also drops its edit.
      // One that the service accepted without a code is kept like the other fields.
      keep(email ? { ...others, email: saved.email } : { ...others, ...(fields.email && { email: fields.email }) });
      // `sentAt` is left out if the code could not be sent, and `EmailChange` then offers to send
      // it.
      if (email) pendingEmail.update(() => ({ email, ...(answer.ok && { sentAt: performance.now() }) }));
    }
    return { text: changed.phoneNumber ? CODE_LATER : 'Saved' };
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (isSaving || Object.keys(changed).length === 0) return;
    // Only a changed value is checked, so an old entry that breaks today's rules does not block
    // other changes. An emptied field skips the check too.
    const birthday = changed.birthday ? validateBirthdayField(changed.birthday) : undefined;
    if (birthday?.invalid) return setOutcome(failedWith(birthday.message));
    // The next start asks for a code that is sent to this number.
    const phone = changed.phoneNumber ? validatePhoneField(changed.phoneNumber) : undefined;
    if (phone?.invalid) return setOutcome(failedWith(phone.message));
    setSaving(true);
    setOutcome({ text: 'Saving…' });
    setOutcome(await send());
    setSaving(false);
    // Runs after a failure as well, because an earlier group may have been saved.
    void refreshUserProfile();
  };

  return (
    <>
      <form className="settings__form" noValidate onSubmit={save}>
        <div>
          <h3>Personal info</h3>
          <p className="note">Your name, username and how to reach you.</p>
        </div>
        <div className="settings__pair">
          <TextField
            label="Full name"
            autoComplete="off"
            disabled={isSaving}
            value={draft.fullName}
            onChange={(fullName) => edit({ fullName })}
          />
          <TextField
            label="Username"
            autoComplete="off"
            disabled={isSaving}
            value={draft.nickname}
            onChange={(nickname) => edit({ nickname })}
          />
          <TextField
            label="Email"
            type="email"
            autoComplete="off"
            disabled={isSaving}
            value={draft.email}
            onChange={(email) => edit({ email })}
          />
          <PhoneNumberField
            key={saved.phoneNumber}
            saved={saved.phoneNumber}
            location={String(user?.location || user?.countryName || '')}
            isDisabled={isSaving}
            onChange={(phoneNumber) => edit({ phoneNumber })}
          />
          <TextField
            label="Birthday"
            type="date"
            autoComplete="bday"
            max={maximumBirthdayIso()}
            disabled={isSaving}
            value={draft.birthday}
            onChange={(birthday) => edit({ birthday })}
          />
        </div>
        <div className="settings__keys">
          <FormStatus outcome={outcome} />
          <Button type="submit" kind="main" isBusy={isSaving} disabled={!isSaving && Object.keys(changed).length === 0}>
            Save Changes
          </Button>
        </div>
      </form>
      {pending && (
        <EmailChange
          key={pending.email}
          host={host}
          {...pending}
          onSent={() => pendingEmail.update(() => ({ ...pending, sentAt: performance.now() }))}
          onConfirmed={(email) => {
            pendingEmail.update(() => undefined);
            // Shows the confirmed address at once, without waiting for the refresh below.
            keep({ email });
            setOutcome({ text: 'Saved' });
            void refreshUserProfile();
          }}
          onClose={(reason) => {
            // Both endings discard the waiting address, but only a refusal leaves a message.
            pendingEmail.update(() => undefined);
            if (reason) setOutcome(failedWith(reason));
          }}
        />
      )}
      <PasswordForm host={host} hasPassword={hasOwnPassword(user)} />
    </>
  );
};
