import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import { hostOf } from './events';

const HOSTS = [
  ...([
    ['kick', 'kick'],
    ['tiktok', 'tiktok'],
    ['instagram', 'instagram'],
    ['twitch', 'twitch'],
  ] as const),
  ...([
    ['youtube', 'youtube'],
    ['google', 'youtube'],
    ['facebook', 'facebook'],
    ['fbcdn', 'facebook'],
  ] as const),
];

/** Where a destination is. A server of the operator's own is "custom". */
export const platformOf = (
  destination: Pick<DestinationRecord, 'platform' | 'type' | 'rtmpUrl'> | undefined,
): string => {
  const platform = destination?.platform?.trim().toLowerCase();
  if (platform && platform !== 'rtmp') return platform.replace(/[^\w-]/g, '').slice(0, 30) || 'unknown';
  if (destination?.type !== 'rtmp') return 'unknown';
  const host = hostOf(destination.rtmpUrl ?? '');
  return HOSTS.find(([part]) => host.includes(part))?.[1] ?? 'custom';
};
