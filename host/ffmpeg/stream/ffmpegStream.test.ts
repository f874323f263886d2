/*
 * Runs streams with the real FFmpeg, many of them to a server on this computer, and judges them by
 * their answers, states, messages and files. Every test gets a new stream with its own profile
 * folder, and the callbacks of that stream fill the shared `told`, `states` and `lost`. Afterwards
 * the stream is stopped before the servers are killed and the folder is deleted. The computer
 * needs `ffmpeg`, `ffprobe` and `ps`.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StreamStartConfig, StreamStateEvent } from '../../../bridge/broadcast/ffmpegStream';
import { isListening } from '../../testing/listening.fixture';
import { createFfmpegStream, type FfmpegStream } from './ffmpegStream';

const KEY = 'hall-key-7f3a9';
const SMALL = { resolution: '320x180', fps: 30, videoBitrate: 500, lowLatency: true };
const CAPTURED: StreamStartConfig = { inputMode: 'preview-mjpeg', audioInputMode: 'pcm-pipe', quality: SMALL };

let folder: string;
let stream: FfmpegStream;
let told: string[];
let states: StreamStateEvent[];
let lost: number;
let servers: ChildProcess[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-stream-'));
  // The callbacks below look up these variables when they are called, so a late call from an
  // earlier stream would land in the new lists. That is why `afterEach` waits for the stop.
  [told, states, servers, lost] = [[], [], [], 0];
  stream = createFfmpegStream({
    findMediaTools: () => ({ ffmpegPath: '/usr/bin/ffmpeg', ffprobePath: '/usr/bin/ffprobe' }),
    chooseEncoder: ({ quality }) => ({ encoder: quality?.encoder ?? 'libx264' }),
    profileFolder: folder,
    env: {},
    log: { info: () => true, error: () => true },
    tellPage: (line) => told.push(line),
    onState: (state) => states.push(state),
    onMetrics: () => {},
    onLost: () => {
      lost += 1;
    },
  });
});
afterEach(async () => {
  await stream.stop();
  for (const server of servers) server.kill('SIGKILL');
  rmSync(folder, { recursive: true, force: true });
});

const listen = async () => {
  // With port 0 the system picks a free port, which is known once the server listens.
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  return { server, address: `rtmp://127.0.0.1:${(server.address() as AddressInfo).port}/live/${KEY}` };
};
/**
 * Gives an address at which nobody listens any more. FFmpeg can then listen there itself, or a
 * connection to it is refused.
 */
const freeAddress = async () => {
  const { server, address } = await listen();
  server.close();
  return address;
};
/** Accepts one connection. */
const receive = async () => {
  const address = await freeAddress();
  const file = join(folder, 'received.flv');
  const given = ['-v', 'fatal', '-y', '-listen', '1', '-f', 'flv', '-i', address, '-c', 'copy', file];
  const server = spawn('ffmpeg', given, { stdio: 'ignore' });
  servers.push(server);
  // FFmpeg opens its port some time after the spawn. A stream that started earlier would be
  // refused.
  await vi.waitFor(() => expect(isListening(Number(new URL(address).port))).toBe(true), 30_000);
  // `closed` is created now, so an exit that comes before the test waits for it is not missed.
  return { address, file, server, closed: once(server, 'exit') };
};
/**
 * The result comes through standard output. If it exceeds 2 ** 28 bytes, which is 256 MiB,
 * `execFileSync` throws.
 */
const make = (...given: string[]): Buffer =>
  execFileSync('ffmpeg', ['-v', 'error', ...given, '-'], { maxBuffer: 2 ** 28 });
const picture = (color: string, size = '320x180') =>
  make('-f', 'lavfi', '-i', `color=${color}:size=${size}`, '-frames:v', '1', '-f', 'mjpeg');

/** When the picture turns white, and when the sound begins. */
const marksIn = (file: string) => {
  // `select` passes the frames that differ strongly from the one before, and `showinfo` prints
  // their times. `silencedetect` reports the end of a silence, which is where a beep begins.
  const graph = ['-vf', "select='gt(scene,0.4)',showinfo", '-af', 'silencedetect=n=-30dB:d=0.3', '-f', 'null', '-'];
  const told = spawnSync('ffmpeg', ['-i', file, ...graph]).stderr.toString();
  // For `flashes`, the fraction of the second decides: 1.95 and 2.03 are kept as flashes, 2.12 is
  // dropped as the return to black.
  const times = (pattern: RegExp) => [...told.matchAll(pattern)].map(([, time]) => Number(time));
  // Every second change is the one back to black.
  return {
    flashes: times(/pts_time:([\d.]+)/g).filter((time) => time % 1 > 0.9 || time % 1 < 0.08),
    beeps: times(/silence_end: ([\d.]+)/g),
  };
};

