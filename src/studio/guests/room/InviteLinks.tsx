/*
 * Puts the button that opens the invite dialog above the list of open links; the pending key and
 * `run` are only handed on to that list, and opening the dialog does not touch them.
 */
import { Plus } from 'lucide-react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button } from '../../../ui';
import { useDialogs } from '../../runtime';
import { OpenLinks } from '../invite/OpenLinks';
import type { Run } from './useAction';

/** The open invitation links, and a button to create one. */
export const InviteLinks = ({ pendingKey, run }: { pendingKey: string; run: Run }) => {
  const { openDialog } = useDialogs().actions;
  // Without this capability the button stays visible but disabled, and its title gives the reason.
  const { remoteContributionInvites } = readStudioCapabilities();
  return (
    <section className="page-section" aria-label="Invite links">
      <Button
        icon={Plus}
        disabled={!remoteContributionInvites}
        title={remoteContributionInvites ? undefined : 'You cannot create invites in this version of Studio.'}
        onClick={() => openDialog('invite')}
      >
        Create invite
      </Button>
      <OpenLinks pendingKey={pendingKey} run={run} />
    </section>
  );
};
