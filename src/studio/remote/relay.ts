import type { AdmissionStatus, Authorization, TallyState, WebinarRole } from '../../../bridge/guests/production';

/** The fields of every relay. */
type Shared = {
  id: string;
  viewerLabel?: string;
  name?: string;
  guestName?: string;
  status?: string;
  stage?: string;
  enabled?: boolean;
  productionId?: string;
  /** The invitation itself, or the one by which a guest has come. */
  inviteId?: string;
  /** Begins with "invite:" for an invitation, with "share:" for the screen that a guest shares. */
  slotId?: string;
  /** When Studio added the relay itself. Lists that were requested earlier do not have it. */
  addedAt?: number;
};

/** The picture and sound that Studio receives from a guest or an encoder. */
type Received = {
  audioChannelName?: string;
  streamKey?: string;
  whepPreviewUrl?: string;
  previewUrl?: string;
  playbackUrl?: string;
  flvUrl?: string;
  httpFlvUrl?: string;
  playerUrl?: string;
  preview?: { url?: string; flvUrl?: string };
  authorization?: Authorization | null;
  iceServers?: unknown[];
  subscribeStatus?: string;
  subscribeError?: string;
  /** The size of the picture that arrives. */
  videoWidth?: number;
  videoHeight?: number;
};

/** The operator's decisions about a guest, with those that are still being sent to the service. */
type Decisions = {
  admissionStatus?: AdmissionStatus;
  admissionStatusSaving?: boolean;
  admissionError?: string;
  removalError?: string;
  /** When the service confirmed the decision. Lists that were requested earlier are older. */
  admissionConfirmedAt?: number;
  /** This Studio has let them in, and not another one of the account. */
  isLetInHere?: boolean;
  /** The server holds the picture or the sound back, because the operator asked for it. */
  remoteVideoMuted?: boolean;
  remoteAudioMuted?: boolean;
  /** Studio does not draw the picture, even if the server has not held it back yet. */
  isCameraHeld?: boolean;
  audioControlSaving?: boolean;
  audioControlError?: string;
  audioControlConfirmedAt?: number;
  tallyState?: TallyState;
  tallyStatus?: 'idle' | 'saving' | 'error';
  tallyPendingStage?: string;
  tallyError?: string;
  tallyConfirmedAt?: number;
};

/** A guest's role in a webinar. */
type WebinarPart = {
  webinarRole?: string | null;
  webinarPermissions?: Record<'canUnmute' | 'canCamera' | 'canShare', boolean> | null;
  handRaisedAt?: string | null;
  shareRequestedAt?: string | null;
  webinarSaving?: boolean;
  webinarError?: string;
  webinarConfirmedAt?: number;
  webinarMicOpen?: boolean;
  /** An attendee whose sound is still received for a while after they have closed their microphone. */
  hasMicSlot?: boolean;
  /** The host has put this attendee in the spotlight, so they are on the stage. */
  isInSpotlight?: boolean;
};

/** The profile that everybody in a webinar can read. */
export type GuestProfile = { bio: string; linkedinUrl: string; websiteUrl: string };

type OfGuest = Decisions &
  WebinarPart & {
    contributionId?: string;
    contributionSourceType?: string;
    departed?: boolean;
    /** For a guest whose network has dropped: when the service heard from them last, by the clock of this computer. */
    lastSeenAt?: number;
    requestedAt?: string | null;
    autoApproved?: boolean;
    /** How often somebody who was declined has asked again. */
    askedAgain?: number;
    /** The operator's own phone. */
    ownerDevice?: boolean;
    /** The guest has joined from a browser. */
    webClient?: boolean;
    contributorUserId?: string | null;
    guestPictureUrl?: string | null;
    guestProfile?: GuestProfile | null;
    /** The guest's own settings. */
    contributorVideoMuted?: boolean;
    contributorSelfMuted?: boolean;
    contributorMirrored?: boolean;
    /** Their sound arrives here, even if the service reports them as disconnected. */
    isHeard?: boolean;
    videoFlowing?: boolean;
    videoFlowingAt?: number;
    /** No picture has arrived for so long that their camera counts as off. */
    isPictureLost?: boolean;
    /** Whether this guest's app stops sending pictures when the camera is turned off. */
    pausesPictureWhenOff?: boolean;
    /** The address to which Studio sends the show for this guest. */
    returnFeed?: Record<string, unknown> | null;
  };

