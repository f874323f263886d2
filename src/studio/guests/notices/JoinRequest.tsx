import { useStore } from '../../../store';
import { RequestNotice } from '../../../ui';
import { isCanvasOnVero, useStudio } from '../../runtime';
import { MASTER_CHANNEL, showOf, useIsHeardOnceLetIn } from '../../sound';
import { useGuests } from '../createGuests';
import { entryOf, isShownOnceLetIn } from '../onAir/guestLayers';
import type { WaitingGuest } from '../waitingGuests';
import { GuestFace } from './GuestFace';

/** What viewers get of somebody when the operator approves them. */
const useEffectOfApproval = (relayId: string): string => {
  const hasViewers = useStudio((state) => showOf(state) !== undefined && !state.channels[MASTER_CHANNEL]?.muted);
  const isSeen = useStudio((state) => isCanvasOnVero(state) && isShownOnceLetIn(state, relayId));
  const isHeard = useIsHeardOnceLetIn(relayId);
  if (hasViewers && isSeen) return 'If you approve, viewers see and hear them immediately.';
  if (hasViewers && isHeard) return 'If you approve, viewers hear them immediately, and see them once you show them.';
  return 'Viewers see and hear them once you show them.';
};

/** The name of the scene into which a newcomer comes, if there are others in which they will be missing. */
const useSceneOfApproval = (relayId: string): string | undefined =>
  useStudio((state) => {
    const { system, scenes, activeScene } = state;
    if (system !== 'studio' || scenes.length < 2 || entryOf(state, relayId) !== 'new') return undefined;
    return scenes.find(({ id }) => id === activeScene)?.name;
  });

const Request = ({ guest }: { guest: WaitingGuest }) => {
  const { setGuestAdmission, keepGuestWaiting } = useGuests().actions;
  const { id, name, asksAgain, isSaving, error } = guest;
  const effect = useEffectOfApproval(id);
  const scene = useSceneOfApproval(id);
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
      text={`They are waiting for you. ${effect}${scene ? ` Approve brings them into “${scene}”.` : ''}`}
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
  // With a `key`, the second press of a double click does not answer for the next guest, or for another name.
  return guest && <Request key={`${guest.id} ${guest.name}`} guest={guest} />;
};
