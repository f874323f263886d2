import { closeSync, constants, fstatSync, openSync, readSync } from 'node:fs';

const HEAD_BYTES = 256;
/** Two channels of 32 bits. */
const FRAME_BYTES = 8;
const LEAST_FRAMES = 2 ** 12;
const MOST_FRAMES = 2 ** 20;
const LEAST_RATE = 8000;
const MOST_RATE = 384_000;
/** Enough, because the plug-in changes the head in well under a microsecond. */
const TRIES = 5;

/** The layout is described in README.md. */
const AT = {
  version: 4,
  begun: 8,
  process: 12,
  frames: 16,
  rate: 20,
  generation: 24,
  isPlaying: 28,
  written: 32,
  firstFrame: 40,
  daw: 48,
  track: 112,
  names: 240,
  changing: 252,
};

export type RingHead = {
  processId: number;
  daw: string;
  track: string;
  rate: number;
  /** Rises with each new sample rate, and whenever the plug-in starts again. 0 before the first start. */
  generation: number;
  isPlaying: boolean;
  /** Frames since the ring was created. */
  written: number;
  /** The first frame of this generation. */
  firstFrame: number;
};

const nameAt = (head: Buffer, from: number, to: number): string => {
  const [text = ''] = head.toString('utf8', from, to).split('\0');
  return text.replace(/\p{C}/gu, '').trim();
};

/**
 * Reads the sound of one plug-in. The plug-in writes whenever its DAW wants, and never waits. Anything wrong with the
 * file throws, because it comes from another program and must not disturb the other DAWs.
 */
export const openRing = (file: string) => {
  // Reading a pipe would block, and a link could lead anywhere.
  const descriptor = openSync(file, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK);
  const head = Buffer.alloc(HEAD_BYTES);

  const readAt = (target: Uint8Array, at: number) => {
    if (readSync(descriptor, target, 0, target.length, at) !== target.length) throw new Error('it is incomplete');
  };
  /**
   * The plug-in writes the last number, then the head, then the first number. While nothing is changing, both numbers
   * are equal.
   */
  const readWholeHead = () => {
    for (let tries = 0; tries < TRIES; tries += 1) {
      readAt(head, 0);
      if (head.readUInt32LE(AT.begun) === head.readUInt32LE(AT.changing)) return true;
    }
    return false;
  };

  const measure = (): number => {
    const stats = fstatSync(descriptor);
    readAt(head, 0);
    const frames = head.readUInt32LE(AT.frames);
    if (!stats.isFile() || stats.uid !== process.getuid?.()) throw new Error('it does not belong to this user');
    if (head.toString('latin1', 0, AT.version) !== 'VNDR' || head.readUInt32LE(AT.version) !== 1)
      throw new Error('its format is unknown');
    const isPowerOfTwo = (frames & (frames - 1)) === 0;
    if (frames < LEAST_FRAMES || frames > MOST_FRAMES || !isPowerOfTwo) throw new Error('its size is impossible');
    if (stats.size !== HEAD_BYTES + frames * FRAME_BYTES) throw new Error('its size is wrong');
    return frames;
  };

  const close = () => closeSync(descriptor);
  let frames: number;
  try {
    frames = measure();
  } catch (error) {
    close();
    throw error;
  }

  return {
    frames,
    close,
    /** `undefined` while the plug-in is changing it. */
    readHead: (): RingHead | undefined => {
      if (!readWholeHead()) return undefined;
      const found = {
        processId: head.readUInt32LE(AT.process),
        daw: nameAt(head, AT.daw, AT.track),
        track: nameAt(head, AT.track, AT.names),
        rate: head.readUInt32LE(AT.rate),
        generation: head.readUInt32LE(AT.generation),
        isPlaying: head.readUInt32LE(AT.isPlaying) === 1,
        written: Number(head.readBigUInt64LE(AT.written)),
        firstFrame: Number(head.readBigUInt64LE(AT.firstFrame)),
      };
      const hasRate = found.rate >= LEAST_RATE && found.rate <= MOST_RATE;
      if (found.generation > 0 && !hasRate) throw new Error(`its rate is ${found.rate} Hz`);
      if (!Number.isSafeInteger(found.written) || found.firstFrame > found.written || found.processId < 2)
        throw new Error('its head is not valid');
      return found;
    },
    /** Reads whole frames. `count` must not exceed the size of the ring. */
    read: (from: number, count: number): Uint8Array => {
      const bytes = new Uint8Array(count * FRAME_BYTES);
      const start = from % frames;
      const untilEnd = Math.min(count, frames - start) * FRAME_BYTES;
      readAt(bytes.subarray(0, untilEnd), HEAD_BYTES + start * FRAME_BYTES);
      if (untilEnd < bytes.length) readAt(bytes.subarray(untilEnd), HEAD_BYTES);
      // A value that is not a finite number would be a click on air.
      const samples = new Float32Array(bytes.buffer);
      for (let at = 0; at < samples.length; at += 1) if (!Number.isFinite(samples[at])) samples[at] = 0;
      return bytes;
    },
  };
};
export type Ring = ReturnType<typeof openRing>;
