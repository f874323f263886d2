/**
 * The small part of the Matroska format that carries picture and sound to FFmpeg through a pipe. Unlike RTP over a
 * socket, a pipe loses nothing, and every block has its exact time.
 */

const PICTURE_TRACK = 1;
const SOUND_TRACK = 2;
/**
 * The leading 0x01 announces an eight-byte length, and all value bits set to one mean that the
 * length is unknown.
 */
const UNKNOWN_LENGTH = Buffer.from([0x01, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff]);

/**
 * Writes each length in eight bytes, with bit 56 as the marker for that width: 5 becomes 01 00 00
 * 00 00 00 00 05.
 */
const lengthOf = (size: number): Buffer => {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64BE(BigInt(size) | (1n << 56n));
  return bytes;
};
/**
 * The id already contains its own width marker, so its hex digits are written as they are. Their
 * number must be even, or Buffer.from would drop the last one.
 */
const element = (id: number, ...content: Buffer[]): Buffer => {
  const name = Buffer.from(id.toString(16), 'hex');
  const size = content.reduce((sum, part) => sum + part.length, 0);
  return Buffer.concat([name, lengthOf(size), ...content]);
};
/**
 * Takes whole numbers from 0 up; BigInt throws on a fraction, and the unsigned write throws on a
 * negative value.
 */
const whole = (id: number, value: number): Buffer => {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64BE(BigInt(value));
  return element(id, bytes);
};
const real = (id: number, value: number): Buffer => {
  const bytes = Buffer.alloc(8);
  bytes.writeDoubleBE(value);
  return element(id, bytes);
};
const text = (id: number, value: string): Buffer => element(id, Buffer.from(value));

/** "OpusHead", version 1, 2 channels, nothing skipped at the start, 48000 Hz, no gain, plain stereo. */
const OPUS_HEAD = Buffer.concat([Buffer.from('OpusHead'), Buffer.from([1, 2, 0, 0, 0x80, 0xbb, 0, 0, 0, 0, 0])]);

export type StreamFormat = { width: number; height: number; frameRate: number; parameterSets: Buffer };

const pictureTrack = ({ width, height, frameRate, parameterSets }: StreamFormat): Buffer =>
  element(
    0xae,
    whole(0xd7, PICTURE_TRACK),
    whole(0x73c5, PICTURE_TRACK),
    whole(0x83, 1),
    whole(0x23e383, Math.round(1e9 / frameRate)),
    text(0x86, 'V_MPEG4/ISO/AVC'),
    element(0x63a2, parameterSets),
    element(0xe0, whole(0xb0, width), whole(0xba, height)),
  );

/** Without a format there is only sound. */
export const streamStart = (format?: StreamFormat): Buffer => {
  const sound = element(
    0xae,
    whole(0xd7, SOUND_TRACK),
    whole(0x73c5, SOUND_TRACK),
    whole(0x83, 2),
    text(0x86, 'A_OPUS'),
    element(0x63a2, OPUS_HEAD),
    element(0xe1, real(0xb5, 48_000), whole(0x9f, 2)),
  );
  // The segment gets an unknown length because blocks follow for as long as the program runs. The
  // time unit is 1,000,000 ns, so blocks can state their times in plain milliseconds.
  return Buffer.concat([
    element(0x1a45dfa3, text(0x4282, 'matroska'), whole(0x4287, 4), whole(0x4285, 2)),
    Buffer.from('18538067', 'hex'),
    UNKNOWN_LENGTH,
    element(0x1549a966, whole(0x2ad7b1, 1_000_000), text(0x4d80, 'media'), text(0x5741, 'media')),
    element(0x1654ae6b, ...(format ? [pictureTrack(format)] : []), sound),
  ]);
};

/**
 * Each block gets a cluster of its own that holds the full time, which leaves the block's signed
 * 16-bit offset at 0. Otherwise that offset could reach only 32,767 ms past its cluster.
 */
const block = (track: number, atMs: number, isKey: boolean, bytes: Buffer): Buffer =>
  element(0x1f43b675, whole(0xe7, atMs), element(0xa3, Buffer.from([0x80 | track, 0, 0, isKey ? 0x80 : 0]), bytes));

export const pictureBlock = (atMs: number, isKey: boolean, bytes: Buffer): Buffer =>
  block(PICTURE_TRACK, atMs, isKey, bytes);
/**
 * Sound is marked as key throughout, because decoding can start at any Opus packet.
 */
export const soundBlock = (atMs: number, bytes: Buffer): Buffer => block(SOUND_TRACK, atMs, true, bytes);
