/*
 * Lists the open invitation links, each with its uses, its terms, its landing group and buttons to
 * copy or revoke it. The rows come from the relays in the studio state, while the group of each
 * link comes from the sound area's group store. Copying and revoking go through the parent's
 * `run`, which shares one pending key among all rows.
 */
import { Copy } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { Button, IconButton, Row, RowKeys } from '../../../ui';
import { type InvitationRecord, isFullInvite, isOpenInvite, isOpenLink } from '../../remote';
import { useStudio } from '../../runtime';
import { BACKSTAGE_GROUP_ID, useSound } from '../../sound';
import { useGuests } from '../createGuests';
import type { Run } from '../room/useAction';
import { LandingGroup } from './LandingGroup';

/**
 * Takes the first address that isn't empty, in the same order as `copyRelayInvite`, so the button
 * is enabled only when there is something to copy.
 */
const linkOf = ({ inviteUrl, webUrl, appLink }: InvitationRecord): string => inviteUrl || webUrl || appLink || '';
/**
 * An address ending in `?code=AB-12&x=1` gives `AB-12`. Without a code the result is empty, and
 * the row falls back to "Invite 1", "Invite 2" and so on.
 */
const joinCodeOf = (link: string): string => /[?&]code=([\w-]+)/.exec(link)?.[1] ?? '';

/**
 * A full link shows "In use" in place of who may open it, as nobody new can join by it.
 */
const termsOf = (relay: InvitationRecord): string => {
  const { inviteRole, inviteAllowsBackstage, inviteRequiresAuth } = relay;
  const openTo = inviteRequiresAuth ? 'VarNelo sign-in' : 'Open to anyone';
  return [
    inviteRole === 'manager' ? 'Manager' : 'Guest',
    inviteAllowsBackstage ? 'Backstage' : 'No backstage',
    isFullInvite(relay) ? 'In use' : openTo,
  ].join(' · ');
};

/**
 * The count is capped for display: 3 uses of 2 places read "2 / 2". A limit that is absent or 0
 * reads "Active".
 */
const usesOf = ({ inviteMaxUses = 0, inviteUseCount = 0 }: InvitationRecord): string =>
  inviteMaxUses > 0 ? `${Math.min(inviteUseCount, inviteMaxUses)} / ${inviteMaxUses}` : 'Active';

type LinkProps = { relay: InvitationRecord; number: number; pendingKey: string; run: Run };

const InviteRow = ({ relay, number, pendingKey, run }: LinkProps) => {
  const { copyRelayInvite, revokeRemoteCameraSlot, setLinkGroup } = useGuests().actions;
  const { guestGroups } = useSound();
  const { linkDefaults } = useSyncExternalStore(guestGroups.subscribe, guestGroups.getState);
  const { id, inviteId = '', inviteeName } = relay;
  const link = linkOf(relay);
  // The number is the position in the list, so it can change when an earlier link is revoked.
  const code = joinCodeOf(link) || `Invite ${number}`;
  const lost = 'This restored invite has no recoverable secret link. Create a new invite to copy one.';
  return (
    <Row
      name={inviteeName ? `${code} · ${inviteeName}` : code}
      more={`${usesOf(relay)} · ${termsOf(relay)}`}
      hint={link || 'No recoverable link for this restored invite'}
    >
      <LandingGroup
        label={`Group for guests who join by ${code}`}
        group={linkDefaults[inviteId] ?? BACKSTAGE_GROUP_ID}
        onChange={(group) => setLinkGroup(inviteId, group)}
      />
      {!isFullInvite(relay) && (
        <RowKeys>
          <IconButton
            icon={Copy}
            label={`Copy link of ${code}`}
            data-tip={link ? 'Copy this invite link' : lost}
            disabled={!link || pendingKey === `copy:${id}`}
            onClick={() => run(`copy:${id}`, () => copyRelayInvite(id))}
          />
        </RowKeys>
      )}
      <Button
        size="s"
        aria-label={`Revoke ${code}`}
        data-tip="The link stops working immediately. Guests who joined by it stay."
        disabled={pendingKey === `revoke:${id}`}
        onClick={() => run(`revoke:${id}`, () => revokeRemoteCameraSlot(id))}
      >
        Revoke
      </Button>
    </Row>
  );
};

/** All links that still work. Creating a new link does not end the others. */
export const OpenLinks = ({ pendingKey, run }: { pendingKey: string; run: Run }) => {
  const relays = useStudio((state) => state.relays);
  const links = relays.filter(isOpenLink);
  if (links.length === 0) {
    // Some open invitations are not counted as open links, so the text distinguishes an empty list
    // from one where only those remain.
    const none = relays.some(isOpenInvite) ? "No invite links except the webinar's." : 'No active invite links.';
    return <p className="note">{none} Create one to bring a guest in.</p>;
  }
  return (
    <>
      <ul className="page-list open-links">
        {links.map((relay, index) => (
          <InviteRow key={relay.id} relay={relay} number={index + 1} pendingKey={pendingKey} run={run} />
        ))}
      </ul>
      <p className="note">
        A new group is for guests who join from now on. Those who need no approval start in Backstage.
      </p>
    </>
  );
};
