/*
 * Checks how encoders are tested, remembered and chosen, with a scripted function in place of the
 * FFmpeg runs. `start` builds the encoders together with a `host` object: a test sets its `isBusy`
 * and `isSlow` to steer them, and reads `tests`, `lines` and `told` to see what they did. Verdicts
 * pass from one `start` to the next only through the cache file in the profile folder, as between
 * two launches. The checks at the end call `judgeRun` and `driverHint` directly, without a host.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDeferred } from '../../../shell/index';
import { createEncoders } from './encoders';
import { driverHint, judgeRun, type RunTest } from './testRun';

/**
 * The last progress value counts, so this run has speed 1.5, not 3. That is still above the
 * required 1.1.
 */
const FINE = { exitCode: 0, stderr: 'frame=  120 fps= 90 speed=   3x \r frame= 120 fps=50 speed=1.5x' };
const BROKEN = { exitCode: 1, stderr: 'Cannot load libcuda.so.1' };
/**
 * The list is searched for whole words, so `h264_amf2` does not count as `h264_amf`. Its order
 * does not matter either: nvenc is preferred although qsv comes first here.
 */
const LISTED = {
  exitCode: 0,
  stdout: ' V h264_qsv\n V h264_nvenc\n V h264_amf2',
  stderr: 'ffmpeg version 7.1 of today',
};

