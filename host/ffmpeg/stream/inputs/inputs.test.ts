/*
 * Checks the fragment reader on a real film, the dropping of H.264 in `createInputs` with a
 * pretend FFmpeg, and the sound clock with samples that carry their own time. The film is encoded
 * while the file loads, so an `ffmpeg` with libx264 has to be on the path. The tests set the time
 * themselves and pass it to the code. `feed` stores what it creates in the shared `inputs`, so
 * that `afterEach` can end it and stop its timer.
 */
import { execFileSync } from 'node:child_process';
import { Writable } from 'node:stream';
import { afterEach, expect, test } from 'vitest';
import type { StreamRequest } from '../streamArguments';
import { createFragmentReader, type Fragment } from './fragments';
import { createInputs, type Inputs } from './inputs';
import { createSoundClock } from './soundClock';

/**
 * 3 seconds at 30 pictures per second, with a key picture every 30, give key pictures at 0, 1 and
 * 2 seconds.
 */
const H264 = ['-f', 'lavfi', '-i', 'testsrc2=size=64x64:rate=30', '-t', '3', '-c:v', 'libx264', '-bf', '0', '-g', '30'];
/** Has one key frame and two fragments for each second. */
const FILM = execFileSync('ffmpeg', [
  ...['-v', 'error', ...H264, '-f', 'mp4', '-frag_duration', '500000'],
  ...['-movflags', 'frag_keyframe+empty_moov+default_base_moof', '-'],
]);
const read = (size: number): Fragment[] => {
  const reader = createFragmentReader();
  const pieces = Array.from({ length: Math.ceil(FILM.length / size) }, (_, at) =>
    FILM.subarray(at * size, (at + 1) * size),
  );
  return pieces.flatMap(reader);
};

// 7 bytes are fewer than the 8 of a box header, so even headers arrive divided.
test.each([FILM.length, 4096, 7])('fragments that arrive in pieces of %i bytes are put together again', (size) => {
  const fragments = read(size);
  const [beginning, ...media] = fragments.filter(({ bytes }) => bytes.includes('moov') || bytes.includes('moof'));
  expect(beginning?.media).toBeUndefined();
  expect(media.map((one) => one.media?.beginsWithKeyPicture)).toEqual([true, false, true, false, true, false]);
  expect(media.reduce((sum, one) => sum + (one.media?.durationMs ?? 0), 0)).toBeCloseTo(3000, 0);
  expect(Buffer.concat(fragments.map(({ bytes }) => bytes)).equals(FILM)).toBe(true);
});

let inputs: Inputs | undefined;
afterEach(() => inputs?.end());

/** An FFmpeg that reads only when the test tells it to. */
const feed = (request: Partial<StreamRequest>) => {
  const clock = { ms: 0 };
  const waiting: (() => void)[] = [];
  const taken: Buffer[] = [];
  const pictures = new Writable({
    write: (chunk, _encoding, done) => {
      taken.push(chunk);
      // `done` is held back, so the pipe counts the piece as unread and the stream hands out no
      // further one.
      waiting.push(done);
    },
  });
  inputs = createInputs({
    request: { encoder: 'copy', output: undefined, ...request },
    pictures,
    sound: undefined,
    now: () => clock.ms,
    onFirstPicture: () => {},
  });
  const readAll = () => {
    // Calling `done` can make the stream hand out its next piece, which then waits in turn; hence
    // the outer loop.
    while (waiting.length > 0) for (const done of waiting.splice(0)) done();
  };
  return { inputs, clock, taken: () => taken.splice(0), readAll };
};

test('on a slow network, H.264 is dropped up to the next key frame', async () => {
  const { inputs, clock, taken, readAll } = feed({ inputMode: 'webcodecs-h264' });
  const [beginning, ...media] = read(FILM.length).filter(({ bytes }) => bytes.includes('moo'));
  const send = async ({ bytes }: Fragment) => (await inputs.writePicture(bytes)).ok && taken().length;
  if (beginning) await send(beginning);
  const [key, rest, secondKey, secondRest, lastKey] = media as [Fragment, Fragment, Fragment, Fragment, Fragment];
  await send(key);
  // The unread pieces were written at 0, so the pipe is 5001 ms behind, just over the limit of
  // 5000. The second key picture is dropped too, because nothing has been read by then.
  clock.ms = 5001;
  expect(await inputs.writePicture(rest.bytes)).toMatchObject({ dropped: true });
  expect(await inputs.writePicture(secondKey.bytes)).toMatchObject({ dropped: true });
  readAll();
  // The pipe has caught up, but this fragment depends on the key picture that was dropped.
  expect(await inputs.writePicture(secondRest.bytes)).toMatchObject({ dropped: true });
  expect(await inputs.writePicture(lastKey.bytes)).not.toHaveProperty('dropped');
  readAll();
  expect(taken().at(-1)?.equals(lastKey.bytes)).toBe(true);
});

