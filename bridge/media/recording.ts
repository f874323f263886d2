import { call, event, type Failure, type Result } from '../declaration';

export type RecordingFormat = 'mp4' | 'webm';

/** The page's description of its recording. The host cleans it and writes it into the finished file. */
export type RecordingDescription = {
  title?: string;
  artist?: string;
  orientation?: string;
  /** As "1920x1080". */
  resolution?: string;
  fps?: number;
  videoBitrateKbps?: number;
  audioBitrateKbps?: number;
};

/** `goesOn`: the last file has just failed, and this one has the rest. */
export type RecordingRequest = {
  format?: string;
  fileName?: string;
  metadata?: RecordingDescription;
  goesOn?: boolean;
};
/** `refused` is the chosen folder, if it cannot be used now and the recording is in Studio's own one. */
export type RecordingStart =
  { ok: true; filePath: string; startedAt: number; refused?: { folder: string; reason: string } } | Failure;

export type FinishedRecording = {
  ok: true;
  /** Differs from the name given at the start when another file has taken that name meanwhile. */
  filePath: string;
  bytes: number;
  durationSeconds?: number;
  seekVerified?: boolean;
  containerDurationSeconds?: number;
  warnings?: string[];
  /** The file was kept as recorded, because FFmpeg is missing. */
  directPublish?: true;
};
/**
 * `recoverablePath` is the part file, which can be played as it is. `isPostponed` means that only the disk stands in the
 * way, so the file is finished later.
 */
export type RecordingEnd =
  FinishedRecording | (Failure & { filePath?: string; recoverablePath?: string; isPostponed?: true });
/** `earlier` holds the preceding files, each of which reached the largest size that its disk allows. */
export type RecordingEnds = RecordingEnd & { earlier?: RecordingEnd[] };

export type RecordingStorage =
  { ok: boolean; folder: string; totalBytes: number; freeBytes: number } | (Failure & { folder?: string });

export type WholeRecording = { base64: string; format?: string; fileName?: string };

/** Fragments of one recorder. Anything after `cutAtSeconds`, in that recorder's time, does not belong to the clip. */
export type ReplayRun = { init: Uint8Array; fragments: Uint8Array[]; cutAtSeconds?: number };
/** `earlier` holds the preceding runs, oldest first, when a recording began or ended during the clip. */
export type ReplayMedia = ReplayRun & { earlier?: ReplayRun[]; mimeType: string; seconds: number };
/** A browser chooses the folder of a download, so only the file's name is known. */
export type SavedFile = { filePath: string; isDownload?: true };
export type Clip = { name: string; filePath: string; bytes: number; createdAt: string };
export type ClipList = { ok: true; clips: Clip[] } | (Failure & { clips: [] });

/** Written into every recording and clip as its maker. */
export const MAKER_LABEL = 'VarNelo';

/** A moment as part of a file name: "2025-03-01T18-04-05-120Z". */
export const fileStamp = (at: number): string => new Date(at).toISOString().replace(/[:.]/g, '-');

export const recording = {
  domain: 'recording',
  members: {
    /** The folder of the running recording, or else the chosen one. `getStorage` measures the same. */
    getFolder: call<undefined, { folder: string }>(),
    getStorage: call<undefined, RecordingStorage>(),
    chooseFolder: call<undefined, Result<{ folder: string }>>(),
    /** Checks that a recording can be written to the chosen folder now. */
    tryFolder: call(),
    start: call<RecordingRequest, RecordingStart>(),
    stop: call<{ startedAt?: number }, RecordingEnds>(),
    /** Shows the part file if the finished one is not there yet. */
    reveal: call<{ filePath: string }, Result<{ filePath: string }>>(),
    /** Answers immediately. A refusal says why the recording has to go on in another file. */
    append: call<Uint8Array>(),
    /** Finishes the part files that were left by a quit, a crash or a disk, and whose disk is ready for it now. */
    finishInterrupted: call<undefined, RecordingEnd[]>(),
    /** The Studio is quitting. */
    onStopRequest: event<undefined>(),
  },
};

export const clips = {
  domain: 'clip',
  members: {
    save: call<ReplayMedia, Result<SavedFile & { bytes: number }>>(),
    list: call<undefined, ClipList>(),
    reveal: call<{ filePath: string }>(),
  },
};

export const snapshot = {
  domain: 'snapshot',
  members: {
    save: call<{ base64: string }, Result<SavedFile>>(),
    reveal: call<{ filePath: string }>(),
  },
};
