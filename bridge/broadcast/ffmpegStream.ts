/** A stream that FFmpeg sends, as host and page speak of it. The usual broadcast goes over WHIP instead. */

import type { Failure, Result } from '../declaration';
import type { BroadcastSetup, StreamQuality } from './broadcastSetup';

/** How the picture arrives. Without one FFmpeg makes it itself: a test picture. */
export const PICTURE_INPUTS = ['webcodecs-h264', 'preview-mjpeg', 'preview-webm', 'preview-raw'] as const;
export type PictureInput = (typeof PICTURE_INPUTS)[number];

export type EncoderQuality = Partial<StreamQuality> & {
  encoder?: string;
  orientation?: string;
  lowLatency?: boolean;
  outputMode?: string;
};

export type StreamStartConfig = Omit<BroadcastSetup, 'quality'> & {
  inputMode?: PictureInput | '';
  /** `pcm-pipe`: interleaved samples of 16 bits. `muxed-fmp4`: AAC beside the H.264. Anything else is silence. */
  audioInputMode?: 'pcm-pipe' | 'muxed-fmp4' | 'silent';
  audioSampleRate?: number;
  audioChannels?: number;
  /** How many pictures a second are promised. */
  previewInputFps?: number;
  allowUnsafeRawPipe?: boolean;
  quality?: EncoderQuality;
  /** Above 0 the picture comes later, below it the sound. */
  avSyncCorrectionMs?: number;
  /** Keeps a copy of what goes out, to find out which side has spoiled it. */
  preRtmpCapture?: boolean;
  studioSystem?: string;
  streamId?: string;
  shortUserToken?: string;
  /** Where the stream goes when no destination is selected. */
  ingestUrl?: string;
};

export type StartedStream = {
  ok: true;
  message: string;
  mode: string;
  outputUrl: string;
  startedAt: number;
  /** FFmpeg waits for the first picture. */
  previewPipe?: true;
};
/** `mediaSession` is the whole answer of the service that has opened the broadcast. */
export type StreamStartResult =
  (StartedStream & { streamId: string; shortUserToken: string; mediaSession: unknown }) | Failure;

export type StreamStateEvent = {
  phase: 'starting' | 'waiting-for-preview' | 'streaming' | 'recovering' | 'failed' | 'error' | 'stopped';
  running: boolean;
  mode?: string;
  /** Without its last part, which is a key. */
  outputUrl?: string;
  appliedAvSyncCorrectionMs?: number;
  startedAt?: number;
  code?: number | null;
  signal?: string | null;
  error?: string;
};

/** What FFmpeg was given. The times say how long it lasts, not when it came. */
export type DeliveredInput = {
  previewQueuedBytes: number;
  /** For how long the oldest picture has waited for FFmpeg to take it. */
  previewBehindMs: number;
  previewChunksWritten: number;
  audioChunksWritten: number;
  deliveredInputAudioPtsMs: number;
  deliveredInputVideoPtsMs: number;
  avAudioBytesDropped: number;
  avVideoFramesDropped: number;
};

export type FfmpegProgress = {
  frame: number;
  fps: number;
  q: number;
  sizeKiB: number;
  bitrateKbps: number;
  /** As `1.01x`, or `N/A`: the mean since the start, which the first second spoils and in which nothing new shows later. */
  speed: string;
  /** How much has gone out, as `00:01:02.34`. */
  time: string;
  dup: number;
  drop: number;
};
export const secondsSent = ({ time }: Pick<FfmpegProgress, 'time'>): number =>
  time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0);
export type FfmpegMetrics = FfmpegProgress & Partial<DeliveredInput> & { updatedAt: number };

export type StreamDiagnostics = {
  requestedEncoder: string;
  selectedEncoder: string;
  /** As FFmpeg itself names it; empty until its first picture. */
  activeEncoder: string;
  encoderMode: 'copy' | 'hardware' | 'software' | '';
  hardware: boolean;
  spawnDurationMs: number;
  timeToFirstInputMs: number;
  timeToFirstEncodedFrameMs: number;
  lastStartupFailureReason: string;
  totalSpawns: number;
  encoderFallbackCount: number;
};
export type FfmpegStatus = {
  running: boolean;
  startedAt: number | null;
  metrics: FfmpegMetrics;
  diagnostics: StreamDiagnostics;
};

export type StreamChunk = { bytes: Uint8Array; debugFirstBytes?: boolean };
export type PipeWriteResult = Result<{
  message?: string;
  /** FFmpeg does not keep up: whoever waits for the answer sends at its pace. */
  backpressure?: boolean;
  /** Left out, so that the show does not run ever later. */
  dropped?: boolean;
  queuedBytes?: number;
  /** Sound from before the first picture. */
  barrierHeld?: boolean;
  firstBytes?: string;
}>;

export type FrameClockTick = { sequence: number; at: number };
