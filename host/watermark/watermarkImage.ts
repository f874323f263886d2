import type { WatermarkRefusal } from '../../bridge/watermark';

export const WATERMARK_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp'] as const;
const WATERMARK_MIN_SIDE = 240;

const REFUSALS: Record<WatermarkRefusal, string> = {
  'unsupported-type': 'Use a PNG, JPEG or WEBP image for the watermark.',
  unreadable: 'This image could not be read. Use a PNG, JPEG or WEBP image.',
  'too-small': `The logo is too small - use an image at least ${WATERMARK_MIN_SIDE} pixels on its longer side.`,
};

type Size = { width: number; height: number };

const textAt = (bytes: Buffer, start: number): string => bytes.toString('latin1', start, start + 4);

const jpegSize = (bytes: Buffer): Size | undefined => {
  for (let at = 2; at + 9 < bytes.length; ) {
    const marker = bytes[at + 1] ?? 0;
    if (bytes[at] !== 0xff) at += 1;
    else if (marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else {
      const length = bytes.readUInt16BE(at + 2);
      // Of this range, three hold tables and no picture.
      const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
      if (isFrame) return { height: bytes.readUInt16BE(at + 5), width: bytes.readUInt16BE(at + 7) };
      if (length < 2) return undefined;
      at += 2 + length;
    }
  }
  return undefined;
};

const webpSize = (bytes: Buffer): Size | undefined => {
  switch (textAt(bytes, 12)) {
    case 'VP8 ':
      return { width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff };
    case 'VP8L': {
      const packed = bytes.readUInt32LE(21);
      return { width: (packed & 0x3fff) + 1, height: ((packed >>> 14) & 0x3fff) + 1 };
    }
    case 'VP8X':
      return { width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 };
    default:
      return undefined;
  }
};

/** From the picture's head, without decoding it. */
export const readImageSize = (bytes: Buffer): Size | undefined => {
  if (bytes.length < 24) return undefined;
  if (textAt(bytes, 0) === '\x89PNG' && textAt(bytes, 12) === 'IHDR')
    return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) };
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return jpegSize(bytes);
  const isWebp = textAt(bytes, 0) === 'RIFF' && textAt(bytes, 8) === 'WEBP' && bytes.length >= 30;
  return isWebp ? webpSize(bytes) : undefined;
};

type Checked = ({ ok: true } & Size) | ({ ok: false; code: WatermarkRefusal; message: string } & Partial<Size>);

/** The service checks again; this keeps the operator from waiting for an upload that it would refuse. */
export const validateWatermarkImage = ({ extension, buffer }: { extension: string; buffer: Buffer }): Checked => {
  const refuse = (code: WatermarkRefusal, size?: Size): Checked => ({
    ok: false,
    code,
    message: REFUSALS[code],
    ...size,
  });
  if (!WATERMARK_EXTENSIONS.some((known) => known === extension)) return refuse('unsupported-type');
  const size = readImageSize(buffer);
  if (!size || size.width <= 0 || size.height <= 0) return refuse('unreadable');
  if (Math.max(size.width, size.height) < WATERMARK_MIN_SIDE) return refuse('too-small', size);
  return { ok: true, ...size };
};
