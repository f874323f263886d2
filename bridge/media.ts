import { call, openCall, type Result } from './declaration';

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
    createObsRtmpRelay: openCall(),
    activateObsRtmpRelay: openCall(),
    revokeRemoteCameraSlot: openCall(),
    rememberFile: call<{ filePath: string; kind?: MediaKind } & MediaSetup, { ok: boolean }>('media:remember'),
    /** Never touches the file itself. */
    forgetFile: call<{ filePath: string }, { ok: boolean }>('media:forget'),
    getThirdPartyRtmpStatus: openCall('media:third-party-rtmp-status'),
    regenerateObsRtmpRelayKey: openCall('media:regenerate-obs-rtmp-key'),
  },
};
