/*
 * Types the exchange between a page and the service about productions: the room, its guests,
 * invitations, chat and questions. Arguments are built up from `Signed`, so each call may carry a
 * token, and `OfProduction`, `OfContribution` and `OfInvite` add the ids that say what the call is
 * about. Answers come as a `Result` and often bring the production along with the record
 * concerned. Apart from the `production` object, everything here is a type, so no field is checked
 * at run time by this code.
 */
import type { WhipIngest } from '../broadcast/stream';
import { call, event, type Namespace, type Result } from '../declaration';

/** What a page asks about the account's production, and what the service answers. Unnamed fields are passed through. */

type More = { [field: string]: unknown };
/** The page's token takes precedence over the host's. */
export type Signed = { token?: string };

/**
 * `WebinarRoom` reports this state and `configureWebinar` accepts it, in both places as an
 * optional field.
 */
export type WebinarState = 'open' | 'rehearsal' | 'closed';
/** The host's settings for everybody in the room. */
export type WebinarSwitches = {
  /**
   * These switches are part of both `WebinarRoom` and the arguments of `configureWebinar`, so a
   * switch added here appears in the answer and in the request.
   */
  waitingRoom?: boolean;
  joinMuted?: boolean;
  attendeesCanUnmute?: boolean;
  attendeesCanCamera?: boolean;
  micsLocked?: boolean;
  everyoneOnStage?: boolean;
  audienceSeesVero?: boolean;
};
/**
 * The index signature in `More` makes an undeclared field readable as `unknown`, while the
 * declared fields keep their own types.
 */
export type WebinarRoom = More &
  WebinarSwitches & {
    enabled?: boolean;
    state?: WebinarState;
    /**
     * May be missing, null or a string, so a comparison with `undefined` alone does not cover
     * every case.
     */
    openedAt?: string | null;
    /** The start time of a production that was planned ahead. */
    scheduledFor?: string | null;
    durationMinutes?: number | null;
  };
export type WebinarRole = 'attendee' | 'speaker' | 'cohost';
/**
 * Merged into the arguments of `setParticipantWebinar` beside the two ids. Every field is
 * optional, so one call can carry a single change, such as `{ lowerHand: true }`, or several
 * together.
 */
export type ParticipantChange = {
  role?: WebinarRole;
  canUnmute?: boolean;
  canCamera?: boolean;
  canShare?: boolean;
  lowerHand?: boolean;
  closeMic?: boolean;
  askMic?: boolean;
  askCamera?: boolean;
  answerShare?: boolean;
};

/**
 * `count` is a field of its own and is not computed here from `by`. `names` may be missing even
 * when `by` has entries.
 */
export type MessageReaction = { reaction: string; by: string[]; count: number; names?: string[] };
export type WebinarMessage = More & {
  id: string;
  createdAt?: string;
  /**
   * The sender object is required, but its user id, name, role and picture may each be missing.
   */
  sender: More & { userId?: string; name?: string; role?: string; pictureUrl?: string };
  body: string;
  reactions?: MessageReaction[];
};
/**
 * `setWebinarQuestionStatus` accepts all three values, so the types also allow an answered or
 * dismissed question to go back to 'open'.
 */
export type QuestionStatus = 'open' | 'answered' | 'dismissed';
export type WebinarQuestion = More & {
  id: string;
  asker: More & { name?: string };
  body: string;
  upvotes: number;
  status: QuestionStatus;
};
/**
 * An entry of `recent` in the answer of `listWebinarReactions`. The totals come separately in
 * `counts`, and neither says who reacted.
 */
export type RoomReaction = { reaction: string; at: string };
/**
 * Shared by `scheduleWebinar` and `updateWebinarSchedule`; only the second also requires a
 * `productionId`.
 */
type WebinarPlan = { title?: string; scheduledFor?: string; durationMinutes?: number };
export type WebinarLink = { code: string; universalLink: string; deepLink?: string };
/**
 * `link` can be null, so code that shows a planned webinar must manage without an address to
 * share.
 */
export type PlannedWebinar = { production: ProductionRecord; link: WebinarLink | null };
/**
 * Only `id` is required. Even after a successful call, the status, title and room need a check
 * before use.
 */
export type ProductionRecord = More & {
  id: string;
  status?: 'draft' | 'vero' | 'ended';
  title?: string;
  webinar?: WebinarRoom;
  /** False for a Studio that has the production open while another Studio of the same account leads it. */
  isLeading?: boolean;
  /** What the Studio that leads has reported last. */
  hostMicMuted?: boolean;
};

