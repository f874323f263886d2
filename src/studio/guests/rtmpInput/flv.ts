/** Reads FLV as a media server sends it: pieces of sound and picture in their order, each with its time. */

const START_BYTES = 13;
const HEADER_BYTES = 11;
/** The length of each piece is repeated after it. */
const TRAILER_BYTES = 4;
const KINDS: Record<number, FlvPiece['kind'] | undefined> = { 8: 'sound', 9: 'picture' };

export type FlvPiece = { kind: 'picture' | 'sound'; atMs: number; bytes: Uint8Array<ArrayBuffer> };

const joined = (one: Uint8Array<ArrayBuffer>, other: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> => {
  if (one.length === 0) return other;
  const whole = new Uint8Array(one.length + other.length);
  whole.set(one);
  whole.set(other, one.length);
  return whole;
};

const uint24 = (bytes: Uint8Array, at: number): number =>
  ((bytes[at] ?? 0) << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0);

/** Returns a function that takes the bytes as they arrive, in chunks of any size. */
export const createFlvReader = (onPiece: (piece: FlvPiece) => void) => {
  let pending: Uint8Array<ArrayBuffer> = new Uint8Array();
  let hasBegun = false;
  return (arrived: Uint8Array<ArrayBuffer>): void => {
    pending = joined(pending, arrived);
    let at = 0;
    if (!hasBegun) {
      if (pending.length < START_BYTES) return;
      if (String.fromCharCode(...pending.subarray(0, 3)) !== 'FLV') throw new Error('This is no FLV stream.');
      hasBegun = true;
      at = START_BYTES;
    }
    while (pending.length - at >= HEADER_BYTES) {
      const end = at + HEADER_BYTES + uint24(pending, at + 1);
      if (pending.length < end + TRAILER_BYTES) break;
      const kind = KINDS[pending[at] ?? 0];
      const atMs = uint24(pending, at + 4) + (pending[at + 7] ?? 0) * 2 ** 24;
      if (kind && end > at + HEADER_BYTES) onPiece({ kind, atMs, bytes: pending.slice(at + HEADER_BYTES, end) });
      at = end + TRAILER_BYTES;
    }
    pending = pending.slice(at);
  };
};

const H264 = 7;
const AAC = 10;
const SETUP = 0;
const MEDIA = 1;

/** `setup` configures the decoder and comes first. */
export type Readable =
  | { is: 'setup'; picture: VideoDecoderConfig }
  | { is: 'setup'; sound: AudioDecoderConfig }
  | { is: 'media'; isKey: boolean; timestampUs: number; data: Uint8Array<ArrayBuffer> };

const RATES = [96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000, 22_050, 16_000, 12_000, 11_025, 8000, 7350];

const hex = (bytes: Uint8Array): string => [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('');

/** Returns "unreadable" for a format other than H.264 and AAC, and `undefined` for a piece without content. */
export const readPiece = ({ kind, atMs, bytes }: FlvPiece): Readable | 'unreadable' | undefined => {
  const [first = 0, step] = bytes;
  if (kind === 'picture') {
    if ((first & 0x8f) !== H264) return 'unreadable';
    if (step === SETUP) {
      const description = bytes.slice(5);
      const codec = `avc1.${hex(description.subarray(1, 4))}`;
      return { is: 'setup', picture: { codec, description, optimizeForLatency: true } };
    }
    if (step !== MEDIA) return undefined;
    // A picture that others are decoded from is sent earlier than it is shown.
    const laterMs = (uint24(bytes, 2) << 8) >> 8;
    return { is: 'media', isKey: first >> 4 === 1, timestampUs: (atMs + laterMs) * 1000, data: bytes.slice(5) };
  }
  if (first >> 4 !== AAC) return 'unreadable';
  if (step !== SETUP) return { is: 'media', isKey: true, timestampUs: atMs * 1000, data: bytes.slice(2) };
  const description = bytes.slice(2);
  const [profile = 0, layout = 0] = description;
  return {
    is: 'setup',
    sound: {
      codec: `mp4a.40.${profile >> 3}`,
      sampleRate: RATES[((profile & 7) << 1) | (layout >> 7)] ?? 48_000,
      numberOfChannels: (layout >> 3) & 15 || 2,
      description,
    },
  };
};
