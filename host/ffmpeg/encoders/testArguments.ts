import { encoderArguments, type HwPixel } from '../stream/encoderArguments';

/** The requirements of a typical broadcast. */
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

/** The pixel formats to try with each encoder, the fastest first. */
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

/** Tests whether the encoder works at all, and is fast enough. */
export const plainTest = (encoder: string): string[] => [
  ...['-hide_banner', '-nostdin', ...SYNTHETIC, '-t', '4', ...encoding(encoder), ...NOWHERE],
];

export const filmMaking = (file: string): string[] => [
  ...['-hide_banner', '-nostdin', '-y', ...SYNTHETIC, '-t', '3', '-c:v', 'mjpeg', '-q:v', '3', '-f', 'mjpeg', file],
];

/** Tests the encoder with a page's kind of pictures: JPEGs that are read, converted and encoded. */
export const filmTest = (encoder: string, { preInput, filter, pixFmt }: HwPixel, film: string): string[] => [
  ...['-hide_banner', '-nostdin', ...preInput, '-f', 'mjpeg', '-framerate', `${PICTURE.fps}`, '-i', film],
  ...['-map', '0:v:0', ...filter, ...encoding(encoder), ...(pixFmt ? ['-pix_fmt', pixFmt] : []), ...NOWHERE],
];
