/*
 * Draws the form for a server URL and stream key, and joins it to the lists of saved and unsaved
 * servers below it. The fields live in the shared destination draft, so the lists can fill the
 * form by starting an edit through the actions. Local state holds only what concerns this visit:
 * the error, the connection test, the pressed saved item and the checkbox. Saving changes the
 * production's list first, then the encrypted copy, and then closes the dialog.
 */
import { type FormEvent, useRef, useState } from 'react';
import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import type { SavedRtmpItem } from '../../../../bridge/broadcast/savedRtmp';
import { trimmed } from '../../../../bridge/reading';
import { Button, Checkbox, TextField } from '../../../ui';
import { useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { PlatformHelp } from '../platforms/PlatformHelp';
import { endsWithKey, hasDuplicateStream, type RtmpDraft, validateRtmpDestination } from '../records/rtmp';
import { isSelected } from '../records/selection';
import { replacesWorkingKey } from '../savedRtmp';
import { ConnectionTest, type Probe } from './ConnectionTest';
import { FeaturePage } from './FeaturePage';
import { PlatformConnectionStatus } from './PlatformConnectionStatus';
import { RtmpAccount } from './RtmpAccount';
import { RtmpSetups } from './RtmpSetups';
import { SAVE_KEY, SavedRtmpDestinations, useSavedRtmp } from './SavedRtmpDestinations';

/**
 * Also the value that accounts, destinations and saved items are compared with, so a new member
 * must match what those records carry.
 */
export type RtmpPlatform = 'rtmp' | 'instagram' | 'tiktok';

/**
 * The "satisfies" check makes a platform without texts a type error, as the page looks its texts
 * up without a fallback.
 */
const TEXTS = {
  rtmp: {
    eyebrow: 'Custom destination',
    title: 'Configure RTMP',
    description:
      'Use a secure server URL and stream key from any compatible platform. Some platforms show your stream only after you press “Go live” there, too.',
  },
  instagram: {
    eyebrow: 'Instagram live',
    title: 'Configure Instagram',
    description: 'Paste the Server URL and Stream Key supplied by Instagram Live Producer.',
  },
  tiktok: {
    eyebrow: 'TikTok live',
    title: 'Configure TikTok',
    description: 'Paste the Server URL and Stream Key supplied by TikTok LIVE Center.',
  },
} satisfies Record<RtmpPlatform, object>;

/**
 * Gives the note beside the buttons, or an empty string when the draft is complete. The key is
 * checked first, so an empty form asks for the key before it complains about the URL. A missing
 * account is not told here; the account bar does that.
 */
const missingIn = (draft: RtmpDraft): string => {
  if (!trimmed(draft.streamKey)) return 'The server needs a stream key';
  const checked = validateRtmpDestination(draft);
  return checked.ok ? '' : checked.error;
};

/** Runs one test at a time. A result is dropped when the address changes. */
const useProbe = () => {
  const [probe, setProbe] = useState<Probe>({ phase: 'idle' });
  // Number of the newest attempt. It is a ref because a running test must read the present value
  // after its await, not the one from its own render.
  const latest = useRef(0);
  // Raising the number makes the answer of a running test outdated, and the display returns to
  // idle at once.
  const forget = () => {
    latest.current++;
    setProbe({ phase: 'idle' });
  };
  const test = async (serverUrl: string) => {
    const attempt = ++latest.current;
    setProbe({ phase: 'testing' });
    // A missing bridge and a rejected call both give undefined, which ends in the error phase with
    // the general message.
    const answer = await window.varnelo?.network?.testRtmp?.({ serverUrl }).catch(() => undefined);
    // For example, test 1 is running when the URL is edited: forget raises the number to 2, and as
    // 1 is not 2, the late answer cannot describe the new URL.
    if (attempt !== latest.current) return;
    setProbe(
      answer?.ok
        ? { phase: 'success', secure: answer.secure, latencyMs: answer.latencyMs }
        : { phase: 'error', message: answer?.message || 'The RTMP server could not be reached.' },
    );
  };
  return { probe, forget, test };
};

/**
 * Without onConnectAccount, the account bar starts the platform connection through the actions
 * itself.
 */
type RtmpDestinationSetupPageProps = { platform?: RtmpPlatform; onConnectAccount?: () => void };

/** The form for a server and its stream key. */
export const RtmpDestinationSetupPage = ({ platform = 'rtmp', onConnectAccount }: RtmpDestinationSetupPageProps) => {
  const draft = useStudio((state) => state.destinationDraft);
  const destinations = useStudio((state) => state.destinations);
  const editingId = useStudio((state) => state.editingDestinationId);
  // The draft may still hold the id of an account that has since been disconnected or that belongs
  // to another platform, so an id alone is not enough.
  const hasAccount = useStudio((state) =>
    state.platformAccounts.some(
      (account) => account.platform === platform && account.accountId === state.destinationDraft.accountId,
    ),
  );
  const actions = useDestinations().actions;
  const { updateDestinationDraft, closeBroadcastHub } = actions;
  const [error, setError] = useState('');
  const { probe, forget, test } = useProbe();
  // Refers to the wrapper, not to the input; focusKey looks up the input inside it. The stream key
  // must stay the first input in this element.
  const keyField = useRef<HTMLDivElement>(null);
  const saved = useSavedRtmp(platform);
  // Undefined while a new destination is being set up. Saving uses this to choose between updating
  // and adding.
  const edited = destinations.find(({ id }) => id === editingId);
  // However the form was opened, a corrected key also replaces the saved one, or the next launch would use that again.
  const savedCopy = saved.items.find(({ id }) => id === edited?.savedKeyId);
  // Id of the saved item whose Edit button was pressed. It wins over the copy linked to the edited
  // destination, and is empty when none was pressed.
  const [pressedSavedId, setPressedSavedId] = useState('');
  const editedSavedId = pressedSavedId || (savedCopy?.id ?? '');
  // Undefined until the checkbox is touched, so the default below can still change as another
  // server is opened. An explicit false must survive, hence "??" in the next step.
  const [keepsKey, setKeepsKey] = useState<boolean>();
  // Whoever sets up a server today may go on air tomorrow, or somebody else who does not know the key. Instagram and
  // TikTok give a new key for each show. A server whose key was not to be saved is edited without saving it.
  const isKeptUnlessUnticked = editedSavedId !== '' || (platform === 'rtmp' && !edited?.streamKey);
  // For a new RTMP server nothing is edited, so the default is true and the box is ticked. While
  // the saved list is still loading, canEncrypt is undefined, and the comparison with true keeps
  // the key from being saved.
  const isKept = (keepsKey ?? isKeptUnlessUnticked) && saved.canEncrypt === true;

  const replaced = saved.items.find(({ id }) => id === editedSavedId);
  // Warns only when saving would overwrite a key. If any part fails, the value is false or
  // undefined, which the field turns into no hint.
  const keyHint =
    isKept &&
    replaced &&
    replacesWorkingKey(replaced, draft.streamKey) &&
    `This replaces the saved key ${replaced.keyHint}. To keep both, add a new destination.`;

  const isValid = validateRtmpDestination(draft).ok && (platform === 'rtmp' || hasAccount);
  // True for an existing destination that has lost its key. The dialog's first focus then goes to
  // the key field instead of the name.
  const needsOnlyKey = editingId !== null && !draft.streamKey;
  const canTest = Boolean(window.varnelo?.network?.testRtmp);

  // Without preventDefault the browser would submit the form itself and reload the page. The test
  // button is the submit button, so submitting tests the server and does not save it.
  const testServer = (event: FormEvent) => {
    event.preventDefault();
    if (isValid && canTest) test(draft.rtmpUrl);
  };

  // The duplicate check comes before any change, so a refused save leaves both the list and the
  // saved copy as they were and keeps the dialog open.
  const save = () => {
    if (hasDuplicateStream(destinations, draft, editingId)) {
      setError('A destination with this server and stream key is already in your list.');
      return;
    }
    if (edited) {
      actions.updateRtmpDestination();
      // It was off only because its key was not kept after the last launch.
      if (!edited.streamKey && !isSelected(edited)) actions.toggleDestination(edited.id);
    } else actions.addRtmpDestination();
    // The saved copy is written only after the destination itself. The empty id means that the
    // form stands for no saved item.
    if (isKept) actions.keepRtmpDestination(platform, draft, editedSavedId);
    closeBroadcastHub();
  };
  const focusKey = () => keyField.current?.querySelector('input')?.focus();

  // Opens an unsaved server in the form. If the edit cannot begin, the method stops before it
  // resets the saved item and the checkbox, so these still fit the draft that stays open.
  const edit = (destination: DestinationRecord) => {
    forget();
    setError('');
    if (!actions.beginEditRtmpDestination(destination.id)) return;
    setPressedSavedId('');
    setKeepsKey(undefined);
    focusKey();
  };

  // An empty reason means success and closes the dialog. Any other text appears as the error of
  // the key field.
  const addSaved = async (item: SavedRtmpItem) => {
    const reason = await actions.addSavedRtmpDestination(item);
    setError(reason);
    if (!reason) closeBroadcastHub();
  };
  // Three results are possible: undefined leaves the form untouched, an empty string opens the
  // item without an error, and a text opens it and shows that text at the key field. The old test
  // result is dropped only once the edit goes ahead.
  const editSaved = async (item: SavedRtmpItem) => {
    const reason = await actions.editSavedRtmpDestination(item);
    if (reason === undefined) return;
    forget();
    setError(reason);
    setKeepsKey(undefined);
    setPressedSavedId(item.id);
    focusKey();
  };
  // The pressed id is cleared first, so the form stops standing for the item being deleted. A
  // failed removal raises no error; the list is read again either way and shows what is still
  // stored.
  const deleteSaved = async ({ id }: SavedRtmpItem) => {
    if (id === pressedSavedId) setPressedSavedId('');
    await window.varnelo?.savedRtmp?.remove?.(id).catch(() => {});
    saved.refresh();
  };

  return (
    <FeaturePage {...TEXTS[platform]} isNamedByDialog>
      <PlatformHelp platform={platform} />
      <PlatformConnectionStatus platform={platform} />
      <form className="hub__form" autoComplete="off" onSubmit={testServer}>
        {platform !== 'rtmp' && (
          <RtmpAccount
            platform={platform}
            onConnect={onConnectAccount ?? (() => actions.connectHubPlatform(platform))}
          />
        )}
        <TextField
          label="Destination name"
          placeholder="Destination name"
          data-first-focus={!needsOnlyKey || undefined}
          value={draft.name}
          onChange={(name) => updateDestinationDraft({ name })}
        />
        <TextField
          label="Server URL"
          placeholder="rtmps://…"
          hint={
            endsWithKey(draft)
              ? 'This ends with your stream key. If the platform shows the server without it, delete it here.'
              : 'For localhost or an IP address, add the port: rtmp://127.0.0.1:1935/live'
          }
          spellCheck={false}
          value={draft.rtmpUrl}
          onChange={(rtmpUrl) => {
            // A test result belongs to the URL it was made with, so any edit discards it.
            updateDestinationDraft({ rtmpUrl });
            forget();
          }}
        />
        <div ref={keyField}>
          <TextField
            label="Stream key"
            type="password"
            // With any other value, a browser offers to save the key as a password and to fill it in elsewhere.
            autoComplete="one-time-code"
            placeholder="Stream key"
            data-first-focus={needsOnlyKey || undefined}
            error={error}
            hint={saved.isOffered ? keyHint || undefined : 'Forgotten when you close or reload this page.'}
            value={draft.streamKey}
            onChange={(streamKey) => {
              // The duplicate error is shown at this field, so typing here clears it.
              updateDestinationDraft({ streamKey });
              setError('');
              forget();
            }}
          />
        </div>
        {saved.isOffered && (
          <div>
            <Checkbox
              label={editedSavedId ? 'Keep this saved destination up to date' : SAVE_KEY}
              isChecked={isKept}
              isDisabled={!saved.canEncrypt}
              onChange={setKeepsKey}
            />
            <p className="note">
              {saved.canEncrypt === false
                ? 'This computer cannot encrypt saved keys, so none are saved. To save them, install or unlock GNOME Keyring or KWallet, then restart Studio.'
                : 'The stream key is encrypted on this computer, for your account only.'}
            </p>
          </div>
        )}
        <div className="hub__keys">
          <p className="note grow">{missingIn(draft)}</p>
          {canTest && (
            <Button type="submit" disabled={!isValid} isBusy={probe.phase === 'testing'}>
              {probe.phase === 'testing' ? 'Testing…' : 'Test connection'}
            </Button>
          )}
          <Button kind="main" disabled={!isValid} onClick={save}>
            {editingId ? 'Save destination' : 'Add destination'}
          </Button>
        </div>
      </form>
      {canTest && <ConnectionTest probe={probe} />}
      {saved.isOffered && (
        <SavedRtmpDestinations
          canSave={saved.canEncrypt === true}
          items={saved.items}
          editedId={editedSavedId}
          onAdd={addSaved}
          onEdit={editSaved}
          onDelete={deleteSaved}
        />
      )}
      <RtmpSetups platform={platform} saved={saved.items} onEdit={edit} onAdded={closeBroadcastHub} />
    </FeaturePage>
  );
};
