/*
 * Checks how a plug-in's ring file is read and how its frames are passed on as streams.
 * `writeRing` builds whole files by hand and overwrites them in place, so a ring that is already
 * open sees the new content through its descriptor. Sample values equal frame numbers, which shows
 * exactly which frames arrived.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createFeed } from './feed';
import { openRing } from './ring';

/**
 * The smallest size that `openRing` accepts; it must be a power of two.
 */
const FRAMES = 4096;
let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-ring-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

type Head = Partial<Record<'rate' | 'generation' | 'isPlaying' | 'written' | 'firstFrame' | 'begun', number>>;

/** Each frame holds its own number in both channels. */
const writeRing = (file: string, head: Head = {}) => {
  // `begun` matches the 7 written at byte 252. Any other value looks like a head that is just
  // being changed.
  const { rate = 48_000, generation = 1, isPlaying = 1, written = 0, firstFrame = 0, begun = 7 } = head;
  const bytes = Buffer.alloc(256 + FRAMES * 8);
  bytes.write('VNDR\x01', 'latin1');
  // Six numbers of 4 bytes each, from byte 8 to byte 31, so their order here is the layout.
  for (const [index, value] of [begun, process.pid, FRAMES, rate, generation, isPlaying].entries())
    bytes.writeUInt32LE(value, 8 + index * 4);
  bytes.writeBigUInt64LE(BigInt(written), 32);
  bytes.writeBigUInt64LE(BigInt(firstFrame), 40);
  bytes.write('Little DAW', 48);
  bytes.write('Bass \u0007🎸', 112);
  bytes.writeUInt32LE(7, 252);
  // Only the newest 4096 frames fit. With 4098 written, frames 2 to 4097 remain, and 4096 lies in
  // slot 0.
  for (let frame = Math.max(0, written - FRAMES); frame < written; frame += 1)
    for (const side of [0, 4]) bytes.writeFloatLE(frame, 256 + (frame % FRAMES) * 8 + side);
  writeFileSync(file, bytes);
};
/**
 * The copy gives the floats a buffer that holds these bytes and nothing else.
 */
const floats = (bytes: Uint8Array) => [...new Float32Array(new Uint8Array(bytes).buffer)];

test('a ring names its DAW, and frames can be read across its end', () => {
  const file = join(folder, 'a.ring');
  writeRing(file, { written: FRAMES + 2 });
  const ring = openRing(file);
  expect(ring.readHead()).toMatchObject({ processId: process.pid, daw: 'Little DAW', track: 'Bass 🎸', rate: 48_000 });
  // Frame 4095 is in the last slot, 4096 and 4097 in the first two, so this takes two reads.
  expect(floats(ring.read(FRAMES - 1, 3))).toEqual([4095, 4095, 4096, 4096, 4097, 4097]);
  writeRing(file, { begun: 6 });
  expect(ring.readHead()).toBeUndefined();
  ring.close();
});

test('invalid samples are replaced with silence', () => {
  const file = join(folder, 'a.ring');
  writeRing(file, { written: 1 });
  const bytes = readFileSync(file);
  // Bytes 256 and 260 are the left and right sample of frame 0.
  bytes.writeFloatLE(Number.NaN, 256);
  bytes.writeFloatLE(Number.NEGATIVE_INFINITY, 260);
  writeFileSync(file, bytes);
  expect(floats(openRing(file).read(0, 1))).toEqual([0, 0]);
});

test('links, pipes and files of a wrong size or format are refused', () => {
  const [good, link, pipe, short, other] = ['good', 'link', 'pipe', 'short', 'other'].map((name) => join(folder, name));
  writeRing(good as string);
  symlinkSync(good as string, link as string);
  execFileSync('mkfifo', [pipe as string]);
  // One frame is missing, while the head still promises 4096.
  writeFileSync(short as string, readFileSync(good as string).subarray(0, -8));
  writeFileSync(other as string, Buffer.alloc(256 + FRAMES * 8));
  for (const file of [link, pipe, short, other]) expect(() => openRing(file as string)).toThrow();
});

test('a new sample rate starts a new stream at its first frame, after the rest of the old one', () => {
  const file = join(folder, 'a.ring');
  const sent: [stream: number, ...unknown[]][] = [];
  const reader = {
    send: (stream: number, rate: number, samples: Uint8Array) => {
      const all = floats(samples);
      sent.push([stream, rate, all[0], all.at(-1)]);
    },
    endStream: (stream: number) => sent.push([stream, 'end']),
  };
  writeRing(file, { written: 100 });
  const ring = openRing(file);
  const feed = createFeed(ring, reader);
  const pump = (nowMs: number, head: Head) => {
    writeRing(file, head);
    const found = ring.readHead();
    if (found) feed.pump(found, nowMs);
  };
  pump(1000, { written: 100 });
  pump(1010, { written: 580 });
  pump(1100, { written: 1000 });
  // Frames 1000 to 1399 still belong to the old rate and must go out at 48,000 before that stream
  // ends. Frame 1400 opens the new one.
  pump(1110, { written: 2000, generation: 2, rate: 96_000, firstFrame: 1400 });
  pump(1200, { written: 2600, generation: 2, rate: 96_000, firstFrame: 1400 });
  // Playing has stopped, so frames 2600 to 2999 must not appear below.
  pump(1210, { written: 3000, generation: 2, rate: 96_000, firstFrame: 1400, isPlaying: 0 });
  // The feed picks the stream numbers itself, so they are compared by order of appearance.
  const streams = [...new Set(sent.map(([stream]) => stream))];
  expect(sent.map(([stream, ...rest]) => [streams.indexOf(stream), ...rest])).toEqual([
    [0, 48_000, 100, 579],
    [0, 48_000, 580, 999],
    [0, 48_000, 1000, 1399],
    [0, 'end'],
    [1, 96_000, 1400, 1999],
    [1, 96_000, 2000, 2599],
  ]);
  ring.close();
});
