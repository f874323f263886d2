import { acknowledged, call, event, type Failure, message, type Result } from '../declaration';
import type { BroadcastSetup, NamedStream, Signed } from './broadcastSetup';
import type {
  FfmpegMetrics,
  FfmpegStatus,
  FrameClockTick,
  PipeWriteResult,
  StreamChunk,
  StreamStartConfig,
  StreamStartResult,
  StreamStateEvent,
} from './ffmpegStream';
import type { DestinationRecord } from './platforms';

export type IngestAuthorization = { scheme?: string; token: string };

/** Where the media server accepts a program, and within which limits. */
export type WhipIngest = {
  whipUrl: string;
  authorization: IngestAuthorization;
  iceServers?: { urls: string | string[]; username?: string; credential?: string }[];
  video?: {
    width?: number;
    height?: number;
    frameRate?: number;
    maxBitrateKbps?: number;
    /** What the picture keeps on a slow line. Without this, Studio decides, and its size may change. */
    degradationPreference?: 'balanced' | 'maintain-framerate' | 'maintain-resolution';
  };
  audio?: { sampleRate?: number; channels?: number; bitrateKbps?: number };
};

export type OwnerIngestRequest = BroadcastSetup & {
  /** Studio brings back a broadcast that has broken off. Nobody has pressed anything. */
  isRecovery?: boolean;
  studioSystem?: string;
  sourceType?: string;
  ownerSourceType?: string;
  screenShare?: boolean;
};
export type WebrtcOwnerIngestSession = {
  ok: true;
  status: number;
  streamId: string;
  shortUserToken: string;
  outputUrl: string;
  ingest: WhipIngest;
  transport: string;
  inputProtocol: string;
  raw: unknown;
};
type StreamFailure = Failure & {
  /**
   * The message is the plain text of an answer. It may come from the service or from a gateway before it, so the status
   * is 0.
   */
  isPlainText?: true;
};
export type OwnerIngestRefusal = StreamFailure & { title?: string };
export type StartRefusalCode = 'STREAM_ALREADY_ACTIVE' | 'STREAM_START_IN_PROGRESS';

export type DestinationSyncRequest = BroadcastSetup &
  NamedStream & {
    addedDestinations?: readonly DestinationRecord[];
    removedDestinationIds?: readonly string[];
    previousDestinationIds?: readonly string[];
  };
export type DestinationSyncResult = Result<{
  status: number;
  raw: unknown;
  selectedDestinations: unknown[];
  newSelectedDestinations: unknown[];
}>;

export type ActiveVeroRequest = Signed & { userId?: string };
export type ActiveVero = {
  ok: true;
  isVero: boolean;
  streamId: string;
  status?: number;
  title?: string;
  previewUrl?: string;
  playbackUrl?: string;
  startedAt?: unknown;
  broadcastSource?: string;
  destinations?: unknown[];
  raw?: unknown;
  message?: string;
};
export type ActiveVeroAnswer = ActiveVero | (StreamFailure & { isVero: false });

export type OwnedStreamEndRequest = Signed &
  NamedStream & {
    /** The broadcast has failed. Nobody has ended the show, so another Studio of the account may go on with it. */
    hasFailed?: boolean;
  };
export type OwnedStreamEndResult = Result<{
  status: number;
  streamId: string;
  ended: boolean;
  alreadyEnded: boolean;
  raw: unknown;
}>;

export type PublisherSignal = { url: string; authorization?: IngestAuthorization | null; sdp?: string };
/** Status 0: nothing was sent, or no answer came. */
export type PublisherSignalResult = {
  ok: boolean;
  status: number;
  body: string;
  location: string;
  contentType: string;
  message?: string;
};

/** What a page has on air, in a form that only pages read. The host keeps it in memory while the broadcast runs. */
export type VeroMemory = { userId: string; show: unknown };
/** For the page that replaces one that died on air. */
export type InterruptedVero = {
  show: unknown;
  goneForMs: number;
  /** How long ago the page last reported its show. */
  toldForMs: number;
  /** How many pages have died on air recently, including the previous one. */
  recentDeaths: number;
};

export const stream = {
  domain: 'stream',
  members: {
    start: call<StreamStartConfig, StreamStartResult>(),
    createWebrtcOwnerIngest: call<OwnerIngestRequest, WebrtcOwnerIngestSession | OwnerIngestRefusal>(),
    approvePlaceholder: call<undefined, StreamStartResult>(),
    updateDestinations: call<DestinationSyncRequest, DestinationSyncResult>(),
    getActiveVero: call<ActiveVeroRequest, ActiveVeroAnswer>('stream:get-active-live'),
    stop: call<undefined, Result<{ message: string }>>(),
    status: call<undefined, FfmpegStatus>(),
    startFrameClock: call<{ fps?: number }>(),
    stopFrameClock: call(),
    endPreviewInput: call(),
    endAudioInput: call(),
    postPublisherOffer: call<PublisherSignal, PublisherSignalResult>('stream:publisher-offer'),
    deletePublisherResource: call<PublisherSignal, PublisherSignalResult>('stream:publisher-delete'),
    endOwnedStream: call<OwnedStreamEndRequest, OwnedStreamEndResult>('stream:end-owned'),
    rememberVero: message<VeroMemory | null>(),
    /** The computer has slept for this long, a minute or more, while a show was on. */
    onSlept: event<number>(),
    /** The page has ended that show. */
    sleepHandled: message<undefined>(),
    interruptedVero: call<undefined, InterruptedVero | null>(),
    writePreviewChunk: call<StreamChunk, PipeWriteResult>('stream:preview-chunk'),
    writePreviewChunkFast: acknowledged<StreamChunk>('stream:preview-chunk-fast'),
    writeVideoChunk: call<StreamChunk, PipeWriteResult>('stream:video-chunk'),
    writeVideoChunkFast: call<StreamChunk, PipeWriteResult>('stream:video-chunk'),
    writeAudioChunk: call<StreamChunk, PipeWriteResult>('stream:audio-chunk'),
    /** The load of the whole computer; -1 when it is not known. */
    onSystemCpu: event<{ systemCpuPercent: number; cores: number }>('perf:system-cpu'),
    onState: event<StreamStateEvent>(),
    onLog: event<string>(),
    onMetrics: event<FfmpegMetrics>(),
    onFrameClock: event<FrameClockTick>(),
  },
};