/** These streams are written in real time. A busy computer may be too slow for a moment. */
const inRealTime = { retry: 2 };

// The pictures come at 24 per second instead of the 30 in the settings, and a twelfth of the sound
// is missing. Flash and beep must still coincide.
test(
  'a picture and a sound that are not what was promised stay together, and nobody reads the key',
  inRealTime,
  async () => {
    const { address, file, closed } = await receive();
    const black = picture('black');
    const white = picture('white');
    // The eight bytes are repeated 480 times. A piece of 3840 bytes lasts `soundMs`, so one second
    // of sound has 192,000 bytes.
    const beep = Buffer.alloc(3840, Buffer.from([0, 64, 0, 64, 0, 192, 0, 192]));
    const silence = Buffer.alloc(3840);
    await stream.start({ config: { ...CAPTURED, ingestUrl: address } });
    const beganAt = performance.now();
    // Marks the first 100 ms of each second. It is given the position in the stream, not the time
    // of writing, so a late write does not move a mark.
    const isMarked = (ms: number) => ms % 1000 < 100;
    const pictureMs = 1000 / 24;
    const soundMs = 20;
    let pictures = 0;
    let sounds = 0;
    // Each round writes everything that is due, so a slow round is made up for. By 100 ms, these
    // are pictures 0 to 2 (at 0, 41.7 and 83.3 ms) and the sound pieces 0 to 4, without the lost
    // piece 0.
    for (let ms = 0; ms < 5500; ms = performance.now() - beganAt) {
      for (; pictures * pictureMs <= ms; pictures += 1)
        stream.inputs()?.writePicture(isMarked(pictures * pictureMs) ? white : black);
      // Every twelfth piece of sound is lost.
      for (; (sounds + 1) * soundMs <= ms; sounds += 1)
        if (sounds % 12 > 0) stream.inputs()?.writeSound(isMarked(sounds * soundMs) ? beep : silence);
      await sleep(5);
    }
    // `ps` shows the arguments of running programs, so this has to come before the stop.
    const seen = execFileSync('ps', ['-eo', 'args']).toString().split('\n');
    expect(seen.filter((args) => args.includes('-fpre')).join()).not.toContain(KEY);
    expect(told.join()).not.toContain(KEY);
    await stream.stop();
    // The received file is complete only when its FFmpeg has ended.
    await closed;
    const { flashes, beeps } = marksIn(file);
    // Leaves out the first beep and compares the next four with their nearest flash. A beep at
    // 2.04 and a flash at 2.00 give 0.04.
    const offsets = beeps.slice(1, 5).map((time) => Math.min(...flashes.map((flash) => Math.abs(flash - time))));
    // Without this check, a file with no beeps would pass, because the maximum of an empty list is
    // -Infinity.
    expect(offsets).toHaveLength(4);
    expect(Math.max(...offsets)).toBeLessThan(0.1);
  },
);

const FILM = ['-f', 'lavfi', '-i', 'testsrc2=size=320x180:rate=30', '-f', 'lavfi', '-i', 'sine', '-t', '1'];
/**
 * At 30 frames per second, 15 frames are half a second, and each key frame begins a new fragment.
 * `empty_moov` puts the header first, because FFmpeg cannot go back in a pipe to fill it in.
 */
const H264 = [
  '-c:v',
  'libx264',
  '-g',
  '15',
  '-c:a',
  'aac',
  '-f',
  'mp4',
  '-movflags',
  'frag_keyframe+empty_moov+default_base_moof',
];

// The films are functions, so each is made only when its test runs. The raw picture has four bytes
// for each pixel, 230,400 in all.
test.each<[string, StreamStartConfig, () => Buffer]>([
  [
    'fragmented MP4 with its sound',
    { inputMode: 'webcodecs-h264', audioInputMode: 'muxed-fmp4' },
    () => make(...FILM, ...H264),
  ],
  ['fragmented MP4 beside silence', { inputMode: 'webcodecs-h264' }, () => make(...FILM, ...H264)],
  ['WebM', { inputMode: 'preview-webm' }, () => make(...FILM, '-c:v', 'vp8', '-deadline', 'realtime', '-f', 'webm')],
  ['raw pictures', { inputMode: 'preview-raw', allowUnsafeRawPipe: true }, () => Buffer.alloc(320 * 180 * 4)],
])(
  '%s is taken, and FFmpeg ends with it',
  async (_name, config, film) => {
    // `previewPipe` tells that the stream was answered while it still waits for pictures.
    expect(await stream.start({ config: { ...config, quality: SMALL } })).toMatchObject({
      ok: true,
      previewPipe: true,
    });
    expect(await stream.inputs()?.writePicture(film())).toMatchObject({ ok: true });
    stream.inputs()?.endPictures();
    await vi.waitFor(() => expect(states.at(-1)).toMatchObject({ phase: 'stopped', code: 0 }), 8000);
    expect(states.map(({ phase }) => phase)).toContain('streaming');
    // Nobody has called `stop`, so this end counts as a loss despite its code 0.
    expect(lost).toBe(1);
  },
  20_000,
);

