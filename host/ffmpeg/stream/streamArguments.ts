import type { EncoderQuality, StreamStartConfig } from '../../../bridge/broadcast/ffmpegStream';
import { encoderArguments, type HwPixel, isHardwareEncoder } from './encoderArguments';
import type { OutputAddress } from './outputAddress';

/** The page's request, with the decisions of the host. */
export type StreamRequest = StreamStartConfig & {
  /** The name of an FFmpeg encoder, or `copy`. */
  encoder: string;
  pixel?: HwPixel;
  /** A black picture, for a broadcast whose own picture does not arrive. */
  isPlaceholder?: boolean;
  output: OutputAddress | undefined;
  /** FFmpeg returns the stream to the host, which stores a copy and lets another FFmpeg send it. */
  isCaptured?: boolean;
};

export type StreamCommand = { mode: string; args: string[]; appliedAvSyncCorrectionMs: number };

export const PCM_DESCRIPTOR = 3;
/** FFmpeg reads the stream key from here. Every user of the computer could read it in the arguments. */
export const KEY_DESCRIPTOR = 4;

const LONGEST_CORRECTION_MS = 250;
/** FFmpeg gives up a connection that accepts no data for this long. Shorter pauses do no harm. */
const CONNECTION_TIMEOUT_MS = 30_000;

const HEAD = ['-hide_banner', '-loglevel', 'info', '-stats'];
/** Pictures that FFmpeg has already read can no longer be dropped on a slow network. Two seconds are enough. */
const PICTURES_AHEAD = ['-thread_queue_size', '64'];
const SILENCE = ['-f', 'lavfi', '-i', 'anullsrc=channel_layout=stereo:sample_rate=44100'];
const AT_ONCE = ['-max_interleave_delta', '0', '-muxdelay', '0', '-muxpreload', '0'];

const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));
/** The usual value replaces everything that is not a number above 0. */
const wholeNumber = (value: unknown, usual: number): number => {
  const number = Math.round(Number(value));
  return Number.isFinite(number) && number > 0 ? number : usual;
};

export const parseResolution = ({ resolution = '', orientation }: EncoderQuality) => {
  const [, first, second] = /^(\d{2,4})x(\d{2,4})$/.exec(String(resolution)) ?? ['', '1920', '1080'];
  // H.264 halves the colour resolution in both directions, so the sizes must be even.
  const sizes = [Number(first), Number(second)].map((size) => size - (size % 2)).sort((one, other) => one - other);
  const [short = 1080, long = 1920] = sizes;
  const isPortrait = orientation === 'portrait' || (orientation === undefined && Number(first) < Number(second));
  return isPortrait ? { width: short, height: long } : { width: long, height: short };
};

/** Only JPEGs of this size take so long that picture and sound drift apart. */
export const isLargeCapture = ({ inputMode, audioInputMode, quality = {} }: StreamStartConfig): boolean => {
  const { width, height } = parseResolution(quality);
  return inputMode === 'preview-mjpeg' && audioInputMode === 'pcm-pipe' && Math.min(width, height) === 1080;
};

const correctionOf = (request: StreamRequest): number => {
  const wanted = Math.round(Number(request.avSyncCorrectionMs ?? 0));
  if (!isLargeCapture(request) || !Number.isFinite(wanted)) return 0;
  return within(wanted, -LONGEST_CORRECTION_MS, LONGEST_CORRECTION_MS);
};

export const soundFormat = ({ audioSampleRate, audioChannels }: StreamStartConfig) => ({
  rate: within(wholeNumber(audioSampleRate, 48_000), 8000, 96_000),
  channels: within(wholeNumber(audioChannels, 2), 1, 2),
});
export const pictureRate = ({ quality = {}, previewInputFps }: StreamStartConfig) => {
  const fps = within(wholeNumber(quality.fps, 30), 1, 60);
  return { fps, inputFps: within(wholeNumber(previewInputFps, fps), 1, fps) };
};

/**
 * The arguments for sending to a server. FFmpeg reads the stream key from a file that the host has opened. Without
 * `-tcp_nodelay`, the small RTMP chunks that some servers ask for share a packet.
 */
