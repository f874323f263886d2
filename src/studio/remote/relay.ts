import type { AdmissionStatus, Authorization, TallyState } from '../../../bridge/guests/production';

/** What a guest's own decision or the operator's has led to, and what is on its way to the service. */
type Decisions = {
  admissionStatus?: AdmissionStatus;
  admissionStatusSaving?: boolean;
  admissionError?: string;
  removalError?: string;
  /** When the service confirmed it. A list that was asked for before knows less. */
  admissionConfirmedAt?: number;
  /** Held by the server, at the operator's request. */
  remoteVideoMuted?: boolean;
  remoteAudioMuted?: boolean;
  /** Not drawn here, whatever the server has made of the operator's wish. */
  isCameraHeld?: boolean;
  audioControlSaving?: boolean;
  audioControlError?: string;
  audioControlConfirmedAt?: number;
  stage?: string;
  enabled?: boolean;
  tallyState?: TallyState;
  tallyStatus?: 'idle' | 'saving' | 'error';
  tallyPendingStage?: string;
  tallyError?: string;
  tallyConfirmedAt?: number;
};

/** What the operator decides about somebody's part in a webinar. */
type Part = {
  webinarRole?: string | null;
  webinarPermissions?: Record<'canUnmute' | 'canCamera' | 'canShare', boolean> | null;
  handRaisedAt?: string | null;
  shareRequestedAt?: string | null;
  webinarSaving?: boolean;
  webinarError?: string;
  webinarConfirmedAt?: number;
};

/** An invitation that waits for its guests. */
type Slot = {
  inviteId?: string;
  inviteName?: string;
  /** The one person whom it was made for. */
  inviteeName?: string;
  inviteRequiresAuth?: boolean;
  inviteAllowsBackstage?: boolean;
  inviteRole?: string;
  inviteWebinarRole?: string;
  inviteStatus?: string;
  inviteExpiresAt?: string;
  inviteMaxUses?: number;
  inviteUseCount?: number;
  inviteUrl?: string;
  webUrl?: string;
  appLink?: string;
};

type Preview = {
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
  returnFeed?: Record<string, unknown> | null;
  subscribeStatus?: string;
  subscribeError?: string;
};

/** An input for an outside encoder. */
type EncoderInput = {
  streamId?: string;
  /** Ends in a slash: the stream key follows. */
  ingestServerUrl?: string;
  keyVersion?: number;
  inputReady?: boolean;
  inputStatus?: string;
  /** The operator has added it to the production. */
  activated?: boolean;
  /** The operator looks at what comes, whether or not it has been added. */
  isWatched?: boolean;
};

/** What attendees and hosts of a webinar may read about a guest. */
export type GuestProfile = { bio: string; linkedinUrl: string; websiteUrl: string };

/** A guest, an invitation or an outside encoder, as far as the Studio decides by it. */
export type GuestRelay = Decisions &
  Part &
  Slot &
  Preview &
  EncoderInput & {
    id: string;
    sourceType?: 'multi-device' | 'mobile-device' | 'external-rtmp' | 'desktop-rtmp';
    contributionSourceType?: string;
    viewerLabel?: string;
    name?: string;
    guestName?: string;
    audioChannelName?: string;
    productionId?: string;
    contributionId?: string;
    /** Begins with "invite:" for an invitation, with "share:" for the screen that a guest shares. */
    slotId?: string;
    status?: string;
    departed?: boolean;
    /** When the Studio itself has added it: an older list does not know it yet. */
    addedAt?: number;
    requestedAt?: string | null;
    autoApproved?: boolean;
    /** How often somebody who was declined has asked again. */
    askedAgain?: number;
    /** The operator's own phone. */
    ownerDevice?: boolean;
    contributorUserId?: string | null;
    guestPictureUrl?: string | null;
    guestProfile?: GuestProfile | null;
    /** Set by the guest. */
    contributorVideoMuted?: boolean;
    contributorSelfMuted?: boolean;
    contributorMirrored?: boolean;
    /** Of the picture that arrives. */
    videoWidth?: number;
    videoHeight?: number;
    /** Their sound arrives here, whatever the service has heard of them. */
    isHeard?: boolean;
    videoFlowing?: boolean;
    videoFlowingAt?: number;
    /** Nothing has come for so long that their camera counts as off. */
    isPictureLost?: boolean;
    /** Whether this guest's program stops sending pictures when the camera is turned off. */
    pausesPictureWhenOff?: boolean;
    /** The guest has joined from a browser. */
    webClient?: boolean;
    webinarMicOpen?: boolean;
    /** Still heard for a while after their microphone has closed: most go on in a moment. */
    hasMicSlot?: boolean;
    /** Seen on the stage for as long as the host keeps them there, whatever their part is. */
    isInSpotlight?: boolean;
  };
/** As the list of relays holds them. */
export type RelayRecord = GuestRelay & { name: string; status: string; stage: string };

const INVITE_SLOT = 'invite:';
const SHARED_SCREEN = 'share:';
export const inviteSlotId = (inviteId: string): string => INVITE_SLOT + inviteId;
export const shareSlotId = (contributionId: string): string => SHARED_SCREEN + contributionId;
/** Guests know their invitation too, so only its own place tells one from them. */
export const isInviteSlot = ({ slotId = '' }: GuestRelay): boolean => slotId.startsWith(INVITE_SLOT);
/** It still lets somebody in. */
export const isOpenInvite = (relay: GuestRelay): boolean => {
  const { inviteStatus = 'active', inviteMaxUses = 0, inviteUseCount = 0 } = relay;
  return isInviteSlot(relay) && inviteStatus === 'active' && (inviteMaxUses <= 0 || inviteUseCount < inviteMaxUses);
};
export const isSharedScreen = ({ slotId = '' }: GuestRelay): boolean => slotId.startsWith(SHARED_SCREEN);

export const isRtmpInput = ({ sourceType }: GuestRelay): boolean =>
  sourceType === 'external-rtmp' || sourceType === 'desktop-rtmp';
/** There is one. */
export const findRtmpInput = <Relay extends GuestRelay>(relays: readonly Relay[]): Relay | undefined =>
  relays.find(isRtmpInput);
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

/** Why a contribution cannot be looked at yet, or any more. */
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

/** Where a relay's media are, when they do not come over WebRTC. */
export const streamAddressOf = (relay: GuestRelay): string => {
  const { whepPreviewUrl, authorization, previewUrl, playbackUrl } = relay;
  const address = previewUrl?.trim() || playbackUrl?.trim() || '';
  const comesByWebrtc = !isRtmpInput(relay) && Boolean(whepPreviewUrl && authorization?.token);
  return comesByWebrtc || address === whepPreviewUrl ? '' : address;
};

export const isRemotePreviewReady = (relay: GuestRelay): boolean => remotePreviewStatusText(relay) === null;

export const obsRelayStatus = (text: string, isReady: boolean): 'receiving' | 'error' | 'offline' | 'waiting' => {
  const status = text.toLowerCase();
  if (isReady || ['vero', 'receiving', 'connected'].includes(status)) return 'receiving';
  if (/fail|error/.test(status)) return 'error';
  return /offline|ended|disconnect/.test(status) ? 'offline' : 'waiting';
};

/** A patch that names the error without a value clears it. */
export const mergeSubscribeError = (current: string | undefined, patch: Pick<GuestRelay, 'subscribeError'>) =>
  'subscribeError' in patch ? patch.subscribeError : current;
