/** RTMP cuts its messages into chunks, so that a large picture does not hold up the sound. */

export type Message = { type: number; atMs: number; bytes: Buffer };

export const MESSAGE = {
  chunkSize: 1,
  acknowledgement: 3,
  windowSize: 5,
  bandwidth: 6,
  sound: 8,
  picture: 9,
  command: 20,
};

/** Every message of the server fits into one chunk of this size. */
export const OWN_CHUNK_SIZE = 4096;

/** An encoder uses one for its commands, and one each for picture and sound. */
const MOST_STREAMS = 16;

/** A time that does not fit into three bytes takes four more after the header. */
const LONG_TIME = 0xffffff;
/** The header sizes of the four forms of a chunk. Shorter ones leave out what is the same as in the message before. */
const HEADER_BYTES = [11, 7, 3, 0];

type ChunkStream = {
  /** As in the last header: a time, or the difference from the message before. */
  time: number;
  isLongTime: boolean;
  atMs: number;
  length: number;
  type: number;
  parts: Buffer[];
  missing: number;
};

/** Anybody on the network can reach the port, so `longestMessage` limits the memory until a stream key is accepted. */
export const createChunkReader = (
  onMessage: (message: Message) => void,
  longestMessage = () => Number.POSITIVE_INFINITY,
) => {
  const streams = new Map<number, ChunkStream>();
  let chunkSize = 128;
  let pending: Buffer = Buffer.alloc(0);

  const finish = ({ type, atMs, parts }: ChunkStream) => {
    const bytes = Buffer.concat(parts);
    if (type === MESSAGE.chunkSize) chunkSize = Math.max(1, bytes.readUInt32BE() & 0x7fffffff);
    else onMessage({ type, atMs, bytes });
  };

  /** Returns how many bytes the first chunk of `pending` took, or 0 if it is still incomplete. */
  const readChunk = (): number => {
    const first = pending[0] ?? 0;
    const form = first >> 6;
    const idBytes = [2, 3][first & 0x3f] ?? 1;
    const headerBytes = HEADER_BYTES[form] ?? 0;
    let at = idBytes + headerBytes;
    if (pending.length < at) return 0;
    const id = idBytes === 1 ? first & 0x3f : pending.readUIntLE(1, idBytes - 1) + 64;
    const known = streams.get(id);
    if (!known && form !== 0) throw new Error('A chunk refers to a message that never came.');

    const stream: ChunkStream = known
      ? { ...known }
      : { time: 0, isLongTime: false, atMs: 0, length: 0, type: 0, parts: [], missing: 0 };
    if (headerBytes >= 3) {
      stream.time = pending.readUIntBE(idBytes, 3);
      stream.isLongTime = stream.time === LONG_TIME;
    }
    if (headerBytes >= 7) {
      stream.length = pending.readUIntBE(idBytes + 3, 3);
      stream.type = pending.readUInt8(idBytes + 6);
    }
    if (stream.isLongTime) {
      if (pending.length < at + 4) return 0;
      stream.time = pending.readUInt32BE(at);
      at += 4;
    }
    if (stream.length > longestMessage()) throw new Error('A message is too long.');
    if (!known && streams.size === MOST_STREAMS) throw new Error('There are too many messages at once.');
    const begins = stream.missing === 0;
    if (begins) {
      stream.atMs = (form === 0 ? stream.time : stream.atMs + stream.time) >>> 0;
      stream.missing = stream.length;
      stream.parts = [];
    }
    const size = Math.min(stream.missing, chunkSize);
    if (pending.length < at + size) return 0;
    stream.parts.push(pending.subarray(at, at + size));
    stream.missing -= size;
    streams.set(id, stream);
    if (stream.missing === 0) finish(stream);
    return at + size;
  };

  return (bytes: Buffer): void => {
    pending = pending.length > 0 ? Buffer.concat([pending, bytes]) : bytes;
    while (pending.length > 0) {
      const taken = readChunk();
      if (taken === 0) return;
      pending = pending.subarray(taken);
    }
  };
};

export const writeMessage = (type: number, bytes: Buffer, streamId = 0): Buffer => {
  const header = Buffer.alloc(12);
  header.writeUInt8(type === MESSAGE.command ? 3 : 2);
  header.writeUIntBE(bytes.length, 4, 3);
  header.writeUInt8(type, 7);
  header.writeUInt32LE(streamId, 8);
  return Buffer.concat([header, bytes]);
};