type OfInvitation = {
  inviteName?: string;
  /** The person for whom it was made, if it is not for anybody with the link. */
  inviteeName?: string;
  inviteRequiresAuth?: boolean;
  inviteAllowsBackstage?: boolean;
  inviteRole?: string;
  inviteWebinarRole?: WebinarRole;
  inviteStatus?: string;
  inviteExpiresAt?: string;
  inviteMaxUses?: number;
  inviteUseCount?: number;
  inviteUrl?: string;
  webUrl?: string;
  appLink?: string;
};

type OfEncoder = {
  streamId?: string;
  /** Ends in a slash, so that the stream key can be appended. */
  ingestServerUrl?: string;
  keyVersion?: number;
  inputReady?: boolean;
  inputStatus?: string;
  /** The operator has added it to the production. */
  activated?: boolean;
  /** The dialog of the input is open, so its picture is received even if it has not been added. */
  isWatched?: boolean;
};

/** Fields that a kind of relay never has. Declaring them lets a rule for all relays read them. */
type Without<Fields> = { [Field in keyof Fields]?: undefined };

type Guest = Shared & Received & OfGuest & Without<OfInvitation & OfEncoder> & GuestSource;
/** "multi-device" marks a placeholder that no guest uses. */
type GuestSource = { sourceType?: 'mobile-device' | 'multi-device' };
type Invitation = Shared & OfInvitation & Without<Received & OfGuest & OfEncoder> & { sourceType?: 'mobile-device' };
type Encoder = Shared & Received & OfEncoder & Without<OfGuest & OfInvitation> & EncoderSource;
type EncoderSource = { sourceType: 'external-rtmp' | 'desktop-rtmp' };

/** A guest, an invitation, or the input for an encoder. `isInviteSlot` and `isRtmpInput` tell them apart. */
export type GuestRelay = Guest | Invitation | Encoder;

type Listed = { name: string; status: string; stage: string };
export type GuestRecord = Guest & Listed;
export type InvitationRecord = Invitation & Listed;
export type EncoderRecord = Encoder & Listed;
/** A relay in `state.relays`. */
export type RelayRecord = GuestRecord | InvitationRecord | EncoderRecord;

/** The relay with some fields changed. They must be fields of its own kind. */
export const withFields = <Relay extends GuestRelay>(relay: Relay, fields: Partial<GuestRelay>): Relay => ({
  ...relay,
  ...fields,
});

/** The name under which the operator knows a guest, or an empty text. */
export const guestNameOf = ({ guestName, name }: Pick<GuestRelay, 'guestName' | 'name'>): string =>
  guestName || name || '';

const INVITE_SLOT = 'invite:';
const SHARED_SCREEN = 'share:';
export const inviteSlotId = (inviteId: string): string => INVITE_SLOT + inviteId;
export const shareSlotId = (contributionId: string): string => SHARED_SCREEN + contributionId;
/** Do not use `inviteId` for this: guests have it, too. */
export const isInviteSlot = (relay: GuestRelay): relay is Invitation => relay.slotId?.startsWith(INVITE_SLOT) === true;
/** Somebody who joins with several devices may have given each a link of its own. Not every service names the links. */
export const mayHaveSameLink = (one: { inviteId?: string }, other: { inviteId?: string }): boolean =>
  !one.inviteId || !other.inviteId || one.inviteId === other.inviteId;
/** Everybody who was invited by it is here. It works again when one of them leaves. */
export const isFullInvite = ({ inviteStatus }: GuestRelay): boolean => inviteStatus === 'used';
/** Whether somebody can still join by it, now or after another guest has left. */
export const isOpenInvite = (relay: GuestRelay): relay is Invitation =>
  isInviteSlot(relay) && ((relay.inviteStatus ?? 'active') === 'active' || isFullInvite(relay));
