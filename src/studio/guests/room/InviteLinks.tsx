import { Plus } from 'lucide-react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button } from '../../../ui';
import { useDialogs } from '../../runtime';
import { OpenLinks } from '../invite/OpenLinks';
import type { Run } from './useAction';

/** The ways in that are open. */
export const InviteLinks = ({ pendingKey, run }: { pendingKey: string; run: Run }) => {
  const { openDialog } = useDialogs().actions;
  const { remoteContributionInvites } = readStudioCapabilities();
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
      <OpenLinks pendingKey={pendingKey} run={run} />
    </section>
  );
};
