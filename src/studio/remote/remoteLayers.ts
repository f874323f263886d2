import type { Box } from '../composition';
import type { GuestRelay } from './relay';

const LAYER_PREFIX = 'remote:';
/** If pictures still arrive this long after a guest has turned the camera off, their app does not stop sending them. */
const PICTURE_STOPS_WITHIN_MS = 4000;

/**
 * How tiles of guests look. Only a webinar uses these. `nameOnly`: while the camera is off, the tile shows a framed
 * name.
 */
export type RemoteTileMode = { nameOnly: boolean; showNames: boolean };
export const PLAIN_TILES: RemoteTileMode = { nameOnly: false, showNames: false };

export const remoteLayerId = (relayId: string): string => `${LAYER_PREFIX}${relayId}`;

export const isRemoteCameraOff = (
  relay: GuestRelay,
  { nameOnly }: Pick<RemoteTileMode, 'nameOnly'> = PLAIN_TILES,
): boolean => {
  if (relay.remoteVideoMuted || relay.isCameraHeld) return true;
  const saysOff = relay.contributorVideoMuted === true;
  if (!nameOnly) return saysOff;
  // A weak network interrupts the picture for moments. Wait, so that nobody else changes places.
  if (!relay.videoFlowing) return saysOff || relay.isPictureLost === true;
  // If their app stops the picture with the camera, a picture that arrives is newer than the "off" flag.
  return saysOff && !relay.webClient && !relay.pausesPictureWhenOff;
};

/** Finds out whether a guest's app stops sending pictures when the camera is turned off. `undefined` while unknown. */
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