/** Leaves out the link of a webinar, which the webinar's own panel shows. */
export const isOpenLink = (relay: RelayRecord): relay is InvitationRecord =>
  isOpenInvite(relay) && !relay.inviteWebinarRole;
const OF_SCREEN = ':share';
/** The id of a guest's relay or channel, for the screen that they share. */
export const shareRelayId = (id: string): string => id + OF_SCREEN;
/** The guest's own id. Any other id stays as it is. */
export const sharerIdOf = (id: string): string => (id.endsWith(OF_SCREEN) ? id.slice(0, -OF_SCREEN.length) : id);
/** For a layer whose relay may be gone. */
export const isScreenRelayId = (relayId: string): boolean => relayId.endsWith(OF_SCREEN);
export const isSharedScreen = ({ slotId = '' }: GuestRelay): boolean => slotId.startsWith(SHARED_SCREEN);

export const isRtmpInput = (relay: GuestRelay): relay is Encoder =>
  relay.sourceType === 'external-rtmp' || relay.sourceType === 'desktop-rtmp';
/** The same after every start, so that the layers in the scenes show the encoder again. */
export const RTMP_INPUT_ID = 'rtmp-input';
/** There is at most one. */
export const findRtmpInput = (relays: readonly RelayRecord[]): EncoderRecord | undefined =>
  relays.find((relay): relay is EncoderRecord => isRtmpInput(relay));
export const rtmpInputStatusText = ({ inputReady, inputStatus }: GuestRelay): string => {
  if (inputReady) return 'Input detected';
  if (inputStatus === 'failed') return 'Input failed';
  return inputStatus === 'offline' ? 'Input offline' : 'Waiting for video/audio input';
};
export const isContributor = ({ sourceType }: GuestRelay): boolean => sourceType === 'mobile-device';
export const hasEnded = ({ status }: GuestRelay): boolean => status === 'ended' || status === 'error';

export const isAdmitted = ({ admissionStatus = 'approved' }: GuestRelay): boolean => admissionStatus === 'approved';

export const isGuestGone = (relay: GuestRelay): boolean =>
  isContributor(relay) && (relay.admissionStatus === 'declined' || hasEnded(relay) || relay.departed === true);

export const relayStageLabel = (stage: string | undefined): string => {
  if (stage === 'program') return 'Vero';
  return stage === 'preview' ? 'Preview' : 'Hidden';
};

/** Why a guest's picture cannot be received, or `null` if it can. */
export const remotePreviewStatusText = (relay: GuestRelay): string | null => {
  if (!relay.contributionId) return null;
  if (relay.status === 'offline') return 'This guest is disconnected. Refresh after they rejoin.';
  if (relay.status === 'ended') return 'Contribution was revoked or ended.';
  const { whepPreviewUrl, previewUrl, playbackUrl, flvUrl, httpFlvUrl, playerUrl, preview } = relay;
  const addresses = [
    whepPreviewUrl,
    previewUrl,
    playbackUrl,
    flvUrl,
    httpFlvUrl,
    playerUrl,
    preview?.url,
    preview?.flvUrl,
  ];
  if (!addresses.some(Boolean)) return 'Waiting for the preview.';
  return whepPreviewUrl && !relay.authorization?.token ? 'Waiting for the guest preview.' : null;
};

/** The address of a relay's stream, or an empty text if it comes over WebRTC. */
export const streamAddressOf = (relay: GuestRelay): string => {
  const { whepPreviewUrl, authorization, previewUrl, playbackUrl } = relay;
  const address = previewUrl?.trim() || playbackUrl?.trim() || '';
  const comesByWebrtc = !isRtmpInput(relay) && Boolean(whepPreviewUrl && authorization?.token);
  return comesByWebrtc || address === whepPreviewUrl ? '' : address;
};

export const isRemotePreviewReady = (relay: GuestRelay): boolean => remotePreviewStatusText(relay) === null;
