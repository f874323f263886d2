/*
 * Declares the requests and answers of the `production` domain as types, and ties them to named
 * calls in one table. Requests grow from small parts: an optional token, then the production's id,
 * then the id of a contribution or an invitation. Somebody who joins passes an invitation code to
 * `resolveInvite` and `joinContribution`; the contribution that comes back has the id for the
 * heartbeat and the disconnect. The types vanish at run time, so they do not check what the
 * service sends.
 */
import { call, event, type Namespace, openCall, type Result } from './declaration';
import type { WhipIngest } from './stream';

/** What a page asks of the account's production, and what the service answers. Fields that are not named pass through. */

type More = { [field: string]: unknown };
/** The page's own token wins over the host's. */
export type Signed = { token?: string };

type WebinarRoom = More & { enabled?: boolean; state?: 'open' | 'rehearsal' | 'closed' };
/**
 * Only `id` is required. Code that reads the status or the webinar has to allow for a record
 * without them.
 */
export type ProductionRecord = More & {
  id: string;
  status?: 'draft' | 'vero' | 'ended';
  title?: string;
  webinar?: WebinarRoom;
  /** False for a Studio that has the production open beside another one of the same account. */
  isLeading?: boolean;
};

export type Authorization = { scheme?: string; token?: string };
/**
 * The contribution itself and its nested offers share these fields, so an address such as
 * `whepPreviewUrl` can stand on the record or inside `preview`, `ingest` or `sharePreview`.
 */
type Preview = {
  whepPreviewUrl?: string;
  previewUrl?: string;
  playbackUrl?: string;
  /**
   * Can be null as well as absent, so a test for `undefined` alone is not enough.
   */
  authorization?: Authorization | null;
  streamKey?: string;
};
type PreviewOffer = Preview & { iceServers?: unknown[]; returnFeed?: More | null };

/**
 * A record can have all three values, but `setContributionAdmission` accepts only the last two: no
 * call declared here sets somebody back to pending.
 */
export type AdmissionStatus = 'pending' | 'approved' | 'declined';
export type TallyState = 'idle' | 'preview' | 'program';

/** One guest, or one Studio, that publishes into a production. */
export type ContributionRecord = More &
  Preview & {
    /**
     * The calls about one contribution take this value as `contributionId`.
     */
    id: string;
    productionId?: string;
    /** The invitation by which they came. */
    inviteId?: string;
    userId?: string;
    label?: string;
    createdAt?: string;
    sourceType?: 'camera' | 'screen' | 'obs';
    /**
     * Separate from `admissionStatus`: the types allow a contribution to be `connecting` and
     * `pending` at the same time.
     */
    status?: 'connecting' | 'vero' | 'muted' | 'disconnected' | 'revoked';
    admissionStatus?: AdmissionStatus;
    tallyState?: TallyState;
    remoteAudioMuted?: boolean;
    /**
     * Has the same two names that `setContributionControls` takes. The record also has a
     * `videoMuted` of its own, and the types do not tie the two together.
     */
    controls?: { audioMuted?: boolean; videoMuted?: boolean };
    autoApproved?: boolean;
    /** How often somebody who was declined has asked again. */
    askedAgain?: number;
    videoMuted?: boolean;
    mirrored?: boolean;
    contributorPictureUrl?: string;
    contributorProfile?: More | null;
    webClient?: boolean;
    ownerDevice?: boolean;
    preview?: PreviewOffer;
    ingest?: PreviewOffer;
    sharing?: boolean;
    sharePreview?: PreviewOffer;
    webinarRole?: string;
    permissions?: More;
    handRaisedAt?: string;
    shareRequestedAt?: string;
    micOpen?: boolean;
  };

/** The person to whom an invitation was addressed. */
export type Invitee = {
  /**
   * No field of an invitee is optional. A missing date or reason is null, so comparing it with
   * `undefined` finds nothing.
   */
  userId: string;
  response: 'pending' | 'accepted' | 'declined';
  respondBy: string | null;
  respondedAt: string | null;
  reason: string | null;
};
export type InviteRole = 'guest' | 'manager';
export type InviteStatus = 'active' | 'used' | 'expired' | 'revoked';
/** As lists have it: without the code and the links, which the service gives only once. */
export type ListedInvite = {
  id: string;
  productionId: string;
  name: string;
  requireVarNeloAuth: boolean;
  allowBackstageChat: boolean;
  role: InviteRole;
  status: InviteStatus;
  expiresAt: string;
  maxUses: number;
  useCount: number;
  createdAt: string;
  revokedAt: string | null;
  invitee: Invitee | null;
};
/** As it is when it has just been made. */
export type CreatedInvite = More &
  Partial<Omit<ListedInvite, 'id' | 'invitee'>> & {
    id: string;
    /**
     * Has to be taken from this answer, because `ListedInvite` has no such field. Joining needs a
     * code, whereas `revokeInvite` needs the `id`.
     */
    code?: string;
    universalLink?: string;
    deepLink?: string;
  };

type InviteSettings = {
  /**
   * A span of time, while the invitation that comes back has a moment, `expiresAt`.
   */
  expiresInMinutes?: number;
  maxUses?: number;
  name?: string;
  requireVarNeloAuth?: boolean;
  allowBackstageChat?: boolean;
  role?: InviteRole;
  webinarRole?: string;
  reserveSeats?: boolean;
  autoApprove?: boolean;
  /** User name or e-mail address of the one account that is invited. */
  invitee?: string;
};

