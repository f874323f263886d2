import { crc32, deflateSync } from 'node:zlib';
import type { Size, Still } from './jobs';

/** Blue, green, red and alpha for each pixel. In the picture of a window or display, the fourth byte has no meaning. */
type Picture = Size & { pixels: Uint8Array; hasAlpha: boolean };

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const PNG_BITS_AND_COLOURS = [8, 6];
const LARGEST_ICON = 64;

/** Scales down to fit, keeping the shape. Smaller pictures keep their size. */
const fitInto = ({ width, height }: Size, room: Size): Size => {
  const scale = Math.min(1, room.width / width, room.height / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
};

/**
 * The rows of a PNG. Each pixel is the mean of the original pixels that it covers, so small text turns grey, not
 * ragged.
 */
const scaledRows = ({ pixels, hasAlpha, ...from }: Picture, { width, height }: Size): Buffer => {
  const rows = Buffer.alloc(height * (1 + width * 4));
  let to = 0;
  for (let y = 0; y < height; y++) {
    const top = Math.floor((y * from.height) / height);
    const bottom = Math.floor(((y + 1) * from.height) / height);
    // Each row begins with its filter type: none.
    to += 1;
    for (let x = 0; x < width; x++) {
      const left = Math.floor((x * from.width) / width);
      const right = Math.floor(((x + 1) * from.width) / width);
      let blue = 0;
      let green = 0;
      let red = 0;
      let alpha = 0;
      for (let row = top; row < bottom; row++) {
        for (let at = (row * from.width + left) * 4; at < (row * from.width + right) * 4; at += 4) {
          blue += pixels[at] ?? 0;
          green += pixels[at + 1] ?? 0;
          red += pixels[at + 2] ?? 0;
          alpha += pixels[at + 3] ?? 0;
        }
      }
      const count = (bottom - top) * (right - left);
      rows[to++] = red / count;
      rows[to++] = green / count;
      rows[to++] = blue / count;
      rows[to++] = hasAlpha ? alpha / count : 255;
    }
  }
  return rows;
};

const word = (value: number): Buffer => {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
};

const chunk = (type: string, ...parts: Buffer[]): Buffer => {
  const body = Buffer.concat([Buffer.from(type), ...parts]);
  return Buffer.concat([word(body.length - type.length), body, word(crc32(body))]);
};

export const stillOf = (picture: Picture, room: Size): Still => {
  const size = fitInto(picture, room);
  const png = Buffer.concat([
    PNG_SIGNATURE,
    chunk('IHDR', word(size.width), word(size.height), Buffer.from([...PNG_BITS_AND_COLOURS, 0, 0, 0])),
    chunk('IDAT', deflateSync(scaledRows(picture, size), { level: 1 })),
    chunk('IEND'),
  ]);
  return { ...size, dataUrl: `data:image/png;base64,${png.toString('base64')}` };
};

/** Reads the best icon from those that an application offers. They follow each other as width, height and pixels. */
export const iconOf = (offered: Buffer): Still | undefined => {
  let largest: Picture | undefined;
  for (let at = 0; at + 8 <= offered.length; ) {
    const width = offered.readUInt32LE(at);
    const height = offered.readUInt32LE(at + 4);
    const end = at + 8 + width * height * 4;
    if (width * height === 0 || end > offered.length) break;
    if (width > (largest?.width ?? 0))
      largest = { width, height, pixels: offered.subarray(at + 8, end), hasAlpha: true };
    at = end;
  }
  return largest && stillOf(largest, { width: LARGEST_ICON, height: LARGEST_ICON });
};
