import { useStore } from '../../../store';
import { RequestNotice } from '../../../ui';
import { isCanvasOnVero, useStudio } from '../../runtime';
import { MASTER_CHANNEL, showOf } from '../../sound';
import { useGuests } from '../createGuests';
import type { WaitingGuest } from '../waitingGuests';
import { GuestFace } from './GuestFace';

const Request = ({ guest }: { guest: WaitingGuest }) => {
  const { setGuestAdmission, keepGuestWaiting } = useGuests().actions;
  const { id, name, asksAgain, isSaving, error } = guest;
  const isSeenAtOnce = useStudio(
    (state) => showOf(state) !== undefined && isCanvasOnVero(state) && !state.channels[MASTER_CHANNEL]?.muted,
  );
  const answer = (status: 'approved' | 'declined') => () => {
    // The request itself shows the failure.
    setGuestAdmission(id, status).catch(() => {});
  };
  return (
    <RequestNotice
      mark={<GuestFace {...guest} />}
      title={
        <>
          <bdi>{name}</bdi> {asksAgain ? 'asked again to join' : 'wants to join'}
        </>
      }
      text={`They are waiting for you. ${isSeenAtOnce ? 'If you approve, viewers see and hear them immediately.' : 'Viewers see and hear them once you show them.'}`}
      error={error}
      declineText="Decline"
      approveText="Approve"
      isSaving={isSaving}
      onDecline={answer('declined')}
      onApprove={answer('approved')}
      aside={{ label: 'Keep waiting', tip: 'Keep them waiting', onPress: () => keepGuestWaiting(id) }}
    />
  );
};

/** Asks about the people who want to join, one at a time. */
export const JoinRequest = () => {
  const guest = useStore(useGuests().waitingRoom, (room) => room.guest);
  // With a `key`, the second press of a double click does not answer for the next guest.
  return guest && <Request key={guest.id} guest={guest} />;
};
