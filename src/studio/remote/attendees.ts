import type { GuestRelay } from './relay';

export const isAttendee = ({ webinarRole }: GuestRelay): boolean => webinarRole === 'attendee';

/** They were declined in a webinar. They stay in the list, because the host may still admit them. */
export const isTurnedAway = ({ webinarRole, admissionStatus }: GuestRelay): boolean =>
  Boolean(webinarRole) && admissionStatus === 'declined';

/** Speakers and co-hosts have a place on the stage of a webinar, and so has the host's own phone. */
export const isSpeaker = ({ webinarRole, ownerDevice }: GuestRelay): boolean =>
  ownerDevice === true || webinarRole === 'speaker' || webinarRole === 'cohost';

/**
 * Whether the room may see them. Guests of Studio's own production are not on the stage until the host brings them
 * there.
 */
export const isOnStage = (relay: GuestRelay): boolean => isSpeaker(relay) || relay.isInSpotlight === true;

/** Attendees who cannot be heard need no channel and no connection, so a large audience costs nothing. */
export const isSilentAttendee = (relay: GuestRelay): boolean => {
  if (!isAttendee(relay) || relay.webinarMicOpen || relay.hasMicSlot) return false;
  if (isOnStage(relay) && !relay.contributorVideoMuted) return false;
  const isShown = !!relay.stage && relay.stage !== 'hidden';
  const isKnownToBeOpen = relay.contributorSelfMuted === false && relay.remoteAudioMuted === false;
  return relay.webClient === true || !isShown || !isKnownToBeOpen;
};
