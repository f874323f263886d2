/*
 * Decides from the extension and the size in the picture's header bytes whether a picture can be a
 * watermark. The first check that fails determines the code and the message, and a picture that
 * passes returns its width and height.
 */
import type { WatermarkRefusal } from '../../bridge/broadcast/watermark';
import { type PixelSize, readImageSize } from '../assets/imageSize';

export const WATERMARK_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp'] as const;
const WATERMARK_MIN_SIDE = 240;

const REFUSALS: Record<WatermarkRefusal, string> = {
  'unsupported-type': 'Use a PNG, JPEG or WEBP image for the watermark.',
  unreadable: 'This image could not be read. Use a PNG, JPEG or WEBP image.',
  'too-small': `The logo is too small - use an image at least ${WATERMARK_MIN_SIDE} pixels on its longer side.`,
};

/**
 * A refusal has a width and height only if the picture could be measured, which is the case for
 * 'too-small'.
 */
type Checked =
  ({ ok: true } & PixelSize) | ({ ok: false; code: WatermarkRefusal; message: string } & Partial<PixelSize>);

/** The service checks this again. Checking here spares the operator an upload that would be refused. */
export const validateWatermarkImage = ({ extension, buffer }: { extension: string; buffer: Uint8Array }): Checked => {
  const refuse = (code: WatermarkRefusal, size?: PixelSize): Checked => ({
    ok: false,
    code,
    message: REFUSALS[code],
    ...size,
  });
  // The comparison is exact, so the extension must come in lower case and without a dot.
  if (!WATERMARK_EXTENSIONS.some((known) => known === extension)) return refuse('unsupported-type');
  const size = readImageSize(buffer);
  if (!size || size.width <= 0 || size.height <= 0) return refuse('unreadable');
  // Only the longer side counts: 100 x 240 passes, 239 x 100 does not.
  if (Math.max(size.width, size.height) < WATERMARK_MIN_SIDE) return refuse('too-small', size);
  return { ok: true, ...size };
};
