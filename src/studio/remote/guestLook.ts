import type { Size } from '../composition';
import type { GuestLook, GuestLooks } from '../drawing';
import { type GuestRelay, guestNameOf, isInviteSlot, isRtmpInput, isSharedScreen } from './relay';
import { isRemoteCameraOff, PLAIN_TILES, type RemoteTileMode } from './remoteLayers';

/**
 * Guests who join without a camera do not report it as off. In a webinar (`nameOnly`), this waits longer for a first
 * picture (`isPictureLost`), or everybody would change places and back after a restart.
 */
const hasNoCamera = (relay: GuestRelay, { nameOnly }: RemoteTileMode): boolean => {
  const { subscribeStatus, videoFlowing, videoWidth, isInSpotlight } = relay;
  const isSilent = !nameOnly && subscribeStatus === 'connected' && videoFlowing === false;
  return !videoWidth && (isInSpotlight === true || isSilent);
};

/** The size of the picture that arrives; `undefined` before the first one. */
export const pictureSizeOf = ({ videoWidth: width, videoHeight: height }: GuestRelay): Size | undefined =>
  width && height ? { width, height } : undefined;

export const guestLookOf = (relay: GuestRelay, mode = PLAIN_TILES): GuestLook => {
  const { nameOnly, showNames } = mode;
  return {
    name: guestNameOf(relay).trim(),
    isCameraOff: !isSharedScreen(relay) && (isRemoteCameraOff(relay, mode) || hasNoCamera(relay, mode)),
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
