/*
 * Works out the picture size and rates to send from the operator's quality and the limits that the
 * ingest names. Each limit can only lower what was asked, and a missing or non-finite one changes
 * nothing. Whatever was lowered is also told in words in limitations, for the log and the metrics.
 * The result can then be written back over the ingest's own values.
 */
import type { WhipIngest } from '../../../../bridge/broadcast/stream';
import type { OutputQuality } from '../../scenes';
import {
  clampVideoBitrate,
  lowerPreset,
  normalizeStreamQuality,
  presetForSourceSize,
  presetSize,
} from '../qualityPresets';

const named = (value: number | undefined): number | undefined => (Number.isFinite(value) ? value : undefined);
/**
 * A limit of 3000 turns 8000 into 3000, while an undefined limit leaves 8000.
 */
const capped = (value: number, limit: number | undefined): number => Math.round(Math.min(value, named(limit) ?? value));

/** The operator's settings, reduced to what the ingest accepts. */
export const applyIngestCapabilities = (
  quality: OutputQuality,
  { video, audio }: Pick<WhipIngest, 'video' | 'audio'>,
) => {
  const asked = normalizeStreamQuality(quality);
  const width = named(video?.width);
  const height = named(video?.height);
  // Both sides are needed to find a preset: an ingest that names only a width of 640 leaves the
  // asked resolution.
  const fitting = width && height ? presetForSourceSize(width, height) : asked.resolution;
  const resolution = lowerPreset(asked.resolution, fitting);
  // Only 30 and 60 go out, so an ingest limit of 50 gives 30. A limit of 0 counts as not named.
  const fps = asked.fps === 60 && (named(video?.frameRate) || 60) >= 60 ? 60 : 30;
  const askedVideoBitrate = clampVideoBitrate(asked.videoBitrate, resolution);
  // The ingest's cap comes after the clamp, so it wins even where the clamp would give more.
  const videoBitrate = capped(askedVideoBitrate, video?.maxBitrateKbps);
  const audioBitrate = capped(asked.audioBitrate, audio?.bitrateKbps);
  return {
    resolution,
    fps,
    videoBitrate,
    audioBitrate,
    ...presetSize(resolution, quality.orientation),
    sampleRate: Math.round(named(audio?.sampleRate) ?? 48_000),
    channels: Math.min(2, Math.max(1, Math.round(named(audio?.channels) ?? 2))),
    limitations: [
      resolution !== asked.resolution && `resolution capped to ${resolution} by ingest`,
      fps !== asked.fps && `frame rate capped to ${fps} fps by ingest`,
      videoBitrate < askedVideoBitrate && `video bitrate capped to ${videoBitrate} kbps by ingest`,
      audioBitrate < asked.audioBitrate && `audio bitrate capped to ${audioBitrate} kbps by ingest`,
    ].filter((line) => line !== false),
  };
};
/** The size and the rates at which the program is sent. */
export type SentSettings = Omit<ReturnType<typeof applyIngestCapabilities>, 'resolution'>;

export const limitedIngest = (ingest: WhipIngest, settings: SentSettings): WhipIngest => {
  const { width, height, fps, videoBitrate, audioBitrate, sampleRate, channels } = settings;
  return {
    ...ingest,
    video: { ...ingest.video, width, height, frameRate: fps, maxBitrateKbps: videoBitrate },
    audio: { ...ingest.audio, sampleRate, channels, bitrateKbps: audioBitrate },
  };
};
