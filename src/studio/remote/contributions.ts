import type { ContributionRecord, ProductionRecord } from '../../../bridge/guests/production';
import { trimmedText } from '../../../bridge/reading';
import { isPictureOfTheWeb } from '../../strangersPictures';
import { type GuestProfile, type GuestRecord, type RelayRecord, shareRelayId, shareSlotId } from './relay';

const STATUS_WORDS: Record<string, string> = {
  vero: 'receiving',
  connecting: 'connected',
  muted: 'ready',
  disconnected: 'offline',
  revoked: 'ended',
};
const ACTIVE = ['connecting', 'vero', 'muted'];
const WEBINAR_ROLES = ['attendee', 'speaker', 'cohost'];
const LONGEST_BIO = 160;

const GUEST = 'production:';
export const contributionRelayId = (contributionId: string): string => GUEST + contributionId;
/** For a guest whose relay is gone. */
export const contributionIdOf = (relayId: string): string => relayId.slice(GUEST.length);

const textOrNull = (value: unknown): string | null => trimmedText(value) || null;

/** Reads an address that a stranger has entered and that Studio will show or open. Empty unless it is allowed. */
const addressOf = (value: unknown, isAllowed: (address: URL) => boolean): string => {
  const text = trimmedText(value);
  const address = text ? URL.parse(text) : null;
  return address && isAllowed(address) ? address.href : '';
};
const isOfTheWeb = ({ protocol, username, password }: URL) => /^https?:$/.test(protocol) && !username && !password;

const readProfile = (given: ContributionRecord['contributorProfile']): GuestProfile | null => {
  const profile = {
    bio: [...trimmedText(given?.bio)].slice(0, LONGEST_BIO).join(''),
    linkedinUrl: addressOf(
      given?.linkedinUrl,
      (address) => isOfTheWeb(address) && /(^|\.)linkedin\.com$/.test(address.hostname),
    ),
    websiteUrl: addressOf(given?.websiteUrl, isOfTheWeb),
  };
  return Object.values(profile).some(Boolean) ? profile : null;
};

/** The origin for previews and return feeds, without the path of the server's address. Empty if there is no address. */
export const mediaOriginOf = (serverAddress: string): string => URL.parse(serverAddress.trim())?.origin ?? '';

/** `whep` plays a guest, `whip` takes the picture and sound that are sent to them. */
const mediaAddressOf = (origin: string, kind: 'whep' | 'whip', stream: string): string =>
  origin && `${origin}/webrtc/${kind}/?app=vero&stream=${encodeURIComponent(stream)}`;

/** Made from the id, not the name: two guests may have the same name, or that of another channel. */
const channelNameOf = (contributionId: string): string => `guest:${contributionId}`;