test('other data than MP4 is refused, and so is everything after FFmpeg has ended', async () => {
  const { inputs } = feed({ inputMode: 'webcodecs-h264' });
  // The first four characters are read as a box size of 1,852,776,550 bytes, which the fragment
  // reader rejects.
  expect(await inputs.writePicture(Buffer.from('no film at all'))).toMatchObject({ ok: false });
  expect(inputs.writeSound(Buffer.alloc(4))).toEqual({ ok: false, message: 'FFmpeg audio pipe is not writable.' });
  inputs.endPictures();
  expect(await inputs.writePicture(Buffer.alloc(4))).toMatchObject({
    ok: false,
    message: expect.stringContaining('not'),
  });
});

const PIECE_MS = 20;
/** One sample per millisecond, whose value is the time at which it was heard. */
const heardAt = (ms: number) =>
  Buffer.from(new Int16Array(Array.from({ length: PIECE_MS }, (_, at) => ms + at)).buffer);
/**
 * At 1000 samples per second, one sample is one millisecond. Time advances in steps of 10 ms, and
 * a piece arrives when its last sample has been heard, unless `arrives` says otherwise.
 */
const playSound = (arrivals: { heard: number; arrives?: number }[], openedAt: number, until: number) => {
  const samples: number[] = [];
  const clock = createSoundClock({
    rate: 1000,
    channels: 1,
    write: (bytes) => samples.push(...new Int16Array(Uint8Array.from(bytes).buffer)),
  });
  for (let now = 0; now < until; now += 10) {
    if (now === openedAt) clock.open(now - 100);
    for (const { heard, arrives = heard + PIECE_MS } of arrivals)
      if (Math.ceil(arrives / 10) * 10 === now) clock.hear(heardAt(heard), now);
    clock.fill(now);
  }
  return samples;
};
const pieces = (from: number, until: number) =>
  Array.from({ length: (until - from) / PIECE_MS }, (_, at) => ({ heard: from + at * PIECE_MS }));

test.each<[string, { heard: number; arrives?: number }[]]>([
  ['is complete', pieces(0, 6000)],
  ['loses a second', [...pieces(0, 2000), ...pieces(3000, 6000)]],
  ['loses a piece now and then', pieces(0, 6000).filter(({ heard }) => heard % 300 !== 0)],
  [
    'is held back for a moment',
    pieces(0, 6000).map((one) => (one.heard > 2000 && one.heard < 2400 ? { ...one, arrives: 2420 } : one)),
  ],
  [
    'is held back for long',
    pieces(0, 6000).map((one) => (one.heard > 2000 && one.heard < 4000 ? { ...one, arrives: 4020 } : one)),
  ],
])('sound that %s is in sync with the picture, which arrived at 400 ms', (_name, arrivals) => {
  // The clock is opened at 500 with a picture time of 400, so the sample at position 5100 should
  // carry the value 5500.
  const samples = playSound(arrivals, 500, 6000);
  // The first picture was taken 100 ms before it arrived.
  expect(samples[0]).toBeGreaterThanOrEqual(380);
  expect(samples[0]).toBeLessThanOrEqual(400);
  // Skips inserted silence, whose value is 0, and the beginning, where the clock may still be
  // correcting.
  const late = samples.map((heard, at) => ({ heard, at })).filter(({ heard, at }) => heard > 0 && at > 5000);
  expect(late.length).toBeGreaterThan(400);
  expect(Math.max(...late.map(({ heard, at }) => Math.abs(heard - 400 - at)))).toBeLessThanOrEqual(40);
});

test('the sound is adjusted when a later picture shows that the first one was taken earlier', () => {
  const samples: number[] = [];
  const clock = createSoundClock({
    rate: 1000,
    channels: 1,
    write: (bytes) => samples.push(...new Int16Array(Uint8Array.from(bytes).buffer)),
  });
  clock.open(1000);
  for (let heard = 1000; heard < 4000; heard += PIECE_MS) {
    // Moves the start back by 70 ms. Without a correction, 3000 samples ending with 3999 would
    // miss by 3999 - 930 - 3000 = 69, more than the 20 allowed.
    if (heard === 2000) clock.open(930);
    clock.hear(heardAt(heard), heard + PIECE_MS);
  }
  expect(Math.abs((samples.at(-1) ?? 0) - 930 - samples.length)).toBeLessThanOrEqual(20);
});
