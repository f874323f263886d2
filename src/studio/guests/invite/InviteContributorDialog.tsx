/*
 * Lets the host invite guests, either by a link to share or by naming one person. The dialog holds
 * the rights, the number of places and the landing group in its own state, and these apply only to
 * the next invitation created. Both ways of inviting end in `createRemoteCameraSlot`, which
 * updates the store; the current link and the list of open links are then drawn from the store.
 * Failures to create are announced elsewhere, while failures to copy or revoke appear inside the
 * dialog.
 */
import { Copy, Link } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { AppModal, Button, Dialog, Select, Setting, Switch, TextField } from '../../../ui';
import { isInviteSlot, isOpenLink } from '../../remote';
import { useStudio } from '../../runtime';
import { BACKSTAGE_GROUP_ID, useSound } from '../../sound';
import { useGuests } from '../createGuests';
import { linkWarning } from '../inviteLinks';
import { wordsOf } from '../productionCalls';
import { useAction } from '../room/useAction';
import { outlivesBroadcast } from '../state';
import { LandingGroup } from './LandingGroup';
import { OpenLinks } from './OpenLinks';

const NOTICE_DISMISSED = 'varnelo:invite-auth-notice-dismissed';
const PLACES = Array.from({ length: 8 }, (_, index) => ({ value: String(index + 1), label: String(index + 1) }));

/**
 * The switches as the host set them. A manager also gets chat and must sign in, but that is worked
 * out wherever the rights are shown or sent and is not written back here.
 */
type Rights = { isManager: boolean; allowsChat: boolean; autoApproves: boolean; needsAccount: boolean };

/**
 * Access to storage can throw, for example when the browser blocks it. The answer is then `false`,
 * so the notice is shown once more rather than skipped.
 */
const isNoticeDismissed = (): boolean => {
  try {
    return localStorage.getItem(NOTICE_DISMISSED) === '1';
  } catch {
    return false;
  }
};
const keepNoticeDismissed = (isDismissed: boolean) => {
  try {
    if (isDismissed) localStorage.setItem(NOTICE_DISMISSED, '1');
    else localStorage.removeItem(NOTICE_DISMISSED);
  } catch {
    // Without storage, the notice appears again next time.
  }
};

/** `isInUse`: there are links, but no newcomer can join by them. */
type LinkProps = { isInUse: boolean; isCreating: boolean; onCreate: () => void };

/** The current link, with a button to copy it. */
const GuestLink = ({ isInUse, isCreating, onCreate }: LinkProps) => {
  const { copyRelayInvite } = useGuests().actions;
  // Finds the list entry that belongs to the current shared link. Without one, the button offers
  // to create a link instead of copying it.
  const slot = useStudio(({ relays, remoteInvite }) =>
    relays.find((relay) => isInviteSlot(relay) && relay.inviteId === remoteInvite?.id),
  );
  const endsWithShow = !useStudio(outlivesBroadcast);
  // Keeps the copied link itself rather than a flag. When a new link replaces it, the two no
  // longer match and the button returns to "Copy link" without a reset.
  const [copied, setCopied] = useState({ link: '', error: '' });
  const link = slot?.inviteUrl ?? '';
  // Success clears an earlier error, and failure clears the copied link, so "Copied" and an error
  // are not shown together.
  const copy = () =>
    slot &&
    copyRelayInvite(slot.id).then(
      () => setCopied({ link, error: '' }),
      (failure) => setCopied({ link: '', error: wordsOf(failure, 'Clipboard write failed.') }),
    );
  return (
    <section className="invite__part" aria-label="Guest link">
      <div className="invite__row">
        <output className="input invite__link cut" title={link}>
          {link || (isInUse ? 'All links are in use' : 'There is no link yet')}
        </output>
        {slot ? (
          <Button kind="main" icon={Copy} data-first-focus onClick={copy}>
            {link && copied.link === link ? 'Copied' : 'Copy link'}
          </Button>
        ) : (
          <Button kind="main" icon={Link} data-first-focus isBusy={isCreating} onClick={onCreate}>
            Create link
          </Button>
        )}
      </div>
      <p className="note">
        {endsWithShow
          ? 'Works until your broadcast ends, for 24 hours at most, and for one guest unless you allow more.'
          : 'Works for 24 hours, for one guest unless you allow more.'}
      </p>
      {copied.error && (
        <p className="guest-error" role="alert">
          {copied.error}
        </p>
      )}
    </section>
  );
};

/**
 * Invites one person by username or email. The field is emptied only when `onSend` resolves, so
 * `onSend` has to reject on failure for the text to survive.
 */
