/*
 * Runs the server's side of one RTMP connection. Bytes from the socket go through the greeting and
 * then the chunk reader, which hands whole messages to `onMessage`. Commands are looked up in a
 * table, while picture and sound go to `place`. That variable ties the parts together: `publish`
 * sets it, media is dropped while it is unset, and the limit on message length is lifted once it
 * is set. Anything thrown while bytes are read destroys the socket, and its `close` event gives up
 * the place.
 */
import { randomBytes } from 'node:crypto';
import type { Socket } from 'node:net';
import { type AmfValue, readAmf, writeAmf } from './amf';
import { createChunkReader, MESSAGE, type Message, OWN_CHUNK_SIZE, writeMessage } from './chunks';
import type { Entrance } from './entrance';

const VERSION = 3;
const GREETING_BYTES = 1536;
const SILENT_FOR_MS = 20_000;
const ACKNOWLEDGE_EVERY = 2_500_000;
const MEDIA_STREAM = 1;
/** Commands are short, and nothing else comes before the stream key. */
const LONGEST_COMMAND = 64 * 1024;

const number32 = (value: number): Buffer => {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
};

/** Answers the encoder's greeting, and passes on everything after it. */
const createGreeting = (socket: Socket, onBytes: (bytes: Buffer) => void) => {
  let pending: Buffer = Buffer.alloc(0);
  let step: 'hello' | 'echo' | 'done' = 'hello';
  return (bytes: Buffer) => {
    if (step === 'done') return onBytes(bytes);
    pending = Buffer.concat([pending, bytes]);
    // The version byte comes before the greeting, so 1537 bytes are needed, hence more than
    // `GREETING_BYTES`.
    if (step === 'hello' && pending.length > GREETING_BYTES) {
      if (pending[0] !== VERSION) throw new Error('This is not an RTMP connection.');
      const own = Buffer.concat([Buffer.alloc(8), randomBytes(GREETING_BYTES - 8)]);
      // The reply holds the version, the server's own greeting and the encoder's greeting sent
      // back: 1 + 1536 + 1536 = 3073 bytes.
      socket.write(Buffer.concat([Buffer.from([VERSION]), own, pending.subarray(1, GREETING_BYTES + 1)]));
      pending = pending.subarray(GREETING_BYTES + 1);
      step = 'echo';
    }
    // This is no `else`, because one piece may hold the end of the greeting, the whole echo and
    // the first chunks.
    if (step === 'echo' && pending.length >= GREETING_BYTES) {
      step = 'done';
      onBytes(pending.subarray(GREETING_BYTES));
    }
  };
};

/** Serves one connection: an encoder greets, names its stream key, and sends media until either side ends. */
export const serveEncoder = (socket: Socket, findEntrance: (streamKey: string) => Entrance | undefined): void => {
  let place: ReturnType<Entrance['take']> | undefined;
  let acknowledged = 0;

  const send = (type: number, bytes: Buffer, streamId = 0) => socket.write(writeMessage(type, bytes, streamId));
  const answer = (...values: AmfValue[]) => send(MESSAGE.command, writeAmf(...values));
  const tell = (level: 'status' | 'error', code: string, description: string) =>
    send(MESSAGE.command, writeAmf('onStatus', 0, null, { level, code, description }), MEDIA_STREAM);

  const commands: Record<string, (call: AmfValue, given: AmfValue[]) => void> = {
    connect: (call) => {
      send(MESSAGE.windowSize, number32(ACKNOWLEDGE_EVERY));
      send(MESSAGE.bandwidth, Buffer.concat([number32(ACKNOWLEDGE_EVERY), Buffer.from([2])]));
      // This must precede the answer. `writeMessage` puts a message of any length into one chunk,
      // and RTMP readers expect at most 128 bytes per chunk until told otherwise.
      send(MESSAGE.chunkSize, number32(OWN_CHUNK_SIZE));
      const code = 'NetConnection.Connect.Success';
      answer(
        '_result',
        call,
        { fmsVer: 'FMS/3,0,1,123', capabilities: 31 },
        { level: 'status', code, description: '' },
      );
    },
    createStream: (call) => answer('_result', call, null, MEDIA_STREAM),
    publish: (_call, [, streamKey]) => {
      const refuse = (reason: string) => {
        tell('error', 'NetStream.Publish.BadName', reason);
        socket.end();
      };
      const entrance = typeof streamKey === 'string' ? findEntrance(streamKey) : undefined;
      if (!entrance) return refuse('This stream key is not valid. Copy server and key from the Studio again.');
      // If this connection publishes again, it must leave first: `take` ends the sender that it
      // replaces, which would destroy this same socket.
      place?.leave();
      place = entrance.take({ address: socket.remoteAddress ?? '', end: () => socket.destroy() });
      if (!place) return refuse('Another computer is sending with this stream key. Stop streaming there first.');
      tell('status', 'NetStream.Publish.Start', 'Send picture and sound.');
    },
    deleteStream: () => {
      // Unlike `leave`, this frees the place for another computer at once. The `leave` that
      // follows on `close` then changes nothing.
      place?.stop();
      socket.end();
    },
  };

  const onMessage = ({ type, atMs, bytes }: Message) => {
    if (type === MESSAGE.picture || type === MESSAGE.sound) place?.receive({ kind: type, atMs, bytes });
    if (type !== MESSAGE.command) return;
    const [name, call = 0, ...given] = readAmf(bytes);
    // The name comes from the encoder. Without `hasOwn`, one like `toString` would find an
    // inherited function.
    if (typeof name === 'string' && Object.hasOwn(commands, name)) commands[name]?.(call, given);
  };

  const read = createGreeting(
    socket,
    createChunkReader(onMessage, () => (place ? Number.POSITIVE_INFINITY : LONGEST_COMMAND)),
  );
  socket.setNoDelay(true);
  socket.setTimeout(SILENT_FOR_MS, () => socket.destroy());
  socket.on('data', (bytes) => {
    try {
      read(bytes);
    } catch {
      // An encoder that sends unreadable data must connect again.
      socket.destroy();
      return;
    }
    // Acknowledges after each further 2,500,000 bytes or more, counted from the last
    // acknowledgement.
    if (socket.bytesRead - acknowledged < ACKNOWLEDGE_EVERY) return;
    acknowledged = socket.bytesRead;
    // The field has 32 bits and `writeUInt32BE` throws on larger numbers, so the total wraps:
    // after 4,294,967,296 bytes it is 0 again.
    send(MESSAGE.acknowledgement, number32(acknowledged >>> 0));
  });
  // Node throws an `error` event that has no listener, which could end the whole process.
  socket.on('error', () => {
    // `close` follows.
  });
  socket.on('close', () => place?.leave());
};
