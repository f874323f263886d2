/*
 * Tells the operator how the connection to their own phone stands, and lets them retry after an
 * error or leave. It is drawn only while Studio is contributing and the session is marked as the
 * own phone, so a join to another host does not show it. The headline follows the phase, and the
 * note beside it gives the host's decision or, without one, a plain explanation.
 */
import { Smartphone } from 'lucide-react';
import { Button, Icon } from '../../ui';
import { type ContributorSession, isContributing, useStudio } from '../runtime';
import { useContributor } from './createContributor';
import { hostDecisionOf } from './figures';
import { LeaveButton } from './Leaving';

const LEAVE = {
  title: "Leave your phone's live?",
  text: 'This computer stops sending to your phone. Your live on the phone goes on.',
  acceptText: 'Leave',
  declineText: 'Keep sending',
};

/**
 * The session's message is used for an error only, with a general sentence if it is empty. A
 * recovery keeps its fixed headline even though the session may hold a reason, and phases not
 * named here read as connecting.
 */
const headlineOf = ({ phase, message }: ContributorSession): string => {
  if (phase === 'vero') return "On your phone's live";
  if (phase === 'recovering') return "Reconnecting to your phone's live";
  if (phase === 'error') return message || "The connection to your phone's live was lost";
  return "Connecting to your phone's live";
};

/** A strip above the workspace while Studio sends Vero to the operator's own phone. */
export const OwnPhoneStrip = () => {
  const session = useStudio((state) => state.contributorSession);
  const isShown = useStudio((state) => isContributing(state) && state.contributorSession.isOwnPhone);
  const { retryProductionContribution } = useContributor().actions;
  if (!isShown) return null;
  // Only an error gets the alert colour and the retry button; a recovery is already trying again
  // by itself.
  const isWrong = session.phase === 'error';
  return (
    <div className="phone-strip" role="status" data-phase={session.phase} data-tally={isWrong ? 'alert' : undefined}>
      <Icon of={Smartphone} />
      <p className="grow cut">
        <strong>{headlineOf(session)}</strong>{' '}
        <span className="note">{hostDecisionOf(session) || "This computer's Vero goes to your phone as a guest."}</span>
      </p>
      {isWrong && <Button onClick={retryProductionContribution}>Try again</Button>}
      <LeaveButton question={LEAVE}>Leave</LeaveButton>
    </div>
  );
};
