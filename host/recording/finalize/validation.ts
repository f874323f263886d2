/*
 * Compares the probe report of a finished recording with that of its part file and with what the
 * recorder noted. Checks that decide whether the file is usable come first, and the first one that
 * fails ends the work with a message. Only then are the softer differences in duration, tags,
 * picture and codecs gathered as warnings, which leave the result ok.
 */
import type { RecordingFormat } from '../../../bridge/media/recording';
import { metadataTags, type RecordingMetadata } from '../metadata';
import { mediaDuration, mediaStartTime, type ProbedStream, type ProbeReport, streamOf, streamSeconds } from './probe';

/**
 * One matching container name is enough to pass, and none is a failure. An unlisted codec only
 * causes a warning.
 */
const FORMATS = {
  mp4: { containers: ['mov', 'mp4', 'm4a', '3gp', '3g2', 'mj2'], video: ['h264'], audio: ['aac'] },
  webm: { containers: ['webm'], video: ['vp8', 'vp9'], audio: ['opus'] },
};

/** Interrupted writing costs a part file its last fragment, but the index still counts it. */
const LAST_FRAGMENT_SECONDS = 3;

export type Expected = {
  format: RecordingFormat;
  /** Measured by the clock. */
  durationSeconds: number;
  startedAt: number;
  metadata: RecordingMetadata;
};

type Validation = { ok: true; duration: number; warnings: string[] } | { ok: false; message: string };

/**
 * Takes the average rate if it is usable, otherwise the other one. "30000/1001" gives about 29.97,
 * while "0/0" or a missing value gives NaN and is skipped.
 */
const frameRate = ({ avg_frame_rate, r_frame_rate }: ProbedStream): number | undefined =>
  [avg_frame_rate, r_frame_rate]
    .map((fraction = '') => fraction.split('/').map(Number))
    .map(([frames = Number.NaN, seconds = 0]) => frames / seconds)
    .find(Number.isFinite);

/**
 * The tolerance is 3 seconds or a tenth, whichever is larger: 3 for a recording of 20 seconds, 6
 * for one of 60. Below 3 expected seconds, nothing is reported.
 */
const durationWarnings = (duration: number, expected: number): string[] =>
  expected >= 3 && Math.abs(duration - expected) > Math.max(3, expected / 10)
    ? [
        `The finalized recording duration (${duration.toFixed(2)}s) does not match the REC wall-clock duration (${expected.toFixed(2)}s).`,
      ]
    : [];

const metadataWarnings = (report: ProbeReport, video: ProbedStream, { metadata, startedAt }: Expected): string[] => {
  // Names are put in lower case so that the lookups below do not depend on how the container
  // spells them.
  const tags = new Map(Object.entries(report.format?.tags ?? {}).map(([name, value]) => [name.toLowerCase(), value]));
  const warnings = metadataTags(metadata)
    .filter(([name, value]) => tags.get(name) !== value)
    .map(([name]) => `The finalized recording is missing the expected ${name} metadata.`);
  // FFmpeg writes the time in two places, and ffprobe joins them with a semicolon.
  const createdAt = Date.parse(tags.get('creation_time')?.split(';')[0] ?? '');
  // A missing or unreadable time is NaN, which fails every comparison. The negation turns that
  // into a warning, which `> 2000` would not.
  if (!(Math.abs(createdAt - startedAt) <= 2000))
    warnings.push('The finalized recording has an invalid creation timestamp.');
  if (metadata.resolution && metadata.resolution !== `${video.width}x${video.height}`)
    warnings.push('The finalized recording dimensions do not match its resolution metadata.');
  // An unknown rate counts as 0 and so is reported. 29.97 against 30 is within the tolerance.
  if (metadata.fps && Math.abs((frameRate(video) ?? 0) - metadata.fps) > 0.5)
    warnings.push('The finalized recording frame rate does not match its FPS metadata.');
  return warnings;
};

const codecWarnings = (streams: Record<'video' | 'audio', ProbedStream>, format: RecordingFormat): string[] =>
  (['video', 'audio'] as const)
    .filter((kind) => !FORMATS[format][kind].includes(streams[kind].codec_name?.toLowerCase() ?? ''))
    .map((kind) => `The finalized ${format.toUpperCase()} has an unexpected ${kind} codec.`);

/** Fails only for files that are useless. Other differences are warnings. */
export const validateFinalizedRecording = (input: ProbeReport, output: ProbeReport, expected: Expected): Validation => {
  const failed = (what: string): Validation => ({ ok: false, message: `The finalized recording ${what}.` });
  const { format } = expected;
  const video = streamOf(output, 'video');
  const audio = streamOf(output, 'audio');
  if (!video) return failed('has no video track');
  // The part file's report tells whether the sound was lost in finalizing or was never there.
  if (!audio) return failed(streamOf(input, 'audio') ? 'lost its audio track' : 'has no Master Mix audio track');

  const start = mediaStartTime(output);
  if (start === undefined || Math.abs(start) > 0.25)
    return failed(
      `timeline starts at ${start === undefined ? 'an unknown value' : `${start.toFixed(3)}s`} instead of 0`,
    );
  const duration = mediaDuration(output);
  if (duration === undefined || duration <= 0) return failed('has no measurable duration');
  // Lengths are compared per stream, since a shortened picture can hide behind full sound in the
  // duration of the whole file. From 60 seconds, 57.5 passes and 56.5 fails. An unknown length
  // gives NaN and does not count as a loss.
  const cut = (['video', 'audio'] as const).find(
    (kind) => streamSeconds(input, kind) - streamSeconds(output, kind) > LAST_FRAGMENT_SECONDS,
  );
  if (cut) return failed(`has lost a part of its ${cut === 'video' ? 'picture' : 'sound'}`);

  const containers = output.format?.format_name?.split(',') ?? [];
  if (!FORMATS[format].containers.some((name) => containers.includes(name)))
    return failed(`is not a valid ${format.toUpperCase()} container`);
  // ffprobe may send these figures as text, so they are converted before the strict comparison.
  if (Number(audio.sample_rate) !== 48_000 || Number(audio.channels) !== 2)
    return failed('audio is not the expected 48 kHz stereo Master Mix');

  const warnings = [
    ...durationWarnings(duration, expected.durationSeconds),
    ...metadataWarnings(output, video, expected),
    ...codecWarnings({ video, audio }, format),
  ];
  return { ok: true, duration, warnings };
};
