import type { EncoderQuality } from '../../../bridge/broadcast/ffmpegStream';

/** The form in which a hardware encoder takes its pictures. Which one works is found out by trying. */
export type HwPixel = { preInput: string[]; filter: string[]; pixFmt?: string };

/** Works on every computer. Whoever asks for nothing else gets it. */
export const SOFTWARE_ENCODER = 'libx264';
/** The preferred one first. */
export const HARDWARE_ENCODERS: ReadonlySet<string> = new Set(['h264_nvenc', 'h264_qsv', 'h264_amf']);
export const isHardwareEncoder = (encoder: string): boolean => HARDWARE_ENCODERS.has(encoder);

/** A viewer can begin to watch at a key picture, so there is one every two seconds, and none in between. */
const KEY_PICTURE_SECONDS = 2;

type Given = {
  encoder: string;
  quality: EncoderQuality;
  bitrateKbps: number;
  fps: number;
  /** Several pictures at once: slower by a picture, and the only way to encode a large one in time. */
  frameThreads?: boolean;
};

/** What FFmpeg is told of an encoder, on air as well as when it is only tried. */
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