const DirectInvite = ({ onSend }: { onSend: (invitee: string) => Promise<void> }) => {
  const [invitee, setInvitee] = useState('');
  const [isSending, setSending] = useState(false);
  const send = (event: FormEvent) => {
    // Without this, the browser would submit the form itself and reload the page.
    event.preventDefault();
    // A second submit while the first is under way would send another invitation.
    if (!invitee.trim() || isSending) return;
    setSending(true);
    // A notice reports the failure. The text stays in the field.
    onSend(invitee)
      .then(() => setInvitee(''))
      .catch(() => {})
      .finally(() => setSending(false));
  };
  return (
    <form className="invite__part" aria-label="Invite by username or email" onSubmit={send}>
      <h3 className="legend">Invite by username or email</h3>
      <div className="invite__row">
        <TextField
          label="VarNelo username or email to invite"
          hideLabel
          placeholder="Username or email of a VarNelo user"
          maxLength={254}
          autoComplete="off"
          spellCheck={false}
          readOnly={isSending}
          value={invitee}
          onChange={setInvitee}
        />
        <Button type="submit" disabled={!invitee.trim()} isBusy={isSending}>
          {isSending ? 'Sending…' : 'Send invite'}
        </Button>
      </div>
    </form>
  );
};

type RightProps = {
  /** The name of the right, then " · " and an explanation. */
  label: string;
  isOn: boolean;
  isLocked?: boolean;
  onChange: (isOn: boolean) => void;
};

const Right = ({ label, isOn, isLocked, onChange }: RightProps) => {
  // "Manager access · can use Backstage controls" becomes the name "Manager access" and the note
  // after the dot. A label without " · " leaves `note` undefined, and anything after a second " ·
  // " would be dropped.
  const [name, note] = label.split(' · ');
  return (
    <Setting name={name} note={note}>
      <Switch
        label={`${label}: ${isOn ? 'enabled' : 'disabled'}`}
        isOn={isOn}
        disabled={isLocked}
        onChange={onChange}
      />
    </Setting>
  );
};

/**
 * Shows the switches for the rights. While manager access is on, chat and sign-in appear on and
 * locked, but their stored values stay as they were. With `allowsChat` false, turning manager
 * access on shows chat as enabled, and turning it off again shows it as disabled. Turning on
 * sign-in may first open a notice, and the right changes only once that is confirmed.
 */
const RightsOfGuests = ({ rights, onChange }: { rights: Rights; onChange: (rights: Rights) => void }) => {
  const [isAsking, setAsking] = useState(false);
  const [isTicked, setTicked] = useState(false);
  const { isManager, allowsChat, autoApproves, needsAccount } = rights;
  // Builds a handler for one field. It copies the other rights from the current render, so the
  // parent receives a complete object each time.
  const set = (field: keyof Rights) => (isOn: boolean) => onChange({ ...rights, [field]: isOn });
  return (
    <>
      <Right
        label="Manager access · can use Backstage controls and requires authentication"
        isOn={isManager}
        onChange={set('isManager')}
      />
      <Right
        label="Allow private Backstage chat for this invite"
        isOn={allowsChat || isManager}
        isLocked={isManager}
        onChange={set('allowsChat')}
      />
      <Right
        label="Auto-approve · guests on this link join without approval, always into Preview, heard in Backstage"
        isOn={autoApproves}
        onChange={set('autoApproves')}
      />
      <Right
        label="VarNelo users only · invitee must sign in and pass authentication before joining"
        isOn={needsAccount || isManager}
        isLocked={isManager}
        onChange={(isOn) => (isOn && !isNoticeDismissed() ? setAsking(true) : set('needsAccount')(isOn))}
      />
      <AppModal
        open={isAsking}
        title="Only registered VarNelo users will be able to join"
        text="With this setting on, anyone opening the invite link has to sign in to a VarNelo account first. Someone without one will not be able to join the broadcast at all."
        acceptText="Continue"
        singleAction
        dontShowAgain={{ label: 'Do not show this again', checked: isTicked, onChange: setTicked }}
        onConfirm={() => {
          // Confirming stores the tick before the right is set. Cancelling does neither, so the
          // switch stays off and the notice comes back at the next attempt.
          keepNoticeDismissed(isTicked);
          setAsking(false);
          set('needsAccount')(true);
        }}
        onCancel={() => setAsking(false)}
      />
    </>
  );
};

