import { Copy, Plus, Trash2 } from 'lucide-react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button, IconButton, Row, RowKeys } from '../../../ui';
import { isContributor, isInviteSlot, type RelayRecord } from '../../remote';
import { useDialogs, useStudio } from '../../runtime';
import { useGuests } from '../createGuests';
import type { Run } from './useAction';

const isActive = (relay: RelayRecord): boolean =>
  isContributor(relay) && isInviteSlot(relay) && (relay.inviteStatus ?? 'active') === 'active';

const linkOf = ({ inviteUrl, webUrl, appLink }: RelayRecord): string => inviteUrl || webUrl || appLink || '';
const joinCodeOf = (link: string): string => /[?&]code=([\w-]+)/.exec(link)?.[1] ?? '';

const termsOf = ({ inviteRole, inviteAllowsBackstage, inviteRequiresAuth }: RelayRecord): string =>
  [
    inviteRole === 'manager' ? 'Manager' : 'Guest',
    inviteAllowsBackstage ? 'Backstage' : 'No backstage',
    inviteRequiresAuth ? 'VarNelo sign-in' : 'Open to anyone',
  ].join(' · ');

const usesOf = ({ inviteMaxUses = 0, inviteUseCount = 0 }: RelayRecord): string =>
  inviteMaxUses > 0 ? `${Math.min(inviteUseCount, inviteMaxUses)} / ${inviteMaxUses}` : 'Active';

type LinkProps = { relay: RelayRecord; number: number; pendingKey: string; run: Run };

const InviteRow = ({ relay, number, pendingKey, run }: LinkProps) => {
  const { copyRelayInvite, revokeRemoteCameraSlot } = useGuests().actions;
  const { id, inviteeName } = relay;
  const link = linkOf(relay);
  const code = joinCodeOf(link) || `Invite ${number}`;
  const lost = 'This restored invite has no recoverable secret link. Create a new invite to copy one.';
  return (
    <Row
      name={inviteeName ? `${code} · ${inviteeName}` : code}
      more={`${usesOf(relay)} · ${termsOf(relay)}`}
      hint={link || 'No recoverable link for this restored invite'}
    >
      <RowKeys>
        <IconButton
          icon={Copy}
          label={`Copy link of ${code}`}
          data-tip={link ? 'Copy this invite link' : lost}
          disabled={!link || pendingKey === `copy:${id}`}
          onClick={() => run(`copy:${id}`, () => copyRelayInvite(id))}
        />
        <IconButton
          icon={Trash2}
          label={`Revoke invite ${number}`}
          data-tip={`Revoke invite ${number} - the link stops working immediately`}
          disabled={pendingKey === `revoke:${id}`}
          onClick={() => run(`revoke:${id}`, () => revokeRemoteCameraSlot(id))}
        />
      </RowKeys>
    </Row>
  );
};

/** The ways in that are open. */
export const InviteLinks = ({ pendingKey, run }: { pendingKey: string; run: Run }) => {
  const relays = useStudio((state) => state.relays);
  const { openDialog } = useDialogs().actions;
  const { remoteContributionInvites } = readStudioCapabilities();
  const links = relays.filter(isActive);
  return (
    <section className="page-section" aria-label="Invite links">
      <Button
        icon={Plus}
        disabled={!remoteContributionInvites}
        title={remoteContributionInvites ? undefined : 'The host does not expose the production invite provider.'}
        onClick={() => openDialog('invite')}
      >
        Create invite
      </Button>
      {links.length > 0 ? (
        <ul className="page-list">
          {links.map((relay, index) => (
            <InviteRow key={relay.id} relay={relay} number={index + 1} pendingKey={pendingKey} run={run} />
          ))}
        </ul>
      ) : (
        <p className="note">No active invite links. Create one to bring a guest in.</p>
      )}
    </section>
  );
};
