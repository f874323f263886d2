/*
 * Keeps a file with a 256-byte head and a ring of 65536 stereo frames, which another process can
 * read while it is written. `written` counts the frames of all runs and is not reset: its
 * remainder gives the place in the ring, and `begin` notes it as the first frame of a new run.
 * Each method but `remove` ends by writing the head anew. `remove` closes the descriptor, so it
 * has to be the last call.
 */
import { randomUUID } from 'node:crypto';
import { closeSync, ftruncateSync, mkdirSync, openSync, renameSync, rmSync, writeSync } from 'node:fs';
import { join } from 'node:path';

const HEAD_BYTES = 256;
const FRAMES = 2 ** 16;
const AT = { begun: 8, body: 12, written: 32, firstFrame: 40, daw: 48, track: 112, names: 240, changing: 252 };

/** The folder in memory where the Studio looks for plug-ins. */
export const meetingFolder = ({ XDG_RUNTIME_DIR: runtime }: NodeJS.ProcessEnv): string =>
  runtime ? join(runtime, 'varnelo') : `/dev/shm/varnelo-${process.getuid?.()}`;

const numbers = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);

/** The file into which a plug-in writes the sound that passes through it. */
export const createRing = (folder: string, daw: string) => {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, `${randomUUID()}.ring`);
  const descriptor = openSync(`${file}.new`, 'w', 0o600);
  const write = (bytes: Uint8Array, at: number) => writeSync(descriptor, bytes, 0, bytes.length, at);
  let changes = 0;
  let rate = 0;
  let generation = 0;
  let written = 0;
  let firstFrame = 0;
  let isPlaying = false;
  let track = '';

  /** A reader that finds both numbers equal knows that nothing changed while it read. */
  const writeHead = () => {
    const head = Buffer.alloc(AT.names);
    numbers(process.pid, FRAMES, rate, generation, Number(isPlaying)).copy(head, AT.body);
    head.writeBigUInt64LE(BigInt(written), AT.written);
    head.writeBigUInt64LE(BigInt(firstFrame), AT.firstFrame);
    // One byte less than the space, so that a zero byte still follows a name that is cut: 63 bytes
    // for the DAW, 127 for the track.
    head.write(daw, AT.daw, AT.track - AT.daw - 1);
    head.write(track, AT.track, AT.names - AT.track - 1);
    changes += 1;
    // `changing` goes first and `begun` last. A reader has to take them the other way round,
    // `begun` first, so that a write during its reading leaves them different.
    write(numbers(changes), AT.changing);
    write(head.subarray(AT.body), AT.body);
    write(numbers(changes), AT.begun);
  };

  ftruncateSync(descriptor, HEAD_BYTES + FRAMES * 8);
  write(Buffer.from('VNDR\x01\0\0\0', 'latin1'), 0);
  writeHead();
  // Rename last, so that nobody finds an incomplete file.
  renameSync(`${file}.new`, file);

  return {
    begin: (newRate: number): void => {
      rate = newRate;
      generation += 1;
      firstFrame = written;
      isPlaying = true;
      writeHead();
    },
    stop: (): void => {
      isPlaying = false;
      writeHead();
    },
    nameTrack: (name: string): void => {
      track = name;
      writeHead();
    },
    write: (samples: Float32Array): void => {
      const bytes = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength);
      // With 65400 frames written, 136 frames or 1088 bytes fit before the end. Of a block of 4096
      // bytes, the other 3008 go to the start of the ring.
      const start = written % FRAMES;
      const untilEnd = (FRAMES - start) * 8;
      write(bytes.subarray(0, untilEnd), HEAD_BYTES + start * 8);
      if (bytes.length > untilEnd) write(bytes.subarray(untilEnd), HEAD_BYTES);
      // Counted after the samples are in place, so that the head does not announce frames that are
      // still missing.
      written += samples.length / 2;
      writeHead();
    },
    remove: (): void => {
      closeSync(descriptor);
      rmSync(file, { force: true });
    },
  };
};
