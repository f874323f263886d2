/*
 * Shows one of three things in the same place: a button that opens the join dialog, a chip while
 * Studio is a guest, or nothing. The store decides between them, and being on air disables the
 * button without hiding it.
 */
import { LogIn } from 'lucide-react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Chip, IconButton } from '../../ui';
import { isBroadcasting, isContributing, useStudio } from '../runtime';
import { useContributor } from './createContributor';

/** Opens the dialog for joining another show. While Studio is a guest there, it says so instead. */
export const JoinButton = () => {
  const { openContributionJoin } = useContributor().actions;
  const { phase, isOwnPhone } = useStudio((state) => state.contributorSession);
  const isAway = useStudio(isContributing);
  const isLive = useStudio(isBroadcasting);
  // This return stands after the hooks because React needs them called in the same order on every
  // render.
  if (!readStudioCapabilities().remoteContributionJoin) return null;
  if (!isAway)
    return (
      <IconButton
        icon={LogIn}
        size="l"
        label="Join production"
        data-tip={isLive ? 'You cannot join another show while you are on air' : "Join somebody else's production"}
        disabled={isLive}
        onClick={() => openContributionJoin()}
      />
    );
  // As a guest of the operator's own phone, Studio shows no chip here; OwnPhoneStrip reports that
  // connection.
  if (isOwnPhone) return null;
  return (
    <span role="status" aria-label="Contributor mode active">
      <Chip size="l" tally={phase === 'vero' ? undefined : 'alert'}>
        Contributor
      </Chip>
    </span>
  );
};
