import type { BroadcastSetup, NamedStream, Signed } from '../broadcast/broadcastSetup';
import { call, message, openCall, type Result } from '../declaration';

export type MediaKind = 'video' | 'audio';

/** How a file was set up when it was last used. Its meaning is the page's own. */
export type MediaSetup = { settings?: object; crop?: object; box?: object };

/** A file that stays where it is: the library only remembers it. */
export type MediaLibraryItem = MediaSetup & {
  filePath: string;
  fileName: string;
  kind: MediaKind;
  /** Its last known size while it is missing. */
  sizeBytes: number;
  usedAtMs: number;
  exists: boolean;
};

export type ChosenMediaFile = { filePath: string; fileName: string; sizeBytes: number };

/** What an outside encoder needs to send to the Studio, and how the Studio sees what it sends. */
export type RtmpInput = {
  id: string;
  streamId: string;
  name: string;
  sourceType: 'external-rtmp' | 'desktop-rtmp';
  viewerLabel: string;
  /** Ends in a slash: the key follows. */
  ingestServerUrl: string;
  /** Whoever has it sends in the operator's name. */
  streamKey: string;
  keyVersion: number;
  previewUrl: string;
  playbackUrl: string;
  whepPreviewUrl: string;
  authorization: { scheme: string; token: string } | null;
  inputReady: boolean;
  inputStatus: string;
  status: 'receiving' | 'error' | 'offline' | 'waiting';
};
type RtmpInputAnswer = Result<{ relay: RtmpInput }>;

/** An input outlives the page that made it. Its meaning is the page's own. */
export type KeptRtmpInput = { userId: string; streamId: string; relay: unknown };

export const media = {
  domain: 'media',
  members: {
    /** Without a kind it offers both. */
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
    /** Never touches the file itself. */
    forgetFile: call<{ filePath: string }, { ok: boolean }>('media:forget'),
    getThirdPartyRtmpStatus: call<Signed & NamedStream, RtmpInputAnswer>('media:third-party-rtmp-status'),
    regenerateObsRtmpRelayKey: call<Signed & NamedStream, RtmpInputAnswer>('media:regenerate-obs-rtmp-key'),
    rememberRtmpInput: message<KeptRtmpInput | null>(),
    keptRtmpInput: call<undefined, KeptRtmpInput | null>(),
  },
};