const toServer = ({ server }: OutputAddress): string[] => [
  ...[...AT_ONCE, '-flvflags', 'no_duration_filesize', '-rtmp_live', 'live'],
  // Without it, FFmpeg would send the stream key to any server, even one with an invalid certificate.
  ...(/^rtmps:/i.test(server) ? ['-tls_verify', '1'] : []),
  ...['-rw_timeout', `${CONNECTION_TIMEOUT_MS * 1000}`, '-fpre', `/dev/fd/${KEY_DESCRIPTOR}`, '-f', 'flv', server],
];
const outputArguments = ({ output, isCaptured }: StreamRequest): string[] => {
  if (!output) return ['-f', 'null', '-'];
  if (!isCaptured) return toServer(output);
  return [...AT_ONCE, '-flvflags', 'no_duration_filesize', '-flush_packets', '1', '-f', 'flv', 'pipe:1'];
};

/** The arguments for sending another FFmpeg's output unchanged. */
export const forwardArguments = (output: OutputAddress): string[] => [
  ...[...HEAD, '-probesize', '32768', '-analyzeduration', '0', '-f', 'flv', '-i', 'pipe:0'],
  ...['-map', '0', '-c', 'copy', ...toServer(output)],
];

type Sound = { input: string[]; output: string[] };
/**
 * Sound only arrives together with the page's pictures. Generated pictures get silence, because servers refuse a stream
 * without sound.
 */
export const hasPageSound = ({ inputMode, audioInputMode }: StreamRequest): boolean =>
  Boolean(inputMode) && audioInputMode === 'pcm-pipe';

/** With generated silence, FFmpeg needs `-shortest` to end together with its pictures. */
const soundOf = (request: StreamRequest, isPaced: boolean): Sound => {
  const { rate, channels } = soundFormat(request);
  const encode = (given: number, count: number) => [
    ...['-c:a', 'aac', '-b:a', `${wholeNumber(request.quality?.audioBitrate, 128)}k`],
    ...['-ar', `${given}`, '-ac', `${count}`],
  ];
  if (!hasPageSound(request))
    return { input: [...(isPaced ? ['-re'] : []), ...SILENCE], output: [...encode(44_100, 1), '-shortest'] };
  // Raw samples need no analysis.
  const format = ['-probesize', '32', '-analyzeduration', '0', '-f', 's16le', '-ar', `${rate}`, '-ac', `${channels}`];
  return {
    input: ['-thread_queue_size', '512', ...format, '-i', `pipe:${PCM_DESCRIPTOR}`],
    output: encode(rate, channels),
  };
};

/** The page has already encoded the picture, so FFmpeg only repackages it. */
const copyArguments = (request: StreamRequest): string[] => {
  const isMuxed = request.audioInputMode === 'muxed-fmp4';
  const sound = soundOf(request, true);
  return [
    ...['-fflags', '+genpts', ...PICTURES_AHEAD, '-f', 'mp4', '-i', 'pipe:0', ...(isMuxed ? [] : sound.input)],
    ...['-map', '0:v:0', '-map', isMuxed ? '0:a:0' : '1:a', '-c:v', 'copy'],
    ...(isMuxed ? ['-c:a', 'copy'] : sound.output),
    ...['-max_muxing_queue_size', '9999'],
  ];
};

type Pictures = { input: string[]; isPaced: boolean; usualBitrates: { small: number; large: number } };

const CAPTURED_BITRATES = { small: 2200, large: 3500 };
const OTHER_BITRATES = { small: 4000, large: 5000 };

