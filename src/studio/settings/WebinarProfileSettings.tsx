/*
 * Loads the webinar profile through the desktop bridge, lets the host edit it and saves it again.
 * `saved` holds the last profile the service returned and `draft` holds what is on screen;
 * comparing them decides whether there is something to save. `isBusy` locks the fields during
 * loading and saving, so an answer cannot replace text typed in the meantime.
 */
import { type FormEvent, useCallback, useEffect, useState } from 'react';
import type { PublicProfile } from '../../../bridge/account/publicProfile';
import { Button, TextArea, TextField } from '../../ui';
import { FormStatus, failedWith, NOTHING, type Outcome } from './account/FormStatus';

/**
 * Counted in code points. The text area's `maxLength` is twice this, since it counts UTF-16 units
 * and one code point can take two.
 */
const LONGEST_BIO = 160;
const EMPTY: PublicProfile = { bio: '', linkedinUrl: '', websiteUrl: '' };
/**
 * Taken from `EMPTY`, so a field added there is also included in the comparison for changes.
 */
const FIELDS = Object.keys(EMPTY) as (keyof PublicProfile)[];

const bioWords = (bio: string): string => {
  // Spreading the string counts an emoji of two UTF-16 units once. A bio of 165 code points gives
  // -5, shown as '5 characters too many'.
  const left = LONGEST_BIO - [...bio].length;
  return left < 0 ? `${-left} characters too many` : `${left} characters left`;
};

/** The host's profile, which people in a webinar can read. The service cleans the fields and explains a refusal. */
export const WebinarProfileSettings = () => {
  const host = window.varnelo?.publicProfile;
  const [saved, setSaved] = useState(EMPTY);
  const [draft, setDraft] = useState(EMPTY);
  const [isBusy, setBusy] = useState(true);
  const [outcome, setOutcome] = useState<Outcome>({ text: 'Loading…' });
  // Sets both copies, so the form counts as unchanged afterwards. Spreading null adds nothing, so
  // a missing profile becomes empty fields.
  const take = useCallback((profile: PublicProfile | null) => {
    setSaved({ ...EMPTY, ...profile });
    setDraft({ ...EMPTY, ...profile });
  }, []);

  useEffect(() => {
    // Set by the cleanup, so an answer that arrives after unmounting is dropped.
    let isGone = false;
    const load = async () => {
      // Without a host or a `load` method the whole chain gives undefined, which is then handled
      // like a failed call.
      const answer = await host?.load?.({}).catch(() => undefined);
      if (isGone) return;
      if (answer?.ok) take(answer.profile);
      setOutcome(answer?.ok ? NOTHING : failedWith(answer?.message || 'Your profile could not be loaded.'));
      // Stays locked after a failure, so that an empty form cannot overwrite the stored profile.
      setBusy(!answer?.ok);
    };
    void load();
    return () => {
      isGone = true;
    };
  }, [host, take]);

  const isChanged = FIELDS.some((field) => draft[field] !== saved[field]);
  const isTooLong = [...draft.bio].length > LONGEST_BIO;
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy || !isChanged || isTooLong) return;
    setBusy(true);
    setOutcome({ text: 'Saving…', isError: false });
    const answer = await host?.save?.({ profile: draft }).catch(() => undefined);
    // The service's version replaces the draft, as it may differ from what was typed. After a
    // refusal the draft stays and can be sent again.
    if (answer?.ok) take(answer.profile);
    const refusal = answer?.ok ? undefined : answer?.message || 'Your profile could not be saved. Try again.';
    setOutcome(refusal ? { text: refusal, isError: true } : { text: 'Saved', isError: false });
    setBusy(false);
  };
  const edit = (field: keyof PublicProfile) => (value: string) => {
    setDraft((before) => ({ ...before, [field]: value }));
    setOutcome({ text: '', isError: false });
  };

  return (
    <form className="settings__form" onSubmit={save}>
      <TextArea
        label="Short bio"
        maxLength={2 * LONGEST_BIO}
        placeholder="Who you are, in a sentence or two"
        disabled={isBusy}
        value={draft.bio}
        onChange={edit('bio')}
        error={isTooLong ? bioWords(draft.bio) : undefined}
        hint={bioWords(draft.bio)}
      />
      <TextField
        label="LinkedIn"
        placeholder="linkedin.com/in/your-name"
        disabled={isBusy}
        value={draft.linkedinUrl}
        onChange={edit('linkedinUrl')}
      />
      <TextField
        label="Website"
        placeholder="your-site.com"
        disabled={isBusy}
        value={draft.websiteUrl}
        onChange={edit('websiteUrl')}
      />
      <div className="settings__keys">
        <FormStatus outcome={outcome} />
        <Button kind="main" type="submit" disabled={isBusy || !isChanged || isTooLong}>
          Save profile
        </Button>
      </div>
    </form>
  );
};