/** Makes a relay from the service's record of a guest. `index` numbers guests without a name. */
export const contributionToRelay = (
  contribution: ContributionRecord,
  production: ProductionRecord,
  mediaOrigin: string,
  index = 0,
): GuestRecord => {
  const { id, status = '', sourceType = 'camera', controls, permissions } = contribution;
  const preview = contribution.preview ?? {};
  const ingest = contribution.ingest ?? {};
  const sources = [contribution, preview, ingest];
  const productionId = contribution.productionId || production.id;
  const first = (field: 'streamKey' | 'whepPreviewUrl' | 'previewUrl' | 'playbackUrl') =>
    sources.map((source) => trimmedText(source[field])).find(Boolean) ?? '';

  const streamKey = first('streamKey') || `${productionId}_${id}_${sourceType}`;
  const whepPreviewUrl = first('whepPreviewUrl') || mediaAddressOf(mediaOrigin, 'whep', streamKey);
  const previewUrl = first('previewUrl');
  const playbackUrl = first('playbackUrl');
  const credentials = sources.map(({ authorization }) => authorization).find((given) => given?.token);
  const isActive = ACTIVE.includes(status);
  const hasOtherPreview = [previewUrl, playbackUrl].some((address) => address && address !== whepPreviewUrl);
  const canPreview = isActive && (Boolean(whepPreviewUrl && credentials) || hasOtherPreview);

  const isOnStage = contribution.tallyState === 'preview' || contribution.tallyState === 'program';
  const admissionStatus = contribution.admissionStatus ?? (isOnStage ? 'approved' : 'pending');
  const tallyState = (admissionStatus === 'approved' && contribution.tallyState) || 'idle';
  const stage = tallyState === 'idle' ? 'hidden' : tallyState;
  const name = trimmedText(contribution.label) || `Remote Camera ${index + 1}`;
  const returnAddress = mediaAddressOf(mediaOrigin, 'whip', `${productionId}_${id}_return`);
  const kind = { obs: 'OBS WHIP contribution', screen: 'Remote screen contribution' }[sourceType as string];

  const relay: GuestRecord = {
    id: contributionRelayId(id),
    slotId: id,
    sourceType: 'mobile-device',
    contributionSourceType: sourceType,
    viewerLabel: kind ?? 'Remote camera contribution',
    productionId,
    contributionId: id,
    ...(contribution.inviteId && { inviteId: contribution.inviteId }),
    name,
    guestName: name,
    audioChannelName: channelNameOf(id),

    status: STATUS_WORDS[status] ?? 'waiting',
    departed: status === 'disconnected' && admissionStatus !== 'declined',
    requestedAt: textOrNull(contribution.createdAt),
    admissionStatus,
    autoApproved: contribution.autoApproved === true,
    askedAgain: Math.max(0, Number(contribution.askedAgain) || 0),
    tallyState,
    tallyStatus: 'idle',
    stage,
    enabled: canPreview && stage !== 'hidden',

    remoteAudioMuted: Boolean(contribution.remoteAudioMuted ?? controls?.audioMuted),
    remoteVideoMuted: Boolean(controls?.videoMuted),
    contributorSelfMuted: status === 'muted',
    // Whoever has no camera may not report it as off.
    contributorVideoMuted: contribution.videoMuted ?? undefined,
    contributorMirrored: Boolean(contribution.mirrored),
    guestPictureUrl: addressOf(contribution.contributorPictureUrl, ({ href }) => isPictureOfTheWeb(href)) || null,
    guestProfile: readProfile(contribution.contributorProfile),
    contributorUserId: textOrNull(contribution.userId),
    ownerDevice: contribution.ownerDevice === true,
    webClient: contribution.webClient === true,

    webinarRole: WEBINAR_ROLES.find((role) => role === contribution.webinarRole) ?? null,
    webinarPermissions: permissions
      ? {
          canUnmute: Boolean(permissions.canUnmute),
          canCamera: Boolean(permissions.canCamera),
          canShare: Boolean(permissions.canShare),
        }
      : null,
    webinarMicOpen: contribution.micOpen === true,
    handRaisedAt: textOrNull(contribution.handRaisedAt),
    shareRequestedAt: textOrNull(contribution.shareRequestedAt),

    streamKey,
    whepPreviewUrl,
    previewUrl,
    playbackUrl,
    authorization: credentials ? { scheme: credentials.scheme || 'Bearer', token: credentials.token ?? '' } : null,
    iceServers: preview.iceServers ?? ingest.iceServers ?? [],
    returnFeed: ingest.returnFeed ?? preview.returnFeed ?? (returnAddress ? { whipUrl: returnAddress } : null),
    subscribeStatus: canPreview ? 'idle' : 'missing-credentials',
  };
  return canPreview ? relay : { ...relay, subscribeError: whyNoPreview(relay) };
};

const whyNoPreview = ({ status }: GuestRecord): string => {
  if (status === 'offline') return 'This guest is disconnected. Refresh after they rejoin.';
  if (status === 'ended') return 'Contribution was revoked.';
  return 'Waiting for owner-side preview credentials from the production API.';
};

/** They have hung up, or the service has ended their part. Some services go on listing them. */
export const isOver = ({ status, endedReason, admissionStatus }: ContributionRecord): boolean =>
  status === 'disconnected' && Boolean(endedReason) && admissionStatus !== 'declined';

/**
 * The service reports guests as disconnected when they lose it. If they are still heard here, they have not gone.
 * Whoever has no name keeps their number, and the link by which they came is not named by every service.
 */
export const asKnownHere = (told: ContributionRecord, held: RelayRecord | undefined): ContributionRecord => ({
  ...told,
  label: trimmedText(told.label) || held?.guestName,
  inviteId: told.inviteId || held?.inviteId,
  // Who has turned their camera off and on again has one. Not every service names what is false.
  videoMuted: told.videoMuted ?? (held?.contributorVideoMuted === undefined ? undefined : false),
  ...(told.status === 'disconnected' &&
    !told.endedReason &&
    held?.isHeard && { status: held.contributorSelfMuted ? 'muted' : 'vero' }),
});

/** The relay of a screen that a guest shares in addition to their camera. It is on the stage from the start. */
export const shareScreenRelay = (
  contribution: ContributionRecord,
  production: ProductionRecord,
  mediaOrigin: string,
): GuestRecord | null => {
  const { sharing, sharePreview, id } = contribution;
  if (!sharing || !sharePreview?.whepPreviewUrl || !sharePreview.authorization?.token) return null;
  const { whepPreviewUrl, streamKey = '', authorization, iceServers } = sharePreview;
  const shared = { whepPreviewUrl, streamKey, authorization };
  const of: ContributionRecord = {
    id,
    productionId: contribution.productionId,
    status: contribution.status,
    label: contribution.label,
    ...shared,
    sourceType: 'screen',
    preview: { ...shared, iceServers },
    admissionStatus: 'approved',
    tallyState: 'program',
  };
  const name = `${trimmedText(contribution.label) || 'A participant'} - screen`;
  return {
    ...contributionToRelay(of, production, mediaOrigin),
    id: shareRelayId(contributionRelayId(id)),
    slotId: shareSlotId(id),
    contributionId: '',
    audioChannelName: shareRelayId(channelNameOf(id)),
    name,
    guestName: name,
  };
};
