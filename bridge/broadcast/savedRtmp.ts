import { call, type Failure, type Result, shapedCall } from '../declaration';
import { text } from '../shapes';

export type SavedRtmpPlatform = 'rtmp' | 'instagram' | 'tiktok';

/** A server and stream key saved on this computer, as a page may see them. */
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

/** The fields that a broadcast needs. */
export type SavedRtmpDestination = Pick<SavedRtmpItem, 'name' | 'rtmpUrl' | 'platform'> & { streamKey: string };

export type SavedRtmpList = { ok: boolean; available: boolean; items: SavedRtmpItem[] };

export type SavedRtmpRefusal =
  /** Nobody is signed in, so there is no list. */
  | 'NO_ACCOUNT'
  | 'NO_ENCRYPTION'
  | 'INVALID'
  | 'FULL'
  /** The file with the list can be neither read nor replaced. */
  | 'NOT_STORED'
  | 'UNAUTHORIZED';
export type SavedRtmpSaved = { ok: true; item: SavedRtmpItem } | (Failure & { code: SavedRtmpRefusal });

type SavedRtmpInput = { name: string; rtmpUrl: string; streamKey: string; platform?: string };
const savedRtmpInput = (input: SavedRtmpInput, id?: string) => ({
  input: {
    name: text(input?.name, 80),
    // Addresses longer than the limit must arrive as such. If they were cut here, they would be saved without their
    // end.
    rtmpUrl: text(input?.rtmpUrl, 2048),
    streamKey: text(input?.streamKey, 512),
    platform: text(input?.platform ?? 'rtmp', 20),
  },
  id: text(id, 32),
});
const savedRtmpId = (id: string) => text(id, 32);
const savedRtmpReport = (report: { rtmpUrl: string; streamKey: string; ok: boolean; message?: string }) => ({
  rtmpUrl: text(report?.rtmpUrl, 500),
  streamKey: text(report?.streamKey, 500),
  ok: Boolean(report?.ok),
  message: text(report?.message, 160),
});

export const savedRtmp = {
  domain: 'rtmp-saved',
  members: {
    list: call<undefined, SavedRtmpList>(),
    save: shapedCall<Parameters<typeof savedRtmpInput>, ReturnType<typeof savedRtmpInput>, SavedRtmpSaved>(
      savedRtmpInput,
    ),
    reveal: shapedCall<[id: string], string, Result<{ destination: SavedRtmpDestination }>>(savedRtmpId),
    remove: shapedCall(savedRtmpId),
    report: shapedCall(savedRtmpReport),
  },
};
