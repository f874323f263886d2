/*
 * Reduces a destination to a short platform code, taken from its platform field or, for a plain
 * RTMP server, from the host in its address.
 */
import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import { hostOf } from './events';

const HOSTS = [
  ['kick', 'kick'],
  ['tiktok', 'tiktok'],
  ['instagram', 'instagram'],
  ['twitch', 'twitch'],
  ['youtube', 'youtube'],
  ['google', 'youtube'],
  ['facebook', 'facebook'],
  ['fbcdn', 'facebook'],
] as const;

/** The platform of a destination, or "custom" for the operator's own server. */
export const platformOf = (
  destination: Pick<DestinationRecord, 'platform' | 'type' | 'rtmpUrl'> | undefined,
): string => {
  const platform = destination?.platform?.trim().toLowerCase();
  // "rtmp" names no platform, so it falls through to the address. " Twitch " gives "twitch".
  if (platform && platform !== 'rtmp') return platform.replace(/[^\w-]/g, '').slice(0, 30) || 'unknown';
  if (destination?.type !== 'rtmp') return 'unknown';
  const host = hostOf(destination.rtmpUrl ?? '');
  return HOSTS.find(([part]) => host.includes(part))?.[1] ?? 'custom';
};
