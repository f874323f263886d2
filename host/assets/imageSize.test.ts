/*
 * Feeds hand-written header bytes to the size reader and compares the width and height that come
 * back. Damaged JPEGs and plain text must give undefined instead of an exception.
 */
import { expect, test } from 'vitest';
import { bytes, png } from '../testing/pictures.fixture';
import { readImageSize } from './imageSize';

/**
 * A table segment whose two payload bytes, 0xff 0xc0, look like the start of a frame. Only a
 * reader that skips the segment by its length of 4 gets to the real frame behind it.
 */
const HUFFMAN_TABLE = [0xff, 0xc4, 0, 4, 0xff, 0xc0];

test.each([
  ['PNG', png(500, 300), { width: 500, height: 300 }],
  [
    'progressive JPEG behind a table',
    bytes([0xff, 0xd8, ...HUFFMAN_TABLE, 0xff, 0xc2, 0, 17, 8, 1, 0x2c, 1, 0xf4]),
    { width: 500, height: 300 },
  ],
  ['JPEG that ends early', bytes([0xff, 0xd8, 0xff, 0xe0, 0xff, 0xff]), undefined],
  ['JPEG with an empty segment', bytes([0xff, 0xd8, 0xff, 0xe0, 0, 0]), undefined],
  [
    'WEBP',
    bytes('RIFF....WEBPVP8 ', [0, 0, 0, 0, 0, 0, 0, 0, 0, 0], [0xf4, 0x41, 0x2c, 0x41]),
    { width: 500, height: 300 },
  ],
  ['lossless WEBP', bytes('RIFF....WEBPVP8L', [0, 0, 0, 0, 0x2f], [0xf3, 0xc1, 0x4a, 0]), { width: 500, height: 300 }],
  [
    'extended WEBP',
    bytes('RIFF....WEBPVP8X', [0, 0, 0, 0, 0, 0, 0, 0], [0xf3, 1, 0, 0x2b, 1, 0]),
    { width: 500, height: 300 },
  ],
  ['GIF', bytes('GIF89a', [0xf4, 1, 0x2c, 1]), { width: 500, height: 300 }],
  ['text', bytes('This is no picture, whatever its name says.'), undefined],
])('the size of a %s', (_kind, picture, size) => expect(readImageSize(picture)).toEqual(size));
