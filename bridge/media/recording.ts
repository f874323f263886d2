import { call, event, type Failure, type Result } from '../declaration';

export type RecordingFormat = 'mp4' | 'webm';

/** What a page says about its recording. The host cleans it and writes it into the finished file. */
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

export type RecordingRequest = { format?: string; fileName?: string; metadata?: RecordingDescription };
export type RecordingStart = { ok: true; filePath: string; startedAt: number } | (Failure & { needsFolder?: true });

export type FinishedRecording = {
  ok: true;
  /** Another one than the start has named, when a file has taken that name meanwhile. */
  filePath: string;
  bytes: number;
  durationSeconds?: number;
  seekVerified?: boolean;
  containerDurationSeconds?: number;
  warnings?: string[];
  /** Kept as it was recorded, since FFmpeg is missing. */
  directPublish?: true;
};
/** `recoverablePath` is the part file, which plays as it is. */
export type RecordingEnd = FinishedRecording | (Failure & { filePath?: string; recoverablePath?: string });
/** `earlier` are the files before this one, when each had reached the largest size that its disk allows. */
export type RecordingEnds = RecordingEnd & { earlier?: RecordingEnd[] };

export type RecordingStorage =
  { ok: boolean; folder: string; totalBytes: number; freeBytes: number } | (Failure & { folder?: string });

export type WholeRecording = { base64: string; format?: string; fileName?: string };

/** Fragments of one recorder. What they hold beyond `cutAtSeconds`, in that recorder's time, is no part of the clip. */
export type ReplayRun = { init: Uint8Array; fragments: Uint8Array[]; cutAtSeconds?: number };
/** `earlier` are the runs before this one, oldest first, when a recording began or ended within the clip. */
export type ReplayMedia = ReplayRun & { earlier?: ReplayRun[]; mimeType: string; seconds: number };
/** A browser chooses the folder of a download, so only its name is known. */
export type SavedFile = { filePath: string; isDownload?: true };
export type Clip = { name: string; filePath: string; bytes: number; createdAt: string };
export type ClipList = { ok: true; clips: Clip[] } | (Failure & { clips: [] });

/** Who made the file, in every recording and clip. */
export const MAKER_LABEL = 'VarNelo';

/** A moment as part of a file name: "2025-03-01T18-04-05-120Z". */
export const fileStamp = (at: number): string => new Date(at).toISOString().replace(/[:.]/g, '-');

export const recording = {
  domain: 'recording',
  members: {
    getFolder: call<undefined, { folder: string }>(),
    getStorage: call<undefined, RecordingStorage>(),
    chooseFolder: call<undefined, Result<{ folder: string }>>(),
    /** Whether the folder takes a file now. */
    tryFolder: call(),
    start: call<RecordingRequest, RecordingStart>(),
    stop: call<{ startedAt?: number }, RecordingEnds>(),
    reveal: call<{ filePath: string }, Result<{ filePath: string }>>(),
    /** Answered at once. A refusal says why the recording cannot go on. */
    append: call<Uint8Array>(),
    /** Finishes the part files that a quit, a crash or a full disk has left. */
    finishInterrupted: call<undefined, RecordingEnd[]>(),
    /** The Studio quits. */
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
