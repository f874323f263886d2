import type { BroadcastSetup, NamedStream, Signed } from '../broadcast/broadcastSetup';
import { call, message, openCall, type Result } from '../declaration';

export type MediaKind = 'video' | 'audio';

/** The settings with which a file was last used. Only the page interprets them. */
export type MediaSetup = { settings?: object; crop?: object; box?: object };

/** A file that stays where it is. The library only remembers its path. */
export type MediaLibraryItem = MediaSetup & {
  filePath: string;
  fileName: string;
  kind: MediaKind;
  /** For a missing file, its last known size. */
  sizeBytes: number;
  usedAtMs: number;
  exists: boolean;
};

export type ChosenMediaFile = { filePath: string; fileName: string; sizeBytes: number };

/** The address and key that an outside encoder needs, and how the Studio receives its picture. */
export type RtmpInput = {
  id: string;
  streamId: string;
  name: string;
  sourceType: 'external-rtmp' | 'desktop-rtmp';
  viewerLabel: string;
  /** Ends with a slash; the key follows. */
  ingestServerUrl: string;
  /** Anybody who has it can send in the operator's name. */
  streamKey: string;
  keyVersion: number;
  previewUrl: string;
  playbackUrl: string;
  whepPreviewUrl: string;
  authorization: { scheme: string; token: string } | null;
  iceServers?: unknown[];
  inputReady: boolean;
  inputStatus: string;
  status: 'receiving' | 'error' | 'offline' | 'waiting';
};
type RtmpInputAnswer = Result<{ relay: RtmpInput }>;

/** An input that outlives the page that created it. Only the page interprets `relay`. */
export type KeptRtmpInput = { userId: string; streamId: string; relay: unknown };

export const media = {
  domain: 'media',
  members: {
    /** Without `kind`, the dialog offers both. */
    chooseFile: call<{ kind?: MediaKind }, Result<ChosenMediaFile>>(),
    listLibrary: call<undefined, Result<{ items: MediaLibraryItem[] }>>(),
    /** `version` changes with the file's content. */
    fileExists: call<{ filePath: string }, { ok: true; exists: boolean; version?: string }>(),
    relays: openCall(),
    createRemoteCameraSlot: openCall(),
    createObsRtmpRelay: call<Signed & { name: string; streamTitle: string; isLandscape: boolean }, RtmpInputAnswer>(),
    activateObsRtmpRelay: call<Signed & NamedStream & Pick<BroadcastSetup, 'destinations'>, RtmpInputAnswer>(),
    revokeRemoteCameraSlot: openCall(),
    rememberFile: call<{ filePath: string; kind?: MediaKind } & MediaSetup, { ok: boolean }>('media:remember'),
    /** Removes the file from the list, not from the disk. */
    forgetFile: call<{ filePath: string }, { ok: boolean }>('media:forget'),
    getThirdPartyRtmpStatus: call<Signed & NamedStream, RtmpInputAnswer>('media:third-party-rtmp-status'),
    regenerateObsRtmpRelayKey: call<Signed & NamedStream, RtmpInputAnswer>('media:regenerate-obs-rtmp-key'),
    rememberRtmpInput: message<KeptRtmpInput | null>(),
    keptRtmpInput: call<undefined, KeptRtmpInput | null>(),
  },
};
