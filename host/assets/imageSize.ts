/** A small file can hold a picture that takes seconds to decode, and the show would stand still for as long. */
const MOST_MEGAPIXELS = 40;
export const TOO_MANY_PIXELS = `Image is too large. Please choose one under ${MOST_MEGAPIXELS} megapixels.`;

export type PixelSize = { width: number; height: number };

const textAt = (bytes: Buffer, start: number): string => bytes.toString('latin1', start, start + 4);

const jpegSize = (bytes: Buffer): PixelSize | undefined => {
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

const webpSize = (bytes: Buffer): PixelSize | undefined => {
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
export const readImageSize = (bytes: Buffer): PixelSize | undefined => {
  if (bytes.length < 24) return undefined;
  if (textAt(bytes, 0) === '\x89PNG' && textAt(bytes, 12) === 'IHDR')
    return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) };
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return jpegSize(bytes);
  if (textAt(bytes, 0) === 'GIF8') return { width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) };
  const isWebp = textAt(bytes, 0) === 'RIFF' && textAt(bytes, 8) === 'WEBP' && bytes.length >= 30;
  return isWebp ? webpSize(bytes) : undefined;
};

export const hasTooManyPixels = (bytes: Buffer): boolean => {
  const { width, height } = readImageSize(bytes) ?? { width: 0, height: 0 };
  return width * height > MOST_MEGAPIXELS * 1_000_000;
};
