/** A stream that FFmpeg sends, as host and page describe it. The usual broadcast goes over WHIP instead. */

import type { Failure, Result } from '../declaration';
import type { BroadcastSetup, StreamQuality } from './broadcastSetup';

/** How the picture arrives. Without an input, FFmpeg generates a test picture. */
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
  /** `pcm-pipe`: interleaved 16-bit samples. `muxed-fmp4`: AAC beside the H.264. Anything else is silence. */
  audioInputMode?: 'pcm-pipe' | 'muxed-fmp4' | 'silent';
  audioSampleRate?: number;
  audioChannels?: number;
  /** The frame rate that the page promises. */
  previewInputFps?: number;
  allowUnsafeRawPipe?: boolean;
  quality?: EncoderQuality;
  /** Above 0, the picture is delayed; below 0, the sound. */
  avSyncCorrectionMs?: number;
  /** Keeps a copy of the stream, to find out on which side it was damaged. */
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
/** `mediaSession` is the complete answer of the service that opened the broadcast. */
export type StreamStartResult =
  (StartedStream & { streamId: string; shortUserToken: string; mediaSession: unknown }) | Failure;

export type StreamStateEvent = {
  phase: 'starting' | 'waiting-for-preview' | 'streaming' | 'recovering' | 'failed' | 'error' | 'stopped';
  running: boolean;
  mode?: string;
  /** The address without its last part, which is the stream key. */
  outputUrl?: string;
  appliedAvSyncCorrectionMs?: number;
  startedAt?: number;
  code?: number | null;
  signal?: string | null;
  error?: string;
};

/** What FFmpeg has received. The times are durations, not timestamps. */
export type DeliveredInput = {
  previewQueuedBytes: number;
  /** How long the oldest picture has been waiting for FFmpeg to read it. */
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
  /**
   * For example `1.01x`, or `N/A`. It is the mean since the start: the first second distorts it, and later changes
   * barely show.
   */
  speed: string;
  /** How much has been sent, for example `00:01:02.34`. */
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
  /** The name that FFmpeg itself gives; empty until its first picture. */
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
  /** FFmpeg cannot keep up. A caller that waits for the answer sends at FFmpeg's pace. */
  backpressure?: boolean;
  /** The data was dropped, so that the show does not fall further and further behind. */
  dropped?: boolean;
  queuedBytes?: number;
  /** The sound is from before the first picture, and is held back. */
  barrierHeld?: boolean;
  firstBytes?: string;
}>;

export type FrameClockTick = { sequence: number; at: number };
