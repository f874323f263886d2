import type { GuestRelay } from './relay';

export const isAttendee = ({ webinarRole }: GuestRelay): boolean => webinarRole === 'attendee';

/** An audience of hundreds must cost no channel and no connection each. */
export const isSilentAttendee = (relay: GuestRelay): boolean => {
  if (!isAttendee(relay) || relay.webinarMicOpen || relay.hasMicSlot) return false;
  const isOnStage = !!relay.stage && relay.stage !== 'hidden';
  const isKnownToBeOpen = relay.contributorSelfMuted === false && relay.remoteAudioMuted === false;
  return relay.webClient === true || !isOnStage || !isKnownToBeOpen;
};