let profileFolder: string;
// A new folder for each test keeps the verdicts of one test from being read as cached ones by the
// next.
beforeEach(() => {
  profileFolder = mkdtempSync(join(tmpdir(), 'encoders-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(profileFolder, { recursive: true });
});

/** An FFmpeg with which only those tests pass that `answer` allows. */
const start = (answer: (given: string) => ReturnType<RunTest> | typeof FINE, env: NodeJS.ProcessEnv = {}) => {
  const host = { isBusy: false, isSlow: false, tests: [] as string[], lines: [] as string[], told: 0 };
  const encoders = createEncoders({
    profileFolder,
    env,
    isBusy: () => host.isBusy,
    findMediaTools: () => ({ ffmpegPath: '/usr/bin/ffmpeg', ffprobePath: '' }),
    tell: (line) => host.lines.push(line),
    onPreparing: () => {
      host.told += 1;
    },
    runsOf: (_path, stop) => async (given) => {
      const command = given.join(' ');
      if (command === '-encoders' && host.isSlow) {
        // Only one listing fails. The encoders start again by themselves after a failure, and that
        // attempt gets the list.
        host.isSlow = false;
        return { exitCode: -1, stderr: '', error: 'timeout after 6000ms' };
      }
      if (command === '-encoders') return LISTED;
      // Listings have returned before this line, so `tests` holds only the encoder tests and the
      // making of the film.
      host.tests.push(command);
      // A stopped run must reject, as the real ones do. Otherwise an answer that stays pending
      // would keep the stopped tests from ever ending.
      const stopped = new Promise<never>((_resolve, reject) =>
        stop.addEventListener('abort', () => reject(stop.reason)),
      );
      return Promise.race([answer(command), stopped]);
    },
  });
  return { host, encoders };
};
const onlyNvenc = (given: string) => (given.includes('h264_qsv') ? BROKEN : FINE);

test('encoders that passed are not tested again; those that failed are, in the background', async () => {
  const first = start(onlyNvenc);
  expect(await first.encoders.prepare()).toMatchObject({ encoder: 'h264_nvenc', hardware: true, timedOut: false });
  expect(first.encoders.status()).toEqual({ ready: true, verifiedEncoders: ['libx264', 'h264_nvenc'] });
  expect(first.host.lines.join('\n')).toMatch(/encoder=h264_qsv .*usable=false .*Cannot load/);
  // This second launch finds the verdicts of the first in the same folder. Its tests never end, so
  // `prepare` can return only because it does not wait for encoders that failed before.
  const second = start(() => new Promise(() => {}));
  expect(await second.encoders.prepare()).toMatchObject({ encoder: 'h264_nvenc', required: false });
  expect(second.encoders.status()).toEqual(first.encoders.status());
  expect(second.host.lines.at(-1)).toMatch(/ source=cache .*"h264_nvenc","capabilityOk":true,.* failureReason=none$/);
  expect(second.host.tests).toEqual([expect.stringContaining('h264_qsv')]);
  // The configured qsv has not passed, so the best encoder that did takes its place.
  expect(second.encoders.choose({ quality: { encoder: 'h264_qsv' } })).toMatchObject({
    encoder: 'h264_nvenc',
    pixel: { pixFmt: 'yuv420p' },
  });
  // The shorter side decides for captured pictures: 720 is below 1080, so x264 is chosen although
  // nvenc works.
  const small = { inputMode: 'preview-mjpeg', quality: { resolution: '1280x720' } } as const;
  expect(second.encoders.choose(small)).toEqual({ encoder: 'libx264' });
});

test('a slow FFmpeg is asked again, and a verdict is used even if it cannot be stored', async () => {
  const { host, encoders } = start(onlyNvenc);
  host.isSlow = true;
  // A folder in the place of the cache file makes both reading and writing it fail.
  mkdirSync(join(profileFolder, 'hwEncoderCache.json'));
  await encoders.prepare();
  // `prepare` returns when the first, failed attempt ends. The verdicts come from the second one,
  // which has to be waited for.
  await vi.waitFor(() => expect(encoders.status().ready).toBe(true));
  expect(encoders.status().verifiedEncoders).toEqual(['libx264', 'h264_nvenc']);
});

test('the first pixel format that works is used', async () => {
  // The plain tests and the film making contain `lavfi` and pass. Of the film tests, only those
  // with the nv12 filter do, so nvenc fails with `yuv420p` and passes with its second variant.
  const { encoders } = start((given) => (given.includes('format=nv12') || given.includes('lavfi') ? FINE : BROKEN));
  await encoders.prepare();
  expect(encoders.choose({})).toMatchObject({ pixel: { label: 'nv12-filter', filter: ['-vf', 'format=nv12'] } });
  const { entries } = JSON.parse(readFileSync(join(profileFolder, 'hwEncoderCache.json'), 'utf8'));
  // The key joins the version with the path of FFmpeg, so that another build is tested anew.
  // Spaces become underscores, and `vc` is the edition of the tests.
  expect(Object.keys(entries)[0]).toMatch(/^h264_nvenc\|gpu=.*\|ff=7\.1_\/usr\/bin\/ffmpeg\|vc=3\|mjpeg$/);
});

test('a show stops the tests, and they are repeated after it', async () => {
  const held = createDeferred<typeof FINE>();
  const { host, encoders } = start(() => held.promise);
  const prepared = encoders.prepare();
  await vi.waitFor(() => expect(host.tests).toHaveLength(1));
  // This must be set before `followWork`, which stops the tests only when the host is busy. It
  // also keeps them from starting again at once when the stopped run ends.
  host.isBusy = true;
  encoders.followWork();
  // Stopping is not a timeout. It leaves no verdict and does not count as a failed attempt, so the
  // tests can begin again later.
  expect(await prepared).toMatchObject({ encoder: 'libx264', timedOut: false });
  expect(encoders.status()).toEqual({ ready: false, verifiedEncoders: ['libx264'] });
  held.resolve(FINE);
  host.isBusy = false;
  encoders.followWork();
  await vi.waitFor(() => expect(encoders.status().ready).toBe(true));
  expect(encoders.status().verifiedEncoders).toEqual(['libx264', 'h264_nvenc', 'h264_qsv']);
});

test('long tests are announced after one second, and end after ten without a verdict', async () => {
  // `performance` is replaced along with the timers, so that measured durations follow the same
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const { host, encoders } = start(() => new Promise(() => {}));
  const prepared = encoders.prepare();
  await vi.advanceTimersByTimeAsync(900);
  expect(host.told).toBe(0);
  // That makes 1100 ms, past the limit of 1000 ms. The next step reaches 10,100 ms, past the limit
  // of 10,000 ms for the whole preparation.
  await vi.advanceTimersByTimeAsync(200);
  expect(host.told).toBe(1);
  await vi.advanceTimersByTimeAsync(9000);
  expect(await prepared).toMatchObject({ encoder: 'libx264', required: true, timedOut: true });
  expect(encoders.status().ready).toBe(false);
});

test('a forced encoder is used without any tests', async () => {
  // The spaces are trimmed before the name is compared. A forced encoder counts as passed with its
  // first pixel format, which is `nv12` for qsv.
  const { host, encoders } = start(() => FINE, { VARNELO_FORCE_ENCODER: ' h264_qsv ' });
  await encoders.prepare();
  expect(host.tests).toEqual([]);
  expect(encoders.choose({})).toMatchObject({ encoder: 'h264_qsv', pixel: { pixFmt: 'nv12' } });
});

test('the log compares the encoder with x264', async () => {
  const bench = (seconds: string) => ({
    ...FINE,
    stderr: `${FINE.stderr}\nbench: utime=${seconds}s stime=0.400s rtime=1s`,
  });
  // User and system time add up: 7.6 + 0.4 = 8 s for x264 and 1.6 + 0.4 = 2 s for the hardware,
  // which is 75% less.
  const answer = (given: string) => bench(given.includes('libx264') ? '7.600' : '1.600');
  const { host, encoders } = start(answer, { VARNELO_HW_ACCEPTANCE: '1' });
  await encoders.prepare();
  // The comparison runs after the verdicts are known, and `prepare` does not wait for it.
  await vi.waitFor(() =>
    expect(host.lines).toContain(
      '[ffmpeg:encoder-acceptance] hwCpu=2.00s libx264Cpu=8.00s cpuReductionPct=75 meetsTarget=true hwSpeed=1.5x hwFps=50',
    ),
  );
});

// The limit itself passes: 1.1 is enough, 1.09 is not. Missing frames are reported before a low
// speed, and an `error` outranks everything else, even output that looks fine.
test.each([
  [FINE, 'verified'],
  [{ exitCode: 0, stderr: 'frame=120 speed=1.1x' }, 'verified'],
  [{ exitCode: 0, stderr: 'frame=120 speed=1.09x' }, 'sustained speed 1.09x below 1.1x'],
  [{ exitCode: 0, stderr: '' }, 'no frames encoded'],
  [BROKEN, 'ffmpeg exit 1 (Cannot load)'],
  [{ ...FINE, exitCode: -1, error: 'timeout after 6000ms' }, 'spawn failed: timeout after 6000ms'],
])('a test that ends with %j: %s', (run, reason) => {
  expect(judgeRun(run)).toMatchObject({ reason, isGood: reason === 'verified' });
});

test("an outdated driver is reported with the version that NVIDIA's encoder needs", () => {
  const said =
    'Driver does not support the required nvenc API version. Required: 13.0 Found: 12.2\nThe minimum required Nvidia driver for nvenc is 570.0 or newer';
  expect(driverHint(said)).toContain('minDriver=570.0 requiredApi=13.0 foundApi=12.2 action="Update the NVIDIA driver');
  expect(driverHint('Cannot load')).toBeUndefined();
});