/**
 * The index signature in `More` lets unnamed fields through as `unknown`, so they have to be
 * narrowed before use. The named fields keep their own types.
 */
export type BackstageMessage = More & {
  id: string;
  productionId: string;
  body: string;
  /**
   * These roles are not those of `InviteRole`: a guest and a manager have no separate values here.
   */
  sender: More & { userId: string; role: 'owner' | 'contributor'; name: string };
  createdAt?: string;
};

/** What the audience of a broadcast says, for the room of its production. */
export type VeroComment = {
  /**
   * Without `More`, an object literal with an additional field does not compile here.
   */
  externalId: string;
  platform: string;
  type: 'comment' | 'gift' | 'reaction' | 'share';
  authorName: string;
  authorPictureUrl?: string;
  text: string;
  createdAt?: string;
};

type OfProduction = Signed & { productionId: string };
/**
 * Needs both ids, unlike `OwnContribution`, which names the contribution alone.
 */
type OfContribution = OfProduction & { contributionId: string };
type OfInvite = OfProduction & { inviteId: string };
/**
 * Both ids are optional, and the backstage answers have a partial `WithProduction` to match: a
 * caller cannot count on getting a production back.
 */
type OfBackstage = Signed & { productionId?: string; contributionId?: string };
type WithProduction = { production: ProductionRecord };
/**
 * A change to one contribution also returns the production's record, so a caller can update both
 * from one answer.
 */
type Contributed = WithProduction & { contribution: ContributionRecord };
/** What the service reports of cutting off somebody's media; "pending" is tried again there. */
type Enforced = { enforcement?: { state?: string } };
type OwnContribution = Signed & { contributionId: string };

/**
 * `satisfies` checks the table against `Namespace` without widening it, so each member keeps its
 * own request and answer types. Members made with `openCall` state no types here.
 */
export const production = {
  domain: 'production',
  members: {
    create: call<Signed & { title?: string; streamId?: string }, Result<WithProduction>>(),
    end: call<OfProduction, Result<WithProduction & Enforced & { terminatedContributions: number }>>(),
    createInvite: call<
      OfProduction & InviteSettings,
      Result<WithProduction & { invite: CreatedInvite; invitee?: { name?: string; nickname?: string } }>
    >(),
    resolveInvite: call<
      Signed & { inviteCode: string },
      Result<
        WithProduction & {
          owner?: { name?: string };
          invite?: More;
          viewer: { isOwner: boolean };
          /**
           * Plain texts, while `joinContribution` accepts only "camera" or "screen". A value from
           * this list must be narrowed before it is passed on.
           */
          supportedSources: string[];
        }
      >
    >(),
    joinContribution: call<
      Signed & { inviteCode: string; sourceType: 'camera' | 'screen'; label?: string; deviceId?: string },
      Result<Contributed & { ingest: WhipIngest }>
    >(),
    heartbeatContribution: call<
      OwnContribution & { status?: string; metrics?: More },
      Result<{ contribution: ContributionRecord }>
    >(),
    disconnectContribution: call<OwnContribution, Result<{ contribution: ContributionRecord }>>(),
    configureWebinar: openCall(),
    setParticipantWebinar: openCall(),
    lowerWebinarHands: openCall(),
    postVeroComments: call<OfProduction & { comments: VeroComment[] }, Result<{ stored: number }>>(),
    listWebinarChat: openCall(),
    sendWebinarChat: openCall(),
    listWebinarQuestions: openCall(),
    setWebinarQuestionStatus: openCall(),
    listWebinarReactions: openCall(),
    scheduleWebinar: openCall(),
    listScheduledWebinars: openCall(),
    updateWebinarSchedule: openCall(),
    listInvites: call<OfProduction, Result<WithProduction & { invites: ListedInvite[] }>>(),
    revokeInvite: call<OfInvite, Result<WithProduction & { invite: ListedInvite }>>(),
    setContributionAdmission: call<
      OfContribution & { status: 'approved' | 'declined'; declineFor?: 'webinar' },
      Result<Contributed>
    >(),
    setContributionTally: call<OfContribution & { tallyState: TallyState }, Result<Contributed>>(),
    setContributionControls: call<
      OfContribution & { audioMuted?: boolean; videoMuted?: boolean },
      Result<Contributed & Enforced>
    >(),
    revokeContribution: call<OfContribution, Result<Contributed>>(),
    listBackstageMessages: call<
      OfBackstage & { limit?: number },
      Result<Partial<WithProduction> & { messages: BackstageMessage[]; page?: More }>
    >(),
    sendBackstageMessage: call<
      OfBackstage & { text: string },
      Result<Partial<WithProduction> & { message: BackstageMessage }>
    >(),
    listContributions: call<
      OfProduction & { system?: 'studio' | 'varbinar' },
      Result<WithProduction & { contributions: ContributionRecord[]; picturePublish?: More }>
    >('production:contributions'),
    sendWebinarPictureSent: openCall('production:webinar-picture-sent'),
    setWebinarTalking: openCall('production:webinar-talking'),
    setHostMic: call<OfProduction & { micMuted: boolean }>('production:host-mic'),
    reactToWebinarMessage: openCall('production:react-webinar-message'),
    onJoinLink: event<string>(),
  },
} as const satisfies Namespace;
