/*
 * Asks for the username and category that an account still needs and sends them to the host before
 * a waiting action goes on. The dialog is shown as long as the shared store of handle requests
 * holds a request, and that request names the button. When it mounts, it works out from the
 * account which fields to show and what to fill in. A successful save first updates the account
 * and then completes the request, which runs the waiting action; closing the dialog cancels the
 * request instead.
 */
import { type FormEvent, useId, useState } from 'react';
import { REGISTRATION_CATEGORIES, validateNicknameField } from '../../features/auth/registration/fieldRules';
import { useStore } from '../../store';
import { Button, Dialog, Select, TextField } from '../../ui';
import { useAccount } from '../account';
import { useStudioStore } from '../runtime';
import { useHandleRequests } from './handleRequests';
import { neededHandle } from './neededHandle';

/**
 * Both are fragments that continue the sentence "To join broadcasts and send invitations, …", so
 * they have no capital and no full stop.
 */
const USERNAME = 'choose a username others can invite you by';
const CATEGORY = 'the category that fits you best';
/**
 * The empty value matches an account without a category, and saving stays disabled while it is
 * selected.
 */
const CATEGORIES = [
  { value: '', label: 'Choose a category' },
  ...REGISTRATION_CATEGORIES.map((category) => ({ value: category as string, label: category as string })),
];

const HandleDialog = ({ actionLabel }: { actionLabel: string }) => {
  const store = useStudioStore();
  const { cancelHandleRequest, handleChosen } = useHandleRequests().actions;
  const { updateSessionUser } = useAccount().actions;
  // Worked out once, at mounting, so the fields do not appear or vanish when the account changes
  // under the open dialog. At least one of the two is asked for, because a complete account gets
  // both.
  const [{ asksNickname, asksCategory, ...known }] = useState(() => neededHandle(store.getState().user));
  const [nickname, setNickname] = useState(known.nickname);
  const [category, setCategory] = useState(known.category);
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState('');
  const form = useId();

  // The name is checked even if its field is hidden, because it is sent in either case. A hidden
  // name has already passed this check in lower case.
  const check = validateNicknameField(nickname);
  const canSave = !check.invalid && category !== '' && !isSaving;
  // With both missing, the parts join to "choose a username others can invite you by, and the
  // category that fits you best". With only the category missing, that part brings its own
  // "choose".
  const wanted = [asksNickname && USERNAME, asksCategory && (asksNickname ? `and ${CATEGORY}` : `choose ${CATEGORY}`)];

  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Repeats the button's condition, so a submit event that comes another way sends nothing while
    // a save is running.
    if (!canSave) return;
    const setHandle = window.varnelo?.user?.setHandle;
    if (!setHandle) {
      setError('Sign in again to choose a username.');
      return;
    }
    setSaving(true);
    setError('');
    // A rejected call becomes undefined and takes the same path as a refusal.
    const answer = await setHandle({ nickname: nickname.trim(), category }).catch(() => undefined);
    // An answer without a token counts as a failure too, even if it says ok. The host's own
    // message is shown only with a refusal; other failures get the general text.
    if (!answer?.ok || !answer.token) {
      setSaving(false);
      setError((answer?.ok === false && answer.message) || 'Your username could not be saved. Try again.');
      return;
    }
    // The account comes first, because completing the request runs the waiting action at once.
    updateSessionUser(answer);
    handleChosen();
  };

  return (
    <Dialog
      title={asksNickname ? 'Choose your username' : 'Choose your category'}
      closeLabel="Close dialog"
      isTopmost
      onClose={cancelHandleRequest}
      foot={
        <>
          <Button onClick={cancelHandleRequest}>Not now</Button>
          <Button type="submit" form={form} kind="main" disabled={!canSave} isBusy={isSaving}>
            {isSaving ? 'Saving…' : actionLabel}
          </Button>
        </>
      }
    >
      <form id={form} className="hub__form" autoComplete="off" onSubmit={save}>
        <p>To join broadcasts and send invitations, {wanted.filter(Boolean).join(', ')}.</p>
        {asksNickname && (
          <TextField
            label="Username"
            placeholder="your.name"
            maxLength={50}
            data-first-focus
            disabled={isSaving}
            error={nickname ? check.message : ''}
            value={nickname}
            onChange={(typed) => setNickname(typed.toLowerCase())}
          />
        )}
        {asksCategory && (
          <Select label="Category" options={CATEGORIES} disabled={isSaving} value={category} onChange={setCategory} />
        )}
        {error && (
          <p className="hub__warning" role="alert">
            {error}
          </p>
        )}
      </form>
    </Dialog>
  );
};

/** Asks for a username and a category when an action needs them. */
export const HandleModal = () => {
  const request = useStore(useHandleRequests().store, (waiting) => waiting);
  return request && <HandleDialog actionLabel={request.actionLabel} />;
};
