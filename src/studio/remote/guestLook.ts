import type { Size } from '../composition';
import type { GuestLook, GuestLooks } from '../drawing';
import { type GuestRelay, isInviteSlot, isRtmpInput, isSharedScreen } from './relay';
import { isRemoteCameraOff, PLAIN_TILES, type RemoteTileMode } from './remoteLayers';

/** Some join with a microphone only, and an audience with nothing: they say nothing of a camera. */
const hasNoCamera = ({ subscribeStatus, videoFlowing, videoWidth, isInSpotlight }: GuestRelay): boolean =>
  !videoWidth && (isInSpotlight === true || (subscribeStatus === 'connected' && videoFlowing === false));

/** Of what arrives. Nothing before the first picture. */
export const pictureSizeOf = ({ videoWidth: width, videoHeight: height }: GuestRelay): Size | undefined =>
  width && height ? { width, height } : undefined;

export const guestLookOf = (relay: GuestRelay, mode = PLAIN_TILES): GuestLook => {
  const { nameOnly, showNames } = mode;
  return {
    name: (relay.guestName || relay.name || '').trim(),
    isCameraOff: isRemoteCameraOff(relay, mode) || hasNoCamera(relay),
    nameOnly,
    hasLabel: !isRtmpInput(relay) && !isSharedScreen(relay) && (!nameOnly || showNames),
    hasBackdrop: isSharedScreen(relay),
    isMirrored: relay.contributorMirrored === true,
    pictureUrl: relay.guestPictureUrl ?? '',
    size: pictureSizeOf(relay),
  };
};

export const guestLooksOf = (relays: readonly GuestRelay[], mode: RemoteTileMode): GuestLooks =>
  Object.fromEntries(
    relays.filter((relay) => !isInviteSlot(relay)).map((relay) => [relay.id, guestLookOf(relay, mode)]),
  );