const picturesOf = (request: StreamRequest): Pictures => {
  const { fps, inputFps } = pictureRate(request);
  const { width, height } = parseResolution(request.quality ?? {});
  const size = `${width}x${height}`;
  const later = correctionOf(request) > 0 ? ['-itsoffset', (correctionOf(request) / 1000).toFixed(3)] : [];
  if (request.inputMode === 'preview-mjpeg') {
    const reading = ['-fflags', '+genpts', '-probesize', '512k', '-analyzeduration', '200000', ...PICTURES_AHEAD];
    const input = [...reading, '-f', 'mjpeg', '-framerate', `${inputFps}`, ...later, '-i', 'pipe:0'];
    return { input, isPaced: true, usualBitrates: CAPTURED_BITRATES };
  }
  if (request.inputMode === 'preview-raw') {
    const format = ['-f', 'rawvideo', '-pix_fmt', 'rgba', '-video_size', size, '-framerate', `${inputFps}`];
    const input = ['-fflags', '+genpts', ...PICTURES_AHEAD, ...format, '-i', 'pipe:0'];
    return { input, isPaced: false, usualBitrates: CAPTURED_BITRATES };
  }
  if (request.inputMode === 'preview-webm') {
    const reading = ['-fflags', '+genpts', '-probesize', '512k', '-analyzeduration', '1000000'];
    return { input: [...reading, '-f', 'webm', '-i', 'pipe:0'], isPaced: true, usualBitrates: OTHER_BITRATES };
  }
  const source = request.isPlaceholder ? `color=c=black:size=${size}` : `testsrc2=size=${size}`;
  const input = ['-re', '-f', 'lavfi', '-i', `${source}:rate=${fps}`];
  return { input, isPaced: false, usualBitrates: OTHER_BITRATES };
};

const encodedArguments = (request: StreamRequest): string[] => {
  const { encoder, quality = {} } = request;
  const { input, isPaced, usualBitrates } = picturesOf(request);
  const { fps } = pictureRate(request);
  const { width, height } = parseResolution(quality);
  const usual = String(quality.resolution).includes('1280x720') ? usualBitrates.small : usualBitrates.large;
  const pixel = isHardwareEncoder(encoder) ? request.pixel : undefined;
  const pixelFormat = pixel ? pixel.pixFmt : 'yuv420p';
  const sound = soundOf(request, isPaced);
  const correction = correctionOf(request);
  return [
    ...[...(pixel?.preInput ?? []), ...input, ...sound.input, '-map', '0:v:0', '-map', '1:a', ...(pixel?.filter ?? [])],
    ...encoderArguments({
      encoder,
      quality,
      fps,
      bitrateKbps: wholeNumber(quality.videoBitrate, usual),
      frameThreads: Math.min(width, height) >= 1080,
    }),
    ...(pixelFormat ? ['-pix_fmt', pixelFormat] : []),
    ...(correction < 0 ? ['-filter:a', `adelay=${-correction}:all=1`] : []),
    ...sound.output,
  ];
};

const UNSAFE_RAW_PIPE =
  'The raw RGBA pipe (preview-raw) is not a supported capture path: a rawvideo byte pipe has no frame boundaries (frames shear on partial writes) and no container timestamps. Use webcodecs-h264. For local experiments only, set allowUnsafeRawPipe:true.';

const modeOf = ({ inputMode, isPlaceholder, output }: StreamRequest): string => {
  const goal = output ? 'rtmp' : 'local-validation';
  if (inputMode === 'webcodecs-h264') return `webcodecs-h264-${goal}`;
  if (inputMode === 'preview-raw' || inputMode === 'preview-mjpeg') return `${inputMode}-pipe-${goal}`;
  if (inputMode === 'preview-webm') return `preview-pipe-${goal}`;
  if (isPlaceholder) return `safe-placeholder-${goal}`;
  return output ? 'fallback-testsrc-rtmp' : 'fallback-local-validation';
};

/** Builds FFmpeg's arguments for a stream. */
export const buildFfmpegCommand = (request: StreamRequest): StreamCommand => {
  if (request.inputMode === 'preview-raw' && request.allowUnsafeRawPipe !== true) throw new Error(UNSAFE_RAW_PIPE);
  const isCopied = request.inputMode === 'webcodecs-h264';
  return {
    mode: modeOf(request),
    args: [...HEAD, ...(isCopied ? copyArguments(request) : encodedArguments(request)), ...outputArguments(request)],
    appliedAvSyncCorrectionMs: correctionOf(request),
  };
};