export type Authorization = { scheme?: string; token?: string };
/**
 * Mixed into `ContributionRecord` directly and, through `PreviewOffer`, into its `preview`,
 * `ingest` and `sharePreview`. The same address field can therefore occur in four places of one
 * record.
 */
type Preview = {
  whepPreviewUrl?: string;
  previewUrl?: string;
  playbackUrl?: string;
  authorization?: Authorization | null;
  streamKey?: string;
};
type PreviewOffer = Preview & { iceServers?: unknown[]; returnFeed?: More | null };

/**
 * `setContributionAdmission` takes only 'approved' or 'declined', so that call cannot return a
 * guest to 'pending'.
 */
export type AdmissionStatus = 'pending' | 'approved' | 'declined';
export type TallyState = 'idle' | 'preview' | 'program';

/** One guest, or one Studio, that publishes into a production. */
export type ContributionRecord = More &
  Preview & {
    id: string;
    productionId?: string;
    /** The invitation with which they joined. */
    inviteId?: string;
    userId?: string;
    label?: string;
    createdAt?: string;
    lastSeenAt?: string;
    sourceType?: 'camera' | 'screen' | 'obs';
    /**
     * Independent of `admissionStatus`: the types allow a contribution that is 'connecting' while
     * its admission is still 'pending', so one field does not tell the other.
     */
    status?: 'connecting' | 'vero' | 'muted' | 'disconnected' | 'revoked';
    admissionStatus?: AdmissionStatus;
    tallyState?: TallyState;
    remoteAudioMuted?: boolean;
    /**
     * Holds the same two fields that `setContributionControls` sends. The `videoMuted` further
     * down, directly on the record, is a separate field and may differ.
     */
    controls?: { audioMuted?: boolean; videoMuted?: boolean };
    autoApproved?: boolean;
    /** How often a declined guest has asked again. */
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
    webinarRole?: string | null;
    /**
     * Untyped, although `ParticipantChange` names switches such as `canUnmute`. A value read from
     * here is `unknown` and has to be narrowed first.
     */
    permissions?: More;
    handRaisedAt?: string | null;
    shareRequestedAt?: string | null;
    micOpen?: boolean;
  };

/** The person to whom an invitation was addressed. */
export type Invitee = {
  userId: string;
  response: 'pending' | 'accepted' | 'declined';
  /**
   * This field and the two after it must be present and use null for "no value", unlike the
   * optional fields of `ContributionRecord`.
   */
  respondBy: string | null;
  respondedAt: string | null;
  reason: string | null;
};
export type InviteRole = 'guest' | 'manager';
export type InviteStatus = 'active' | 'used' | 'expired' | 'revoked';
/** As in lists: without the code and the links, which the service returns only once. */
export type ListedInvite = {
  id: string;
  productionId: string;
  name: string;
  requireVarNeloAuth: boolean;
  allowBackstageChat: boolean;
  /**
   * Not to be confused with `webinarRole` below, which has other values and may be missing.
   */
  role: InviteRole;
  status: InviteStatus;
  expiresAt: string;
  maxUses: number;
  useCount: number;
  createdAt: string;
  revokedAt: string | null;
  invitee: Invitee | null;
  /** The role of people who join a webinar with this invitation. */
  webinarRole?: WebinarRole;
};
/** A new invitation, with its code and links. */
export type CreatedInvite = More &
  Partial<Omit<ListedInvite, 'id' | 'invitee'>> & {
    /**
     * `id` is taken out of the partial fields above so that it can be required here. `invitee` is
     * left out because `createInvite` returns it beside the invitation, with only a name and a
     * nickname.
     */
    id: string;
    code?: string;
    universalLink?: string;
    deepLink?: string;
  };

/**
 * Everything is optional, so `createInvite` needs no more than the production's id. The expiry is
 * given here as a number of minutes, whereas `ListedInvite` has it as a string in `expiresAt`.
 */
type InviteSettings = {
  expiresInMinutes?: number;
  maxUses?: number;
  name?: string;
  requireVarNeloAuth?: boolean;
  allowBackstageChat?: boolean;
  role?: InviteRole;
  webinarRole?: WebinarRole;
  reserveSeats?: boolean;
  autoApprove?: boolean;
  /** User name or e-mail address of the one account that is invited. */
  invitee?: string;
};

export type BackstageMessage = More & {
  id: string;
  productionId: string;
  /**
   * `sendBackstageMessage` takes this content as `text`, while `sendWebinarChat` takes its own as
   * `body`.
   */
  body: string;
  sender: More & { userId: string; role: 'owner' | 'contributor'; name: string };
  createdAt?: string;
};

