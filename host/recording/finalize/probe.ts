import { failureDetail, runProcess } from '../../ffmpeg/runProcess';

const PROBE_TIMEOUT_MS = 30_000;
const SOUND_RATE = 48_000;

/** Most numbers are sent as text, and unknown ones as "N/A". */
type Figure = string | number;
export type ProbedStream = {
  codec_type?: string;
  codec_name?: string;
  start_time?: Figure;
  duration?: Figure;
  width?: Figure;
  height?: Figure;
  r_frame_rate?: string;
  avg_frame_rate?: string;
  sample_rate?: Figure;
  channels?: Figure;
};
export type ProbeReport = {
  format?: { format_name?: string; start_time?: Figure; duration?: Figure; tags?: Record<string, string> };
  streams?: ProbedStream[];
};

const ENTRIES = [
  'format=format_name,start_time,duration',
  'format_tags=creation_time,title,artist,comment,encoded_by,varnelo_orientation,varnelo_resolution,varnelo_fps,varnelo_video_bitrate_kbps,varnelo_audio_bitrate_kbps',
  'stream=codec_type,codec_name,start_time,duration,width,height,r_frame_rate,avg_frame_rate,sample_rate,channels',
].join(':');

export const streamOf = (report: ProbeReport | undefined, kind: 'video' | 'audio'): ProbedStream | undefined =>
  report?.streams?.find(({ codec_type }) => codec_type === kind);

/** The "duration" of a part file is the end time of its stream, and a clip can begin at any time. */
export const streamSeconds = (report: ProbeReport, kind: 'video' | 'audio'): number => {
  const { duration, start_time } = streamOf(report, kind) ?? {};
  return Number(duration) - Number(start_time);
};

/** The value of the whole file, or the best of its streams' values. */
const figureOf = (report: ProbeReport, name: 'start_time' | 'duration', best: (...figures: number[]) => number) => {
  const [whole, ...ofStreams] = [report.format, ...(report.streams ?? [])].map((part) => Number(part?.[name]));
  if (Number.isFinite(whole)) return whole;
  const known = ofStreams.filter(Number.isFinite);
  return known.length > 0 ? best(...known) : undefined;
};
export const mediaStartTime = (report: ProbeReport): number | undefined => figureOf(report, 'start_time', Math.min);
export const mediaDuration = (report: ProbeReport): number | undefined => figureOf(report, 'duration', Math.max);

/** A part file has an index for each second, spread over the whole file. So on a slow disk, a long file takes time. */
export const probeRecording = async (
  file: string,
  ffprobePath: string,
  { extraMs = 0, stop }: { extraMs?: number; stop?: AbortSignal },
): Promise<ProbeReport> => {
  const given = ['-v', 'error', '-show_entries', ENTRIES, '-of', 'json', file];
  const result = await runProcess(ffprobePath, given, { timeoutMs: PROBE_TIMEOUT_MS + extraMs, stop });
  if (result.code !== 0) throw new Error(`FFprobe rejected the recording: ${failureDetail(result)}`);
  try {
    return JSON.parse(result.stdout.trim() || '{}');
  } catch {
    throw new Error('FFprobe returned invalid recording metadata.');
  }
};

/**
 * Jumps to the middle of the picture, as a viewer would, and decodes a frame there. The sound may be longer than the
 * picture.
 */
export const verifyRecordingSeek = async (file: string, ffmpegPath: string, picture: number, stop?: AbortSignal) => {
  const target = (picture > 0.15 ? picture / 2 : 0).toFixed(3);
  const given = [
    ...['-hide_banner', '-loglevel', 'error', '-ss', target, '-i', file, '-map', '0:v:0', '-frames:v', '1', '-an'],
    ...['-f', 'framehash', '-hash', 'sha256', 'pipe:1'],
  ];
  const result = await runProcess(ffmpegPath, given, { timeoutMs: PROBE_TIMEOUT_MS, stop });
  if (result.code !== 0)
    throw new Error(`The finalized recording could not seek to ${target}s: ${failureDetail(result)}`);
  if (!result.stdout.split('\n').some((line) => line.trim() && !line.startsWith('#')))
    throw new Error(`The finalized recording has no decodable frame after seeking to ${target}s.`);
};

/** Decodes all sound and returns its real duration, regardless of timestamps. */
export const heardSeconds = async (file: string, ffmpegPath: string, timeoutMs: number, stop?: AbortSignal) => {
  const given = [
    ...['-hide_banner', '-loglevel', 'error', '-i', file, '-map', '0:a:0'],
    ...['-af', 'asetpts=N/SR/TB,asetnsamples=n=48000:p=0', '-f', 'framecrc', 'pipe:1'],
  ];
  const result = await runProcess(ffmpegPath, given, { timeoutMs, stop });
  if (result.code !== 0) throw new Error(`The recording's sound could not be played: ${failureDetail(result)}`);
  const [, , startsAt, length] = result.stdout.trim().split('\n').at(-1)?.split(',').map(Number) ?? [];
  return ((startsAt ?? Number.NaN) + (length ?? Number.NaN)) / SOUND_RATE;
};
