/** What is kept of a production on the disk. Who is there at this moment is in `presence.ts`. */

export const ROOM_SWITCHES = [
  ...(['waitingRoom', 'joinMuted', 'attendeesCanUnmute', 'attendeesCanCamera'] as const),
  ...(['micsLocked', 'everyoneOnStage', 'audienceSeesVero'] as const),
] as const;
/** A production that has opened its doors to an audience, or is going to. */
export type WebinarRoom = Record<(typeof ROOM_SWITCHES)[number], boolean> & {
  state: 'rehearsal' | 'open' | 'closed';
  openedAt: string | null;
  /** The sign-in of the Studio that has opened the doors, while they are open. */
  openedBy?: string | undefined;
  /** Of one that was planned ahead. */
  scheduledFor: string | null;
  durationMinutes: number | null;
};

export type Production = {
  id: string;
  accountId: string;
  title: string;
  /** A phone that is live has one of its own, beside that of the account's Studios. */
  isFromPhone?: boolean;
  /** The broadcast that it belongs to; empty until there is one. */
  streamId: string;
  /** Guests see that the host cannot be heard. */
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
  /** Whoever joins by it is let in without being asked for, until the host has removed one of them. */
  autoApprove: boolean;
  /** The place of a guest who has lost the connection waits for that guest. */
  reserveSeats: boolean;
  maxUses: number;
  /** What those who come by it are in a webinar. */
  webinarRole?: WebinarRole;
  /** Of the Studio that has made it. */
  signInId?: string | undefined;
  createdAt: string;
  expiresAt: string;
  revokedAt: string | null;
  invitee: Invitee | null;
};

export type EndReason = 'left' | 'away' | 'host-gone' | 'declined' | 'revoked' | 'production-ended';

export type Contribution = {
  id: string;
  productionId: string;
  inviteId: string;
  userId: string;
  deviceId: string;
  /** The place is that of the program that joined last. */
  signInId?: string;
  label: string;
  sourceType: 'camera' | 'screen';
  client: string;
  createdAt: string;
  endReason: EndReason | null;
  endedAt?: string;
  admissionStatus: 'pending' | 'approved' | 'declined';
  autoApproved: boolean;
  /** How often this person was declined before. */
  askedAgain: number;
  declinedForGood: boolean;
  tallyState: 'idle' | 'preview' | 'program';
  /** What the host holds back. */
  controls: { audioMuted: boolean; videoMuted: boolean; revision: number };
  /** What the guest does. */
  videoMuted: boolean;
  mirrored: boolean;
  /** Their part in a webinar. A guest of the Studio has no role there until the host gives them one. */
  webinar?: {
    role?: WebinarRole | undefined;
    permissions: Record<'canUnmute' | 'canCamera' | 'canShare', boolean>;
    isMicOpen: boolean;
    /** By the host, and their program has not followed yet. */
    isMicClosed: boolean;
    handRaisedAt: string | null;
    shareRequestedAt: string | null;
    /** When the host has asked them for something. */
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
