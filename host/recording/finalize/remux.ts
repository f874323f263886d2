import type { RecordingFormat } from '../../../bridge/media/recording';
import { metadataTags, type RecordingMetadata } from '../metadata';

const FINALIZE_TIMEOUT_MS = 120_000;
export const USUAL_SOUND_KBPS = 160;

/**
 * The recorder timestamps sound with the computer's clock, but a sound card has its own. This filter keeps them
 * together by stretching the sound inaudibly (24 samples a second), and only if the difference exceeds normal jitter.
 * Real gaps are filled with silence, also at the beginning, which many players would skip. The filter is active from
 * the start: if it began with the first correction, it would restart at 0 and insert silence up to that point.
 */
export const STRETCH_TO_THE_CLOCK = 'aresample=async=24:min_comp=0.02:flags=res';
const FOLLOW_THE_CLOCK = `${STRETCH_TO_THE_CLOCK}:first_pts=0`;

/** A closed part file, and the data for the finished one. */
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

/**
 * Converting sound takes about a minute for each hour. On a slow disk during a broadcast, it takes many times longer.
 */
export const finalizeTimeoutMs = (durationSeconds: number): number =>
  FINALIZE_TIMEOUT_MS + Math.round(durationSeconds * 500);

const recordingMetadataArgs = ({ metadata, startedAt }: Recorded): string[] =>
  [['creation_time', new Date(startedAt).toISOString()], ...metadataTags(metadata)].flatMap(([name, value]) => [
    '-metadata',
    `${name}=${value}`,
  ]);

/**
 * The picture is always copied. The sound becomes AAC, because few players and editors accept another format in an MP4.
 */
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