test.each<[string, () => Promise<StreamStartConfig>, string]>([
  ['without a server', async () => ({ ingestUrl: await freeAddress() }), 'Connection refused'],
  ['to a file', async () => ({ ingestUrl: join(folder, 'mine.flv') }), 'rtmp://'],
  ['of raw pictures', async () => ({ inputMode: 'preview-raw' }), 'not a supported capture path'],
])('a start %s reports the reason, and the next one works', async (_name, config, reason) => {
  const answer = await stream.start({ config: { quality: SMALL, ...(await config()) } });
  expect(answer).toMatchObject({ ok: false, message: expect.stringContaining(reason) });
  // A failed start leaves nothing in the profile folder, not even the `mine.flv` that one case
  // asks for.
  expect(readdirSync(folder)).toEqual([]);
  expect(await stream.start({ config: { quality: SMALL } })).toMatchObject({ ok: true });
});

test('a server that accepts the connection but does not respond is given up', async () => {
  // This server never writes anything, so FFmpeg connects and then waits for its reply.
  const { server, address } = await listen();
  const connected = once(server, 'connection');
  // The timers are replaced before the start, so that those it creates can be moved by hand. The
  // 15 seconds pass at once, but only after FFmpeg has really connected.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const answer = stream.start({ config: { ingestUrl: address, quality: SMALL } });
  await connected;
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  expect(await answer).toMatchObject({ ok: false, message: expect.stringContaining('did not encode') });
  server.close();
});

test('x264 replaces a hardware encoder that this computer does not have', async () => {
  // `chooseEncoder` above passes this name on without a test, so FFmpeg itself has to fail before
  // x264 takes over.
  const config = { quality: { ...SMALL, encoder: 'h264_nvenc' } };
  expect(await stream.start({ config })).toMatchObject({ ok: true, message: expect.stringContaining('because') });
  expect(stream.status().diagnostics).toMatchObject({ activeEncoder: 'libx264', encoderFallbackCount: 1 });
});

test('the latest start or stop wins', async () => {
  const first = stream.start({ config: { quality: SMALL } });
  // Does not wait for the first start, which is therefore still under way. That one must get an
  // answer too, instead of staying pending.
  const second = stream.start({ config: { quality: SMALL } });
  expect(await first).toMatchObject({ ok: false });
  expect(await second).toMatchObject({ ok: true });
  const third = stream.start({ config: { quality: SMALL } });
  await stream.stop();
  expect(await third).toEqual({ ok: false, message: 'The stream was stopped.' });
  // Neither a replaced start nor a wanted stop counts as a loss.
  expect([stream.isRunning(), lost]).toEqual([false, 0]);
});

test('a lost server is noticed while a copy of the stream is kept', async () => {
  const { address, server } = await receive();
  const quality = { ...SMALL, resolution: '1920x1080' };
  await stream.start({ config: { ...CAPTURED, quality, ingestUrl: address, preRtmpCapture: true } });
  const still = picture('gray', '1920x1080');
  // At 192,000 bytes per second, 9600 bytes are 50 ms of sound, as long as the interval.
  const sending = setInterval(() => {
    stream.inputs()?.writePicture(still);
    stream.inputs()?.writeSound(Buffer.alloc(9600));
  }, 50);
  await vi.waitFor(() => expect(states.at(-1)?.phase).toBe('streaming'), 10_000);
  server.kill('SIGKILL');
  // With a capture, one FFmpeg encodes and another one sends. The end of the sender must still end
  // the whole stream.
  await vi.waitFor(() => expect(states.at(-1)?.phase).toBe('failed'), 10_000);
  clearInterval(sending);
  expect(lost).toBe(1);
  const [copy = ''] = readdirSync(join(folder, 'diagnostics'));
  // The loss interrupted the stream, but both the picture and the sound must be recognizable in
  // the copy.
  expect(
    execFileSync('ffprobe', [
      '-v',
      'error',
      '-show_entries',
      'stream=codec_name',
      '-of',
      'csv=p=0',
      join(folder, 'diagnostics', copy),
    ]).toString(),
  ).toBe('h264\naac\n');
});
