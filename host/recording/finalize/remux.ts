import type { RecordingFormat } from '../../../bridge/media/recording';
import { metadataTags, type RecordingMetadata } from '../metadata';

const FINALIZE_TIMEOUT_MS = 120_000;
export const USUAL_SOUND_KBPS = 160;

/**
 * The recorder stamps sound by the computer's clock, a sound card counts by its own. The two are kept together by
 * stretching too little to be heard (24 samples a second), and only beyond the stamps' own jitter; a real gap is filled
 * with silence, and so is the one at the beginning, which many players would skip. The resampler is there from the start:
 * one that comes with the first correction would begin at 0 again, and fill up with silence to where it stands.
 */
export const STRETCH_TO_THE_CLOCK = 'aresample=async=24:min_comp=0.02:flags=res';
const FOLLOW_THE_CLOCK = `${STRETCH_TO_THE_CLOCK}:first_pts=0`;

/** A closed part file, and what it is to become. */
export type Recorded = {
  filePath: string;
  partPath: string;
  format: RecordingFormat;
  startedAt: number;
  stoppedAt: number;
  metadata: RecordingMetadata;
};

export const wallClockSeconds = ({ startedAt, stoppedAt }: Recorded): number =>
  Math.max(0, (stoppedAt - startedAt) / 1000);

/** Converting sound takes about a minute for each hour; a slow disk beside a broadcast takes many times that. */
export const finalizeTimeoutMs = (durationSeconds: number): number =>
  FINALIZE_TIMEOUT_MS + Math.round(durationSeconds * 500);

const recordingMetadataArgs = ({ metadata, startedAt }: Recorded): string[] =>
  [['creation_time', new Date(startedAt).toISOString()], ...metadataTags(metadata)].flatMap(([name, value]) => [
    '-metadata',
    `${name}=${value}`,
  ]);

/** The picture is always copied. Few players and editors take an MP4 with other sound than AAC. */
export const buildRecordingFinalizeArgs = (recorded: Recorded, outputPath: string, convertsSound: boolean) => {
  const isMp4 = recorded.format === 'mp4';
  const soundKbps = recorded.metadata.audioBitrateKbps || USUAL_SOUND_KBPS;
  return [
    ...['-hide_banner', '-loglevel', 'error', '-y', '-fflags', '+genpts', '-copyts', '-start_at_zero'],
    ...['-i', recorded.partPath, '-map', '0:v:0?', '-map', '0:a:0?', '-c', 'copy'],
    ...(isMp4 && convertsSound ? ['-c:a', 'aac', '-b:a', `${soundKbps}k`, '-af', FOLLOW_THE_CLOCK] : []),
    ...['-avoid_negative_ts', 'make_zero', '-map_metadata', '-1', ...recordingMetadataArgs(recorded)],
    ...(isMp4
      ? ['-movflags', '+faststart+use_metadata_tags', '-movie_timescale', '1000', '-write_tmcd', '0', '-f', 'mp4']
      : []),
    outputPath,
  ];
};
