import type { GuestRelay } from './relay';

const createRelayIds = () => {
  let ids = new Set<string>();
  return {
    has: (id: string | undefined): boolean => !!id && ids.has(id),
    add: (id: string) => void ids.add(id),
    delete: (id: string) => void ids.delete(id),
    set: (next: Iterable<string>) => {
      ids = new Set(next);
    },
    keepOnly: (kept: Iterable<string>) => {
      ids = new Set([...kept].filter((id) => ids.has(id)));
    },
    ids: (): string[] => [...ids],
    clear: () => ids.clear(),
  };
};

/** Attendees of a webinar who never count as silent. */
export const exemptAttendeeIds = createRelayIds();
/** Attendees who are still heard for a while after their microphone has closed. */
export const attendeeMicSlots = createRelayIds();
/** Hidden attendees whose picture is received. */
export const visibleAttendeeIds = createRelayIds();
/** Attendees on the page of the stage that is shown. */
export const stageAttendeeIds = createRelayIds();

const isAttendee = ({ webinarRole }: GuestRelay): boolean => webinarRole === 'attendee';

/** An audience of hundreds must cost no channel and no connection each. */
export const isSilentAttendee = (relay: GuestRelay): boolean => {
  if (!isAttendee(relay) || relay.webinarMicOpen) return false;
  if (exemptAttendeeIds.has(relay.id) || attendeeMicSlots.has(relay.id)) return false;
  const isOnStage = !!relay.stage && relay.stage !== 'hidden';
  const isKnownToBeOpen = relay.contributorSelfMuted === false && relay.remoteAudioMuted === false;
  return relay.webClient === true || !isOnStage || !isKnownToBeOpen;
};

export const isHeardOnlyAttendee = (relay: GuestRelay): boolean =>
  isAttendee(relay) &&
  relay.stage === 'hidden' &&
  (relay.webinarMicOpen === true || attendeeMicSlots.has(relay.id) || visibleAttendeeIds.has(relay.id));
