/** A guest or an outside encoder, as far as the Studio decides by it. */
export type GuestRelay = {
  id: string;
  sourceType?: 'multi-device' | 'mobile-device' | 'external-rtmp' | 'desktop-rtmp';
  name?: string;
  guestName?: string;
  audioChannelName?: string;
  contributionId?: string;
  /** Begins with "invite:" while nobody has taken the invitation. */
  slotId?: string;
  status?: string;
  admissionStatus?: 'pending' | 'approved' | 'declined';
  departed?: boolean;
  /** The operator's own phone. */
  ownerDevice?: boolean;
  contributorUserId?: string;
  inviteId?: string;
  inviteUrl?: string;
  webUrl?: string;
  stage?: string;
  enabled?: boolean;
  /** An RTMP input that is switched on. */
  activated?: boolean;
  /** Held by the server, at the operator's request. */
  remoteVideoMuted?: boolean;
  remoteAudioMuted?: boolean;
  /** Set by the guest. */
  contributorVideoMuted?: boolean;
  contributorSelfMuted?: boolean;
  videoFlowing?: boolean;
  videoFlowingAt?: number;
  /** Whether this guest's program stops sending pictures when the camera is turned off. */
  pausesPictureWhenOff?: boolean;
  /** The guest has joined from a browser. */
  webClient?: boolean;
  webinarRole?: string;
  webinarMicOpen?: boolean;
  subscribeError?: string;
  whepPreviewUrl?: string;
  previewUrl?: string;
  playbackUrl?: string;
  flvUrl?: string;
  httpFlvUrl?: string;
  playerUrl?: string;
  preview?: { url?: string; flvUrl?: string };
  authorization?: { token?: string } | null;
};

export const isRtmpInput = ({ sourceType }: GuestRelay): boolean =>
  sourceType === 'external-rtmp' || sourceType === 'desktop-rtmp';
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
const remotePreviewStatusText = (relay: GuestRelay): string | null => {
  if (!relay.contributionId) return null;
  if (relay.status === 'offline') return 'Contributor is disconnected. Refresh after they rejoin.';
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
