import type { GuestRelay } from './relay';

export const isAttendee = ({ webinarRole }: GuestRelay): boolean => webinarRole === 'attendee';

/** The host of a webinar has declined them, and may let them in after all. */
export const isTurnedAway = ({ webinarRole, admissionStatus }: GuestRelay): boolean =>
  Boolean(webinarRole) && admissionStatus === 'declined';

/** On a webinar's stage belongs whom its host has brought there, and the host's own phone, whatever link it took. */
export const isSpeaker = ({ webinarRole, ownerDevice }: GuestRelay): boolean =>
  ownerDevice === true || webinarRole === 'speaker' || webinarRole === 'cohost';

/** Of those in the room of a webinar, the ones that the room may see. Guests of the Studio wait to be brought there. */
export const isOnStage = (relay: GuestRelay): boolean => isSpeaker(relay) || relay.isInSpotlight === true;

/** An audience of hundreds must cost no channel and no connection each. */
export const isSilentAttendee = (relay: GuestRelay): boolean => {
  if (!isAttendee(relay) || relay.webinarMicOpen || relay.hasMicSlot) return false;
  if (isOnStage(relay) && !relay.contributorVideoMuted) return false;
  const isShown = !!relay.stage && relay.stage !== 'hidden';
  const isKnownToBeOpen = relay.contributorSelfMuted === false && relay.remoteAudioMuted === false;
  return relay.webClient === true || !isShown || !isKnownToBeOpen;
};
