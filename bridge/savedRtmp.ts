import type { Failure } from './declaration';

export type SavedRtmpPlatform = 'rtmp' | 'instagram' | 'tiktok';

/** A server and stream key that this computer keeps, as a page may see them. */
export type SavedRtmpItem = {
  id: string;
  name: string;
  rtmpUrl: string;
  platform: SavedRtmpPlatform;
  /** The last characters of the key; empty when the key cannot be read. */
  keyHint: string;
  keyReadable: boolean;
  savedAt: string;
  lastUsedAt: string;
  lastFailedAt: string;
  lastFailure: string;
};

/** What a broadcast needs of it. */
export type SavedRtmpDestination = Pick<SavedRtmpItem, 'name' | 'rtmpUrl' | 'platform'> & { streamKey: string };

export type SavedRtmpList = { ok: boolean; available: boolean; items: SavedRtmpItem[] };

export type SavedRtmpRefusal =
  /** Nobody is signed in whose list this could be. */
  | 'NO_ACCOUNT'
  | 'NO_ENCRYPTION'
  | 'INVALID'
  | 'FULL'
  /** The file with the list can be neither read nor replaced. */
  | 'NOT_STORED'
  | 'UNAUTHORIZED';
export type SavedRtmpSaved = { ok: true; item: SavedRtmpItem } | (Failure & { code: SavedRtmpRefusal });
