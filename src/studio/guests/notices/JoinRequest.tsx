import { useStore } from '../../../store';
import { RequestNotice } from '../../../ui';
import { isCanvasOnVero, type StudioState, useStudio } from '../../runtime';
import { isGuestChannelMuted, isMasterSilent, showOf, useIsHeardOnceLetIn } from '../../sound';
import { useGuests } from '../createGuests';
import { entryOf, isShownOnceLetIn } from '../onAir/guestLayers';
import type { WaitingGuest } from '../waitingGuests';
import { GuestFace } from './GuestFace';

/** A newcomer whose camera is off comes into the picture with it, or by a press. */
const waitsForCamera = (state: StudioState, relayId: string): boolean =>
  entryOf(state, relayId) === 'new' && !isShownOnceLetIn(state, relayId);

/** Viewers see this canvas, and nobody comes onto it by themselves in a closed session. */
const isCanvasClosed = (state: StudioState): boolean => isCanvasOnVero(state) && isMasterSilent(state.channels);

const ONLY_HEARD = ' To let viewers only hear them, move them to “On stage”.';
/** The beginning of a sentence that says when viewers see them. */
const effectOnSound = (isHeard: boolean, hasShow: boolean, isMuted: boolean): string => {
  if (!isHeard) return 'Viewers see and hear them';
  if (!hasShow) return `Viewers hear them once you are on air${isMuted ? ' and have unmuted Vero' : ''}, and see them`;
  const when = isMuted ? 'Viewers hear them once you unmute Vero' : 'If you approve, viewers hear them immediately';
  return `${when}, and see them`;
};

/** The operator has muted them, at the door, before they left or on another device, or turned their camera off. */
const effectWhileHeld = (state: StudioState, relayId: string, isSeenAtOnce: boolean): string | undefined => {
  const relay = state.relays.find(({ id }) => id === relayId);
  if (!relay) return undefined;
  const isMuted = relay.remoteAudioMuted || isGuestChannelMuted(relay, state.relays, state);
  const isDark = relay.isCameraHeld === true || relay.remoteVideoMuted === true;
  if (isDark) return `If you approve, they come in ${isMuted ? 'muted and ' : ''}without their camera.`;
  if (!isMuted) return undefined;
  return `If you approve, they come in muted${isSeenAtOnce ? ', and viewers see them immediately' : ''}.`;
};

/** What viewers get of somebody when the operator approves them. `isHeard`: their group is on the broadcast. */
export const effectOfApproval = (state: StudioState, relayId: string, isHeard: boolean): string => {
  const hasShow = showOf(state) !== undefined;
  const isMuted = isMasterSilent(state.channels);
  const hasViewers = hasShow && !isMuted;
  const isSeen = isCanvasOnVero(state) && isShownOnceLetIn(state, relayId);
  const effectOfHold = effectWhileHeld(state, relayId, hasViewers && isSeen);
  if (effectOfHold) return effectOfHold;
  if (hasViewers && isSeen) return 'If you approve, viewers see and hear them immediately.';
  const isDark = waitsForCamera(state, relayId);
  const orWithCamera = isDark && !isMuted ? ', or if it comes on within a minute' : '';
  const once = isCanvasOnVero(state) ? `once you show them${orWithCamera}.` : 'once you take them to Vero.';
  // The audience of a webinar does not wait for a broadcast.
  const isHeardFirst = isHeard && (hasShow || state.system !== 'varbinar');
  const effect = `${effectOnSound(isHeardFirst, hasShow, isMuted)} ${once}`;
  if (!isDark) return effect;
  const mayOnlySpeak = !isHeard && !isMuted && state.system !== 'varbinar';
  return `Their camera is off. ${effect}${mayOnlySpeak ? ONLY_HEARD : ''}`;
};

/** The name of the scene into which a newcomer comes, if there are others in which they will be missing. */
const sceneOfApproval = (state: StudioState, relayId: string): string | undefined => {
  const { system, scenes, activeScene } = state;
  const isComing = !isCanvasClosed(state) && entryOf(state, relayId) === 'new' && isShownOnceLetIn(state, relayId);
  if (system !== 'studio' || scenes.length < 2 || !isComing) return undefined;
  return scenes.find(({ id }) => id === activeScene)?.name;
};

const Request = ({ guest }: { guest: WaitingGuest }) => {
  const { setGuestAdmission, keepGuestWaiting } = useGuests().actions;
  const { id, name, asksAgain, isSaving, error } = guest;
  const isHeard = useIsHeardOnceLetIn(id);
  const effect = useStudio((state) => effectOfApproval(state, id, isHeard));
  const scene = useStudio((state) => sceneOfApproval(state, id));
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
