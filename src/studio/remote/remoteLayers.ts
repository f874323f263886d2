import type { Box } from '../composition';
import type { GuestRelay } from './relay';

const LAYER_PREFIX = 'remote:';
/** A picture that still comes this long after the camera was turned off is not going to stop. */
const PICTURE_STOPS_WITHIN_MS = 4000;

/** How tiles look; a webinar's stage switches these on. `nameOnly`: a camera that is off shows a framed name. */
export type RemoteTileMode = { nameOnly: boolean; showNames: boolean };
export const PLAIN_TILES: RemoteTileMode = { nameOnly: false, showNames: false };

export const remoteLayerId = (relayId: string): string => `${LAYER_PREFIX}${relayId}`;
export const relayIdOfRemoteLayer = (layerId: string): string =>
  layerId.startsWith(LAYER_PREFIX) ? layerId.slice(LAYER_PREFIX.length) : layerId;

export const isRemoteCameraOff = (
  relay: GuestRelay,
  { nameOnly }: Pick<RemoteTileMode, 'nameOnly'> = PLAIN_TILES,
): boolean => {
  if (relay.remoteVideoMuted || relay.isCameraHeld) return true;
  const saysOff = relay.contributorVideoMuted === true;
  if (!nameOnly) return saysOff;
  // A weak network stops a picture for moments, in which nobody else should move.
  if (!relay.videoFlowing) return saysOff || relay.isPictureLost === true;
  // Where no picture comes while the camera is off, a picture is newer than the flag.
  return saysOff && !relay.webClient && !relay.pausesPictureWhenOff;
};

/** Learns from each guest whether turning the camera off stops the picture. Undefined while that is not known. */
export const isRemotePicturePaused = (previous: GuestRelay | undefined, isMuted: boolean, now: number) => {
  if (!previous) return undefined;
  const { videoFlowing, videoFlowingAt = now, pausesPictureWhenOff } = previous;
  if (!isMuted || videoFlowing === undefined) return pausesPictureWhenOff;
  if (!videoFlowing) return true;
  return now - videoFlowingAt >= PICTURE_STOPS_WITHIN_MS ? false : pausesPictureWhenOff;
};

export const overlapArea = (a: Box, b: Box): number =>
  Math.max(0, Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x)) *
  Math.max(0, Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y));