/** A comment from a broadcast's audience, for the room of its production. */
export type VeroComment = {
  /**
   * `postVeroComments` takes a list of these and answers with one number, `stored`, which does not
   * say which comments it counts.
   */
  externalId: string;
  platform: string;
  type: 'comment' | 'gift' | 'reaction' | 'share';
  authorName: string;
  authorPictureUrl?: string;
  text: string;
  createdAt?: string;
};

/** Where the audience of a webinar gets its picture and sound. */
export type PicturePublish = { whipUrl?: string; authorization?: Authorization | null; iceServers?: unknown[] };

type OfProduction = Signed & { productionId: string };
/**
 * Requires both ids. The heartbeat and disconnect calls use `OwnContribution` instead, which names
 * the contribution alone.
 */
type OfContribution = OfProduction & { contributionId: string };
type OfInvite = OfProduction & { inviteId: string };
/**
 * Both ids are optional, so the compiler accepts a call with either one, with both or with
 * neither.
 */
type OfBackstage = Signed & { productionId?: string; contributionId?: string };
/**
 * Some answers use `Partial<WithProduction>`, for example that of `heartbeatContribution`. Their
 * callers must keep working when no production comes back.
 */
type WithProduction = { production: ProductionRecord };
type Contributed = WithProduction & { contribution: ContributionRecord };
/** How far the service has got with cutting off somebody's media. It retries a "pending" one. */
type Enforced = { enforcement?: { state?: string } };
type OwnContribution = Signed & { contributionId: string };

/**
 * Some members pass a name of their own because it differs from the member's: `listContributions`
 * uses 'production:contributions'. Renaming such a member does not change that string.
 * `sendWebinarPictureSent`, `setWebinarTalking` and `setHostMic` give no answer type and so get
 * the default of `call`.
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
          /**
           * The owner and the invitation may be missing from a successful answer, whereas `viewer`
           * and `supportedSources` are required.
           */
          owner?: { name?: string };
          invite?: More;
          viewer: { isOwner: boolean };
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
      Result<Partial<WithProduction> & { contribution: ContributionRecord }>
    >(),
    disconnectContribution: call<OwnContribution, Result<{ contribution: ContributionRecord }>>(),
    configureWebinar: call<OfProduction & WebinarSwitches & { state?: WebinarState }, Result<WithProduction>>(),
    setParticipantWebinar: call<
      OfContribution & ParticipantChange,
      Result<Partial<WithProduction> & { contribution: ContributionRecord }>
    >(),
    lowerWebinarHands: call<OfProduction, Result<{ lowered: number }>>(),
    postVeroComments: call<OfProduction & { comments: VeroComment[] }, Result<{ stored: number }>>(),
    listWebinarChat: call<OfProduction, Result<{ messages: WebinarMessage[]; page: More | null }>>(),
    sendWebinarChat: call<OfProduction & { body: string }, Result<{ message: WebinarMessage | null }>>(),
    listWebinarQuestions: call<OfProduction, Result<{ questions: WebinarQuestion[] }>>(),
    setWebinarQuestionStatus: call<
      OfProduction & { questionId: string; status: QuestionStatus },
      Result<{ question: WebinarQuestion | null }>
    >(),
    listWebinarReactions: call<OfProduction, Result<{ counts: Record<string, number>; recent: RoomReaction[] }>>(),
    scheduleWebinar: call<Signed & WebinarPlan, Result<PlannedWebinar>>(),
    listScheduledWebinars: call<Signed, Result<{ webinars: PlannedWebinar[] }>>(),
    updateWebinarSchedule: call<OfProduction & WebinarPlan, Result<PlannedWebinar>>(),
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
      OfProduction & { system?: 'studio' | 'varbinar'; isRecording?: boolean },
      Result<WithProduction & { contributions: ContributionRecord[]; picturePublish?: PicturePublish }>
    >('production:contributions'),
    sendWebinarPictureSent: call<OfProduction & { stats: More }>('production:webinar-picture-sent'),
    setWebinarTalking: call<OfProduction & { name?: string }>('production:webinar-talking'),
    setHostMic: call<OfProduction & { micMuted: boolean }>('production:host-mic'),
    reactToWebinarMessage: call<
      OfProduction & { messageId: string; reaction: string },
      Result<{ message: WebinarMessage | null }>
    >('production:react-webinar-message'),
    onJoinLink: event<string>(),
  },
} as const satisfies Namespace;
