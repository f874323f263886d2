/** A small file can hold a picture that takes seconds to decode. The show would stand still for that time. */
const MOST_MEGAPIXELS = 40;
export const TOO_MANY_PIXELS = `Image is too large. Please choose one under ${MOST_MEGAPIXELS} megapixels.`;

export type PixelSize = { width: number; height: number };

const textAt = (bytes: Uint8Array, start: number): string => String.fromCharCode(...bytes.subarray(start, start + 4));
/**
 * The array may be a view into a larger buffer, so its own offset and length must be passed on.
 */
const numbersOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/**
 * Walks from marker to marker until a frame segment gives the size. Each branch of the loop moves
 * the position forward itself.
 */
const jpegSize = (bytes: Uint8Array): PixelSize | undefined => {
  const numbers = numbersOf(bytes);
  // Starts behind the two opening bytes. The bound keeps the furthest read, the width in bytes at
  // + 7 and at + 8, inside the array.
  for (let at = 2; at + 9 < bytes.length; ) {
    const marker = bytes[at + 1] ?? 0;
    if (bytes[at] !== 0xff) at += 1;
    else if (marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else {
      const length = numbers.getUint16(at + 2);
      // Three markers in this range hold tables, not a picture.
      const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
      if (isFrame) return { height: numbers.getUint16(at + 5), width: numbers.getUint16(at + 7) };
      if (length < 2) return undefined;
      // The length counts its own two bytes but not the marker's: from position 2, a length of 4
      // leads to 8.
      at += 2 + length;
    }
  }
  return undefined;
};

const webpSize = (bytes: Uint8Array): PixelSize | undefined => {
  const numbers = numbersOf(bytes);
  const threeBytesAt = (at: number) => numbers.getUint16(at, true) + numbers.getUint8(at + 2) * 0x10000;
  switch (textAt(bytes, 12)) {
    case 'VP8 ':
      return { width: numbers.getUint16(26, true) & 0x3fff, height: numbers.getUint16(28, true) & 0x3fff };
    case 'VP8L': {
      const packed = numbers.getUint32(21, true);
      // Both sides are stored less one, in 14 bits each: 0x4ac1f3 holds 499 and 299, which gives
      // 500 by 300.
      return { width: (packed & 0x3fff) + 1, height: ((packed >>> 14) & 0x3fff) + 1 };
    }
    case 'VP8X':
      return { width: threeBytesAt(24) + 1, height: threeBytesAt(27) + 1 };
    default:
      return undefined;
  }
};

/** Reads the size from the file's header, without decoding the picture. */
export const readImageSize = (bytes: Uint8Array): PixelSize | undefined => {
  // PNG reads up to byte 23. WebP reaches byte 29, hence its own check below.
  if (bytes.length < 24) return undefined;
  const numbers = numbersOf(bytes);
  if (textAt(bytes, 0) === '\x89PNG' && textAt(bytes, 12) === 'IHDR')
    return { width: numbers.getUint32(16), height: numbers.getUint32(20) };
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return jpegSize(bytes);
  if (textAt(bytes, 0) === 'GIF8') return { width: numbers.getUint16(6, true), height: numbers.getUint16(8, true) };
  const isWebp = textAt(bytes, 0) === 'RIFF' && textAt(bytes, 8) === 'WEBP' && bytes.length >= 30;
  return isWebp ? webpSize(bytes) : undefined;
};

/**
 * An unreadable size counts as zero and passes, as do exactly 40 million pixels.
 */
export const hasTooManyPixels = (bytes: Uint8Array): boolean => {
  const { width, height } = readImageSize(bytes) ?? { width: 0, height: 0 };
  return width * height > MOST_MEGAPIXELS * 1_000_000;
};
