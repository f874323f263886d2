import type { EncoderQuality } from '../../../bridge/broadcast/ffmpegStream';

/** The pixel format for a hardware encoder. Tests find out which one works. */
export type HwPixel = { preInput: string[]; filter: string[]; pixFmt?: string };

/** Works on every computer, and is the default. */
export const SOFTWARE_ENCODER = 'libx264';
/** The preferred one first. */
export const HARDWARE_ENCODERS: ReadonlySet<string> = new Set(['h264_nvenc', 'h264_qsv', 'h264_amf']);
export const isHardwareEncoder = (encoder: string): boolean => HARDWARE_ENCODERS.has(encoder);

/** Viewers can join at a key frame, so there is one every two seconds, and none in between. */
const KEY_PICTURE_SECONDS = 2;

type Given = {
  encoder: string;
  quality: EncoderQuality;
  bitrateKbps: number;
  fps: number;
  /**
   * Encodes several frames in parallel. This adds a frame of delay, but only then are large pictures encoded in time.
   */
  frameThreads?: boolean;
};

/** The arguments for an encoder. Broadcasts and tests use the same ones. */
export const encoderArguments = ({ encoder, quality, bitrateKbps, fps, frameThreads = false }: Given): string[] => {
  const isFast = quality.lowLatency === true || quality.outputMode === 'Performance';
  const rate = `${bitrateKbps}k`;
  const constantRate = [
    ...['-b:v', rate, '-minrate', rate, '-maxrate', rate],
    ...['-bufsize', `${isFast ? bitrateKbps : 2 * bitrateKbps}k`, '-r', `${fps}`],
  ];
  const interval = KEY_PICTURE_SECONDS * fps;
  const keyPictures = ['-g', `${interval}`];
  const plainPictures = ['-bf', '0', '-profile:v', 'main'];
  const own: Record<string, string[]> = {
    libx264: [
      ...['-preset', isFast ? 'ultrafast' : 'veryfast'],
      ...(quality.lowLatency && !frameThreads ? ['-tune', 'zerolatency'] : []),
      ...[...constantRate, ...keyPictures, '-keyint_min', `${interval}`, '-profile:v', 'main', '-bf', '0'],
      ...['-x264-params', `keyint=${interval}:min-keyint=${interval}:scenecut=0:nal-hrd=cbr:force-cfr=1`],
    ],
    h264_nvenc: [
      ...['-preset', isFast ? 'p1' : 'p4', '-tune', isFast ? 'll' : 'hq', '-rc', 'cbr'],
      ...[...constantRate, ...keyPictures, ...plainPictures],
    ],
    h264_qsv: ['-preset', 'veryfast', '-look_ahead', '0', ...constantRate, ...keyPictures, ...plainPictures],
    h264_amf: [
      ...['-usage', 'lowlatency', '-quality', isFast ? 'speed' : 'balanced', '-rc', 'cbr'],
      ...[...constantRate, ...keyPictures, ...plainPictures],
    ],
  };
  return ['-c:v', encoder, ...(own[encoder] ?? [...constantRate, ...keyPictures, '-keyint_min', `${interval}`])];
};
