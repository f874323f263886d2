import {
  type GuestProfile,
  guestNameOf,
  isContributor,
  isRemoteCameraOff,
  partOf,
  type RelayRecord,
} from '../../remote';

export type ParticipantRole = 'host' | 'cohost' | 'speaker' | 'attendee';

/** Somebody who is in the room of a webinar, or waits to join. */
export type Participant = {
  id: string;
  name: string;
  pictureUrl: string | null;
  role: ParticipantRole;
  presence: 'in-room' | 'waiting' | 'blocked';
  isOnStage: boolean;
  /** A guest of Studio's own show, who is in the room without a part in the webinar. */
  isOnlyHeardByHost: boolean;
  /** The host has taken them off the picture. */
  isHidden: boolean;
  isMicOn: boolean;
  /** Their voice arrives here. */
  isHeard: boolean;
  isCameraOn: boolean;
  handRaisedAt: number | null;
  requestedAt: number | null;
  canShare: boolean;
  profile: GuestProfile | null;
  askedAgain: boolean;
  isSaving: boolean;
  /** Why the operator's last decision about them failed. */
  error: string;
};

const ROLE_ORDER: ParticipantRole[] = ['host', 'cohost', 'speaker', 'attendee'];

const timeOf = (value: unknown): number | null => {
  const time = typeof value === 'number' ? value : Date.parse(String(value ?? ''));
  return Number.isFinite(time) ? time : null;
};

const roleOf = (relay: RelayRecord): ParticipantRole => {
  if (relay.ownerDevice) return 'host';
  if (relay.webinarRole === 'cohost') return 'cohost';
  return relay.webinarRole === 'speaker' ? 'speaker' : 'attendee';
};

const presenceOf = ({ admissionStatus }: RelayRecord): Participant['presence'] => {
  if (admissionStatus === 'declined') return 'blocked';
  return admissionStatus === 'approved' ? 'in-room' : 'waiting';
};

const isPerson = (relay: RelayRecord): boolean =>
  isContributor(relay) &&
  Boolean(relay.contributionId) &&
  !relay.departed &&
  relay.status !== 'ended' &&
  relay.status !== 'error';

/** Whether they are in the room or wait to join. The operator's own phone does not count. */
export const isPresent = (relay: RelayRecord): boolean =>
  isPerson(relay) && !relay.ownerDevice && presenceOf(relay) !== 'blocked';

const participantOf = (relay: RelayRecord, isMutedHere: boolean): Participant | null => {
  if (!isPerson(relay)) return null;
  const role = roleOf(relay);
  const presence = presenceOf(relay);
  const name = guestNameOf(relay).trim() || 'Guest';
  const { webinarError, admissionError, removalError, audioControlError } = relay;
  return {
    id: relay.id,
    name: relay.ownerDevice ? `${name} (mobile)` : name,
    pictureUrl: relay.guestPictureUrl ?? null,
    role,
    presence,
    isOnStage: presence === 'in-room' && role !== 'attendee',
    isOnlyHeardByHost: partOf(relay, { system: 'varbinar', remoteProduction: null }) === 'waits',
    isHidden: relay.stage === 'hidden',
    isMicOn: !relay.remoteAudioMuted && !relay.contributorSelfMuted && !isMutedHere,
    isHeard: relay.isHeard === true,
    isCameraOn: !isRemoteCameraOff(relay, { nameOnly: true }),
    handRaisedAt: timeOf(relay.handRaisedAt),
    requestedAt: timeOf(relay.requestedAt),
    canShare: relay.webinarPermissions?.canShare === true,
    profile: relay.guestProfile ?? null,
    askedAgain: Number(relay.askedAgain) > 0,
    isSaving: relay.webinarSaving === true || relay.admissionStatusSaving === true,
    error: webinarError || admissionError || removalError || audioControlError || '',
  };
};

const known = new WeakMap<RelayRecord, { isMutedHere: boolean; person: Participant | null }>();
/** Returns the same object until something about them changes, so that only their row is drawn again. */
const personOf = (relay: RelayRecord, isMutedHere: boolean): Participant | null => {
  const before = known.get(relay);
  if (before?.isMutedHere === isMutedHere) return before.person;
  const person = participantOf(relay, isMutedHere);
  known.set(relay, { isMutedHere, person });
  return person;
};

const byRole = (a: Participant, b: Participant): number =>
  ROLE_ORDER.indexOf(a.role) - ROLE_ORDER.indexOf(b.role) || a.name.localeCompare(b.name);
/** In a large audience, people with an open microphone come first. Talking does not change the order. */
const byActivity = (a: Participant, b: Participant): number => Number(b.isMicOn) - Number(a.isMicOn) || byRole(a, b);

export const groupParticipants = (relays: readonly RelayRecord[], isMutedHere: (relay: RelayRecord) => boolean) => {
  const people = relays.flatMap((relay) => personOf(relay, isMutedHere(relay)) ?? []);
  const inRoom = people.filter(({ presence }) => presence === 'in-room');
  const audience = inRoom.filter(({ isOnStage }) => !isOnStage);
  const first = (a: number | null, b: number | null) => (a ?? Number.MAX_SAFE_INTEGER) - (b ?? Number.MAX_SAFE_INTEGER);
  return {
    /**
     * Does not include the host. A mute changes no places, or a second press would mute the next person.
     */
    onStage: inRoom.filter(({ isOnStage }) => isOnStage).sort(byRole),
    raisedHands: audience
      .filter(({ handRaisedAt }) => handRaisedAt !== null)
      .sort((a, b) => first(a.handRaisedAt, b.handRaisedAt)),
    attendees: audience.filter(({ handRaisedAt }) => handRaisedAt === null).sort(byActivity),
    waiting: people
      .filter(({ presence }) => presence === 'waiting')
      .sort((a, b) => first(a.requestedAt, b.requestedAt)),
    blocked: people.filter(({ presence }) => presence === 'blocked'),
    inRoomCount: inRoom.length + 1,
  };
};
export type PeopleGroups = ReturnType<typeof groupParticipants>;

/** For example "Raised 1:15 ago". */
export const raisedHandAgoText = (raisedAt: number, now = Date.now()): string => {
  const seconds = Math.max(0, Math.floor((now - raisedAt) / 1000));
  return `Raised ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')} ago`;
};
