/*
 * Tests the way from FLV bytes to pictures that are shown at the right time. The first tests give
 * hand-made bytes to the FLV reader and to `readPiece`. The later ones run the sender's clock and
 * the picture queue together under fake time: `play` sends pictures and sound as an encoder would,
 * and the tests judge the delay of the pictures that were shown.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFlvReader, type FlvPiece, readPiece } from './flv';
import { createPictureQueue } from './pictureQueue';
import { createSenderTime } from './senderTime';

/**
 * Builds one FLV piece. The lower 24 bits of its time come first and the highest byte after them.
 * The reader skips the repeated length at the end without comparing it.
 */
const piece = (kind: number, atMs: number, bytes: number[]) => {
  const size = bytes.length;
  const header = [kind, 0, size >> 8, size & 255, (atMs >> 16) & 255, (atMs >> 8) & 255, atMs & 255, atMs >>> 24];
  return [...header, 0, 0, 0, ...bytes, 0, 0, 0, 11 + size];
};

test.each([1, 10, 1000])('FLV is read whole from parts of %i bytes', (size) => {
  // Five hours are 18,000,000 ms, more than 24 bits can hold (16,777,215), so the result is right
  // only if the fourth time byte is read too.
  const atMs = 5 * 60 * 60 * 1000;
  const stream = Uint8Array.from([
    ...[0x46, 0x4c, 0x56, 1, 5, 0, 0, 0, 9, 0, 0, 0, 0],
    ...piece(18, 0, [2, 0]),
    ...piece(9, atMs, [0x17, 1, 0, 0, 33, 65]),
    ...piece(8, atMs + 7, [0xaf, 1, 9]),
  ]);
  const pieces: FlvPiece[] = [];
  const read = createFlvReader((one) => pieces.push(one));
  for (let at = 0; at < stream.length; at += size) read(stream.slice(at, at + size));
  expect(pieces.map(({ kind, atMs, bytes }) => [kind, atMs, bytes.length])).toEqual([
    ['picture', atMs, 6],
    ['sound', atMs + 7, 3],
  ]);
  expect(() => createFlvReader(() => {})(new TextEncoder().encode('<html>no stream</html>'))).toThrow();
});

// Pieces are sent at 100 ms. The offset 0, 0, 33 gives 133 ms, and 255, 255, 223 is -33 as a
// signed number, which gives 67 ms. For AAC, 0x12 and 0x10 give profile 2 and rate index 4, which
// is 44,100.
test.each<[string, FlvPiece['kind'], number[], object | string | undefined]>([
  ['H.264 says its profile', 'picture', [0x17, 0, 0, 0, 0, 1, 0x64, 0, 0x1f], { picture: { codec: 'avc1.64001f' } }],
  ['a picture may be shown later', 'picture', [0x27, 1, 0, 0, 33, 65], { isKey: false, timestampUs: 133_000 }],
  ['or earlier than it is sent', 'picture', [0x17, 1, 255, 255, 223, 65], { isKey: true, timestampUs: 67_000 }],
  ['AAC says its rate', 'sound', [0xaf, 0, 0x12, 0x10], { sound: { codec: 'mp4a.40.2', sampleRate: 44_100 } }],
  ['another picture format', 'picture', [0x22, 0], 'unreadable'],
  ['a newer picture format', 'picture', [0x97, 0x68, 0x76, 0x63], 'unreadable'],
  ['another sound format', 'sound', [0x2f, 0], 'unreadable'],
  ['an end says nothing', 'picture', [0x17, 2, 0, 0, 0], undefined],
])('%s', (_name, kind, bytes, expected) => {
  const read = readPiece({ kind, atMs: 100, bytes: Uint8Array.from(bytes) });
  if (typeof expected === 'object') expect(read).toMatchObject(expected);
  else expect(read).toBe(expected);
});

beforeEach(() => {
  // The queue compares `performance.now()` with its timers, so both have to move together.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

type Sent = { seconds: number; ppm?: number; oldMs?: number; soundLateMs?: number; soundEndsMs?: number };

/** Sends 30 pictures a second to a queue, by the sender's clock, and records when each is shown. */
const play = async ({ seconds, ppm = 0, oldMs = 0, soundLateMs = 0, soundEndsMs = Infinity }: Sent) => {
  const time = createSenderTime();
  const shown: { sentMs: number; atMs: number }[] = [];
  let closed = 0;
  const queue = createPictureQueue(time, ({ timestamp }) =>
    shown.push({ sentMs: timestamp / 1000, atMs: performance.now() }),
  );
  const startedMs = performance.now();
  const send = (sentMs: number) => {
    time.arrived('picture', sentMs, performance.now());
    if (sentMs >= soundLateMs && sentMs < soundEndsMs) time.arrived('sound', sentMs - soundLateMs, performance.now());
    queue({ timestamp: sentMs * 1000, close: () => (closed += 1) } as unknown as VideoFrame);
  };
  // These go out at a single instant, like the buffer a server sends when a connection opens.
  for (let sentMs = 0; sentMs < oldMs; sentMs += 33) send(sentMs);
  for (let sentMs = oldMs; sentMs < oldMs + seconds * 1000; sentMs += 33) {
    // A positive `ppm` means that the sender's clock runs fast: at 500, pictures come 300 ms early
    // after 600 seconds.
    const dueMs = startedMs + (sentMs - oldMs) * (1 - ppm / 1e6);
    await vi.advanceTimersByTimeAsync(Math.max(0, dueMs - performance.now()));
    send(sentMs);
  }
  await vi.advanceTimersByTimeAsync(500);
  return { shown, closed, startedMs };
};

test.each([{ ppm: 500 }, { ppm: -500 }, { ppm: 500, soundEndsMs: 60_000 }, { ppm: -500, soundEndsMs: 60_000 }])(
  'an encoder is followed for as long as it sends, with its clock off: %j',
  async ({ ppm, ...sound }) => {
    const { shown, startedMs } = await play({ seconds: 600, ppm, ...sound });
    // The first 30 pictures are left out, as the delay may still change at the start. The others
    // are measured from the moment they were really sent, so drift that is not followed would
    // widen the spread to about 300 ms.
    const delays = shown.slice(30).map(({ sentMs, atMs }) => atMs - startedMs - sentMs * (1 - ppm / 1e6));
    expect(Math.max(...delays) - Math.min(...delays)).toBeLessThan(10);
  },
);

test('pictures wait for a sound that is sent later', async () => {
  const { shown, startedMs } = await play({ seconds: 3, soundLateMs: 600 });
  const delays = shown.filter(({ sentMs }) => sentMs > 1000).map(({ sentMs, atMs }) => atMs - startedMs - sentMs);
  // The delay covers the 600 ms of the sound and a further 60 to 80 ms.
  expect(Math.min(...delays)).toBeGreaterThan(660);
  expect(Math.max(...delays)).toBeLessThan(680);
});

test("only the newest picture of the server's buffer is shown", async () => {
  const { shown, closed } = await play({ seconds: 2, oldMs: 2000 });
  // The buffer holds 61 pictures, from 0 to 1980 ms.
  expect(shown[0]?.sentMs).toBeGreaterThan(1900);
  expect(closed).toBeGreaterThan(55);
  // After the first picture, none may be skipped.
  const steps = shown.slice(1).map(({ sentMs }, index) => sentMs - (shown[index]?.sentMs ?? 0));
  expect(Math.max(...steps)).toBe(33);
});