/** The group for guests of the next link. Changing it moves nobody who has already joined. */
const useLandingGroup = () => {
  const { guestGroups } = useSound();
  const inviteId = useStudio(({ remoteInvite }) => remoteInvite?.id ?? '');
  // The function runs only on the first render. It starts from the group of the current link, or
  // Backstage if that has none, and a link created later does not overwrite what the host has
  // chosen since.
  return useState(() => guestGroups.getState().linkDefaults[inviteId] ?? BACKSTAGE_GROUP_ID);
};

type InviteContributorDialogProps = {
  onClose: () => void;
  /** `undefined` while there is no guest room. */
  onOpenGuestRoom?: () => void;
};

/** Creates links for guests, and sets what they may do and which group they join. */
export const InviteContributorDialog = ({ onClose, onOpenGuestRoom }: InviteContributorDialogProps) => {
  const { createRemoteCameraSlot } = useGuests().actions;
  // True as long as a shared link is recorded, even if it is full. `hasOpenLinks` looks at the
  // list of guests instead, so the two can differ.
  const hasLink = useStudio(({ remoteInvite }) => remoteInvite !== null);
  const hasOpenLinks = useStudio(({ relays }) => relays.some(isOpenLink));
  const warning = useStudio(({ remoteInvite }) => linkWarning(remoteInvite?.universalLink));
  const [rights, setRights] = useState<Rights>({
    isManager: false,
    allowsChat: true,
    autoApproves: false,
    needsAccount: false,
  });
  // Kept as text because the options of the select have text values; `create` turns it into a
  // number.
  const [places, setPlaces] = useState('1');
  const [isCreating, setCreating] = useState(false);
  const [group, setGroup] = useLandingGroup();
  // One action state serves all rows of `OpenLinks`: its key marks the busy button, and its error
  // is shown below the list.
  const revoking = useAction('The link could not be revoked.');

  // Shared by links and direct invitations, so both give the same rights. Manager access forces
  // chat on here, whatever the stored switch says.
  const given = {
    allowBackstageChat: rights.allowsChat || rights.isManager,
    role: rights.isManager ? 'manager' : 'guest',
    autoApprove: rights.autoApproves,
    group,
  } as const;
  // The `catch` turns a rejection into a normal end, so the busy state is cleared after a failure
  // too. `DirectInvite` gets the rejection instead, because it must know whether to keep its text.
  const create = async () => {
    setCreating(true);
    const requireVarNeloAuth = rights.needsAccount || rights.isManager;
    // A notice reports the failure.
    await createRemoteCameraSlot({
      ...given,
      requireVarNeloAuth,
      maxUses: Number(places),
    }).catch(() => {});
    setCreating(false);
  };

  // A direct invitation always requires sign-in and passes no number of places, since
  // `createInvites` fixes that at one for a named person.
  return (
    <Dialog
      title="Invite a guest"
      note={warning || 'Send this link to anyone you want in your show.'}
      className="invite"
      onClose={onClose}
      foot={
        <>
          {onOpenGuestRoom && <Button onClick={onOpenGuestRoom}>Guest room</Button>}
          {hasLink && (
            <Button isBusy={isCreating} onClick={create}>
              Create a new link
            </Button>
          )}
        </>
      }
    >
      <GuestLink isInUse={hasOpenLinks} isCreating={isCreating} onCreate={create} />
      {hasOpenLinks && (
        <section className="invite__part" aria-label="Open links">
          <h3 className="legend">Open links</h3>
          <OpenLinks pendingKey={revoking.key} run={revoking.run} />
          {revoking.error && (
            <p className="guest-error" role="alert">
              {revoking.error}
            </p>
          )}
        </section>
      )}
      <section className="invite__part" aria-label="Invite details">
        <h3 className="legend">{hasOpenLinks ? 'For the next link' : 'For this link'}</h3>
        <RightsOfGuests rights={rights} onChange={setRights} />
        <Setting name="Guests allowed on a link">
          <Select label="Guests allowed on a link" hideLabel options={PLACES} value={places} onChange={setPlaces} />
        </Setting>
        <Setting name="Guests from this link join">
          <LandingGroup
            group={rights.autoApproves ? BACKSTAGE_GROUP_ID : group}
            isLocked={rights.autoApproves}
            onChange={setGroup}
          />
        </Setting>
        <p className="note">
          Backstage: heard from the moment they are in the picture. For a commentator who is only heard, choose On
          stage.
        </p>
        <p className="note">Guests with VarNelo Studio do not hear you. Call them by phone.</p>
      </section>
      <DirectInvite
        onSend={async (invitee) => void (await createRemoteCameraSlot({ ...given, requireVarNeloAuth: true, invitee }))}
      />
    </Dialog>
  );
};
