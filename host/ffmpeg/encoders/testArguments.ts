import { encoderArguments, type HwPixel } from '../stream/encoderArguments';

/** What a broadcast asks of an encoder. */
const PICTURE = { size: '1920x1080', fps: 30, bitrateKbps: 4500 };
const SYNTHETIC = ['-f', 'lavfi', '-i', `testsrc2=size=${PICTURE.size}:rate=${PICTURE.fps}`];
const NOWHERE = ['-f', 'null', '-'];

export type PixelVariant = HwPixel & { label: string };

const IN_NV12 = ['-vf', 'format=nv12'];
const UPLOADED = ['-vf', 'format=nv12,hwupload=extra_hw_frames=64'];
const variant = (label: string, pixel: Partial<HwPixel>): PixelVariant => ({
  label,
  preInput: [],
  filter: [],
  ...pixel,
});

/** The forms in which each encoder may take its pictures, the lightest first. */
export const PIXEL_VARIANTS: Readonly<Record<string, readonly PixelVariant[]>> = {
  h264_nvenc: [variant('yuv420p', { pixFmt: 'yuv420p' }), variant('nv12-filter', { filter: IN_NV12, pixFmt: 'nv12' })],
  h264_qsv: [
    variant('nv12', { pixFmt: 'nv12' }),
    variant('yuv420p', { pixFmt: 'yuv420p' }),
    variant('hwupload', { filter: UPLOADED }),
    variant('device', { preInput: ['-init_hw_device', 'qsv=hw', '-filter_hw_device', 'hw'], filter: UPLOADED }),
  ],
  h264_amf: [
    variant('yuv420p', { pixFmt: 'yuv420p' }),
    variant('nv12', { pixFmt: 'nv12' }),
    variant('nv12-filter', { filter: IN_NV12 }),
  ],
};

const encoding = (encoder: string): string[] => encoderArguments({ encoder, quality: {}, ...PICTURE });

/** Whether the encoder opens at all, and keeps up. */
export const plainTest = (encoder: string): string[] => [
  ...['-hide_banner', '-nostdin', ...SYNTHETIC, '-t', '4', ...encoding(encoder), ...NOWHERE],
];

export const filmMaking = (file: string): string[] => [
  ...['-hide_banner', '-nostdin', '-y', ...SYNTHETIC, '-t', '3', '-c:v', 'mjpeg', '-q:v', '3', '-f', 'mjpeg', file],
];

/** The way that the pictures of a page take: JPEGs are read, converted and encoded. */
export const filmTest = (encoder: string, { preInput, filter, pixFmt }: HwPixel, film: string): string[] => [
  ...['-hide_banner', '-nostdin', ...preInput, '-f', 'mjpeg', '-framerate', `${PICTURE.fps}`, '-i', film],
  ...['-map', '0:v:0', ...filter, ...encoding(encoder), ...(pixFmt ? ['-pix_fmt', pixFmt] : []), ...NOWHERE],
];
