import type { GuestRelay } from './relay';

export const isAttendee = ({ webinarRole }: GuestRelay): boolean => webinarRole === 'attendee';

/** The host of a webinar has declined them, and may let them in after all. */
export const isTurnedAway = ({ webinarRole, admissionStatus }: GuestRelay): boolean =>
  Boolean(webinarRole) && admissionStatus === 'declined';

/** Of those in the room of a webinar, the ones that the room may see. The host's own phone is, whatever link it took. */
export const isOnStage = (relay: GuestRelay): boolean =>
  !isAttendee(relay) || relay.ownerDevice === true || relay.isInSpotlight === true;

/** An audience of hundreds must cost no channel and no connection each. */
export const isSilentAttendee = (relay: GuestRelay): boolean => {
  if (!isAttendee(relay) || relay.webinarMicOpen || relay.hasMicSlot) return false;
  if (isOnStage(relay) && !relay.contributorVideoMuted) return false;
  const isShown = !!relay.stage && relay.stage !== 'hidden';
  const isKnownToBeOpen = relay.contributorSelfMuted === false && relay.remoteAudioMuted === false;
  return relay.webClient === true || !isShown || !isKnownToBeOpen;
};
