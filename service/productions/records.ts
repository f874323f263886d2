/** The parts of a production that are saved. `presence.ts` knows who is there at this moment. */

export const ROOM_SWITCHES = [
  'waitingRoom',
  'joinMuted',
  'attendeesCanUnmute',
  'attendeesCanCamera',
  'micsLocked',
  'everyoneOnStage',
  'audienceSeesVero',
] as const;
/** The room of a webinar, whether it is open or still planned. */
export type WebinarRoom = Record<(typeof ROOM_SWITCHES)[number], boolean> & {
  state: 'rehearsal' | 'open' | 'closed';
  openedAt: string | null;
  /** The sign-in of the Studio that opened the doors; set while they are open. */
  openedBy?: string;
  /** When the host was last noted as being there. */
  hostSeenAt?: string;
  /** When a planned webinar begins. */
  scheduledFor: string | null;
  durationMinutes: number | null;
};

export type Production = {
  id: string;
  accountId: string;
  title: string;
  /** A phone that is live has its own production, beside that of the account's Studios. */
  isFromPhone?: boolean;
  /** The broadcast that it belongs to; empty until there is one. */
  streamId: string;
  /** Tells guests that the host cannot be heard. */
  hostMicMuted: boolean;
  endedAt: string | null;
  webinar?: WebinarRoom;
};

export type WebinarRole = 'attendee' | 'speaker' | 'cohost';

export type Invitee = {
  userId: string;
  response: 'pending' | 'accepted' | 'declined';
  respondBy: string;
  respondedAt: string | null;
  reason: string | null;
};

export type Invite = {
  id: string;
  productionId: string;
  code: string;
  name: string;
  requireVarNeloAuth: boolean;
  allowBackstageChat: boolean;
  role: 'guest' | 'manager';
  /** People who join by it are admitted automatically, until the host removes one of them. */
  autoApprove: boolean;
  /** Keeps the place of a guest who has lost the connection. */
  reserveSeats: boolean;
  maxUses: number;
  /** The role that people who join by it have in a webinar. */
  webinarRole?: WebinarRole;
  /** The sign-in of the Studio that created it. */
  signInId?: string;
  createdAt: string;
  expiresAt: string;
  revokedAt: string | null;
  invitee: Invitee | null;
  /** The sign-in that has accepted the invitation. Only this one may ask for the code again. */
  acceptedBy?: string;
};

export type EndReason = 'left' | 'away' | 'host-gone' | 'declined' | 'revoked' | 'production-ended';

export type Contribution = {
  id: string;
  productionId: string;
  inviteId: string;
  userId: string;
  deviceId: string;
  /** The sign-in of the program that joined last, which has the place. */
  signInId?: string;
  /**
   * The sign-in of the Studio in whose show they take part, or have taken part. While they wait at the door, they belong
   * to the one that made their link.
   */
  hostedBy?: string;
  label: string;
  sourceType: 'camera' | 'screen';
  client: string;
  createdAt: string;
  endReason: EndReason | null;
  endedAt?: string;
  /** When they came back after they had left. What the host wrote backstage before that was not for them. */
  backSince?: string;
  admissionStatus: 'pending' | 'approved' | 'declined';
  autoApproved: boolean;
  /** How often this person was declined before. */
  askedAgain: number;
  declinedForGood: boolean;
  tallyState: 'idle' | 'preview' | 'program';
  /** The host's decisions about this guest's microphone and camera. */
  controls: { audioMuted: boolean; videoMuted: boolean; revision: number };
  /** The guest's own settings. */
  videoMuted: boolean;
  mirrored: boolean;
  /** Their part in a webinar. A guest of the Studio has no role there until the host gives them one. */
  webinar?: {
    role?: WebinarRole;
    /** When the host brought them on stage. In a meeting, everybody is there without the host's decision. */
    onStageSince?: string;
    permissions: Record<'canUnmute' | 'canCamera' | 'canShare', boolean>;
    isMicOpen: boolean;
    /** The host has closed the microphone, and the guest's program has not followed yet. */
    isMicClosed: boolean;
    handRaisedAt: string | null;
    shareRequestedAt: string | null;
    /** When the host asked them to turn something on. */
    asked: { microphone?: string; camera?: string };
  };
};

export type Message = {
  id: string;
  productionId: string;
  body: string;
  createdAt: string;
  sender: { userId: string; role: 'owner' | 'contributor'; name: string; contributionId: string | null };
};
