/*
 * Puts a waiting invitation in front of the operator and passes the answer to the contributor's
 * actions. The invitation comes from a store of its own; while it holds none, nothing is drawn.
 * One request component serves two cases, the operator's own phone and another host, which share
 * the three answers but differ in their texts and in what can block approval.
 */
import { Smartphone, UserRoundPlus } from 'lucide-react';
import { useState } from 'react';
import { useStore } from '../../store';
import { Checkbox, Icon, RequestNotice } from '../../ui';
import { useContributor } from './createContributor';
import type { Invitation } from './invitations';
import { useRefusal } from './useRefusal';

const Request = ({ invitation }: { invitation: Invitation }) => {
  const { actions } = useContributor();
  const [remembers, setRemembers] = useState(false);
  const { title, ownerName, isOwnPhone } = invitation;
  const missing = useRefusal(isOwnPhone);
  // Approving, declining and closing are separate answers: closing goes to its own action, so it
  // does not count as a decline.
  const shared = {
    mark: <Icon of={isOwnPhone ? Smartphone : UserRoundPlus} />,
    // For another show, the operator can still prepare the picture after approving.
    ...(isOwnPhone && { error: missing, cannotApprove: missing !== '' }),
    onDecline: () => actions.declineInvitation(invitation),
    // `remembers` can become true only through the checkbox of the phone variant, so approving
    // another host's invitation passes false.
    onApprove: () => void actions.approveInvitation(invitation, { remembers }),
    aside: {
      label: 'Close',
      tip: 'Close without an answer',
      onPress: () => actions.closeInvitation(invitation),
    },
  };
  if (isOwnPhone)
    return (
      <RequestNotice
        {...shared}
        title="Your phone wants this computer on its live"
        text="This computer's picture and sound go to your phone's live as a guest."
        declineText="Not now"
        approveText="Join my phone's live"
      >
        <Checkbox label="Don't ask me again" isChecked={remembers} onChange={setRemembers} />
      </RequestNotice>
    );
  return (
    <RequestNotice
      {...shared}
      title={
        <>
          <bdi>{ownerName}</bdi> invites you to join
        </>
      }
      text={
        <>
          {title ? <bdi>“{title}”</bdi> : 'Their broadcast'} - approve to join from this computer as a guest. You choose
          what to send, and go on air only when the host lets you in.
        </>
      }
      declineText="Decline"
      declineTip="For half an hour, this host cannot invite you again"
      approveText="Approve"
    />
  );
};

/** Asks the operator about an invitation to another show. */
export const InvitationRequest = () => {
  const invitation = useStore(useContributor().invitation, (waiting) => waiting);
  // The key gives each invitation a fresh component. Without it, a ticked "Don't ask me again"
  // would carry over to the next invitation.
  return invitation && <Request key={invitation.id} invitation={invitation} />;
};
