/*
 * Builds the opening lines of a stream's event log from the prepared request and command. It only
 * returns text, so the caller has to write it. The encoder's lines come first, then the mode,
 * binary, output and command, and last what depends on the input mode. The reasons are worked out
 * again here by comparing the requested encoder with the one in use.
 */
import { isHardwareEncoder, SOFTWARE_ENCODER } from './encoderArguments';
import type { PreparedStream } from './prepare';
import type { StreamRequest } from './streamArguments';

/**
 * Looked up by input mode. A generated picture has an empty mode and gets no such line.
 */
const INPUTS = {
  'preview-webm': 'preview-pipe input is active: outgoing video is captured from the Preview composer.',
  'preview-mjpeg': 'preview MJPEG pipe is active: outgoing video is captured from the Preview canvas, frame by frame.',
  'preview-raw':
    'preview raw RGBA pipe is active: outgoing video is captured from the Preview canvas without JPEG encoding.',
  'webcodecs-h264': 'WebCodecs fMP4 pipe is active: FFmpeg is demuxing container timestamps and copying H.264 video.',
};
const MUXED_INPUT =
  'WebCodecs fMP4 pipe is active: FFmpeg is demuxing one timestamped audio/video container and copying H.264 + AAC.';

const copyLine = (isMuxed: boolean): string =>
  isMuxed
    ? 'using WebCodecs H.264 + AAC in one fMP4 Vero stream; FFmpeg will mux with -c:v copy -c:a copy.'
    : 'using WebCodecs H.264 in fMP4 from the page; FFmpeg will demux timestamps and mux with -c:v copy.';

/** Why FFmpeg uses another encoder than the requested one. */
const encoderLines = ({ inputMode, audioInputMode, encoder, quality }: StreamRequest): string[] => {
  // A missing or empty request counts as the software encoder, so a hardware encoder is then
  // reported as a replacement.
  const asked = quality?.encoder || SOFTWARE_ENCODER;
  const isHardware = isHardwareEncoder(encoder);
  const told = (line: string, reason: string) => [
    `[ffmpeg:encoder] ${line}`,
    `[encoder] selected=${encoder} hardware=${isHardware} reason=${reason}`,
  ];
  // This must come before the comparison: the encoder is `copy` here, which would otherwise be
  // reported as a replacement for the requested one.
  if (inputMode === 'webcodecs-h264') return told(copyLine(audioInputMode === 'muxed-fmp4'), 'webcodecs-copy');
  const isCaptured = inputMode === 'preview-mjpeg';
  const capturedReason = isHardware ? 'preview-mjpeg-verified-hardware' : 'preview-pipe-software';
  if (encoder === asked) return told(`using ${encoder}.`, isCaptured ? capturedReason : 'requested');
  const instead = `using ${encoder} instead of ${asked}`;
  if (!isCaptured) return told(`${instead} for lower CPU load.`, 'auto-selected');
  // With captured JPEGs, a request for `h264_qsv` that runs on `libx264` gives "using libx264
  // instead of h264_qsv for stable Preview pipe startup."
  return told(
    `${instead}${isHardware ? ' (verified hardware).' : ' for stable Preview pipe startup.'}`,
    capturedReason,
  );
};

/**
 * `appliedMs` is the value after rounding and limiting, not the one the page asked for: a wanted
 * -400 arrives as -250 and reads "delay audio 250ms". The sign tells which side leads, and the
 * leading side is the one delayed.
 */
const correctionLine = (appliedMs: number, encoder: string): string => {
  const tell = (target: string, sign: string, mechanism: string, effect: string) =>
    `[av-correction] appliedMs=${appliedMs} target=${target} sign=${sign} mechanism=${mechanism} ` +
    `boundary=muxed-output expectedEffect="${effect}" path=preview-mjpeg-1080p encoder=${encoder}`;
  const delay = (what: string) => `delay ${what} ${Math.abs(appliedMs)}ms → push encodedAvOffsetMs toward 0`;
  if (appliedMs < 0) return tell('audio', 'audio-leads(video-audio<0)', 'adelay(audio-filtergraph)', delay('audio'));
  if (appliedMs > 0) return tell('video', 'video-leads(video-audio>0)', 'itsoffset(video-input)', delay('video'));
  return tell('none', 'zero', 'none', 'no correction');
};

/** The first lines for the event log, before FFmpeg writes any. Stream keys are not masked yet. */
export const startLines = (prepared: PreparedStream, ffmpegPath: string): string[] => {
  const { address, capturePath, request, mode, args, appliedAvSyncCorrectionMs } = prepared;
  const { inputMode, audioInputMode, encoder } = request;
  const isMuxed = inputMode === 'webcodecs-h264' && audioInputMode === 'muxed-fmp4';
  // The output line holds the address as it was given, including the key. The command line holds
  // at most the server, because FFmpeg reads the key through a descriptor. Quotes around arguments
  // with spaces only keep them readable; the process gets the array itself.
  return [
    ...encoderLines(request),
    `[ffmpeg] starting ${mode}`,
    `[ffmpeg] binary: ${ffmpegPath}`,
    `[ffmpeg] output: ${address || 'local validation only'}`,
    ...(capturePath ? [`[ffmpeg:diagnostic] preRtmpMuxPath=${capturePath}`] : []),
    `[ffmpeg] command: ffmpeg ${args.map((arg) => (arg.includes(' ') ? JSON.stringify(arg) : arg)).join(' ')}`,
    ...(inputMode ? [`[ffmpeg] ${isMuxed ? MUXED_INPUT : INPUTS[inputMode]}`] : []),
    ...(inputMode === 'preview-mjpeg' ? [correctionLine(appliedAvSyncCorrectionMs, encoder)] : []),
  ];
};
