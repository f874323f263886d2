/** FLV holds picture and sound as RTMP carries them, each piece with its time. */

/** `kind` has the same numbers in RTMP and FLV: 8 is sound, 9 is picture. */
export type Piece = { kind: number; atMs: number; bytes: Buffer };

const PICTURE = 9;
const H264 = 7;
const AAC = 10;
const IS_SETUP = 0;

/** The header of a file with sound and picture. */
export const FLV_START = Buffer.from('464c5601050000000900000000', 'hex');

export const flvPiece = ({ kind, atMs, bytes }: Piece): Buffer => {
  const header = Buffer.alloc(11);
  header.writeUInt8(kind);
  header.writeUIntBE(bytes.length, 1, 3);
  header.writeUIntBE(atMs & 0xffffff, 4, 3);
  header.writeUInt8(atMs >>> 24, 7);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(header.length + bytes.length);
  return Buffer.concat([header, bytes, length]);
};

export const isPicture = ({ kind }: Piece): boolean => kind === PICTURE;

/** Says whether a decoder needs this piece before its first picture or sound. */
export const isSetup = ({ kind, bytes }: Piece): boolean => {
  const [first = 0, second] = bytes;
  const codec = kind === PICTURE ? first & 0x0f : first >> 4;
  return codec === (kind === PICTURE ? H264 : AAC) && second === IS_SETUP;
};

export const isKeyPicture = (piece: Piece): boolean => isPicture(piece) && ((piece.bytes[0] ?? 0) & 0x70) === 0x10;
