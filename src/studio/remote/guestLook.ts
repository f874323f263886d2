import type { GuestLook, GuestLooks } from '../drawing';
import { type GuestRelay, isInviteSlot, isRtmpInput, isSharedScreen } from './relay';
import { isRemoteCameraOff, remoteTileMode } from './remoteLayers';

/** Some join with a microphone only, and say nothing of a camera. */
const hasOnlySound = ({ subscribeStatus, videoFlowing, videoWidth }: GuestRelay): boolean =>
  subscribeStatus === 'connected' && videoFlowing === false && !videoWidth;

export const guestLookOf = (relay: GuestRelay): GuestLook => {
  const { nameOnly, showNames } = remoteTileMode;
  return {
    name: (relay.guestName || relay.name || '').trim(),
    isCameraOff: isRemoteCameraOff(relay) || hasOnlySound(relay),
    nameOnly,
    hasLabel: !isRtmpInput(relay) && !isSharedScreen(relay) && (!nameOnly || showNames),
    isMirrored: relay.contributorMirrored === true,
    pictureUrl: relay.guestPictureUrl ?? '',
  };
};

export const guestLooksOf = (relays: readonly GuestRelay[]): GuestLooks =>
  Object.fromEntries(relays.filter((relay) => !isInviteSlot(relay)).map((relay) => [relay.id, guestLookOf(relay)]));
