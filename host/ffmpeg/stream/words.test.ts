/*
 * Checks how FFmpeg's output is split into lines, read as progress, condensed for the log and, at
 * the end of a stream, turned into a kind of ending with a sentence for the operator. The tests
 * share no changing state: each passes literal input to one stage and compares what comes back.
 * Stages that depend on time receive a clock function that the test moves by hand, so minutes pass
 * without waiting. The last test works on real files in a temporary folder of its own.
 */
import { mkdtempSync, readdirSync, rmSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { prunePreRtmpCaptures } from './capture';
import { classifyEnding, type Ending, sentenceFor } from './ending';
import { createLineReader } from './lines';
import { createProgressLog, createTimeNotice, NO_PROGRESS, parseProgress } from './progress';
import { startLines } from './startLines';
import { buildFfmpegCommand, type StreamRequest } from './streamArguments';

test('a line that arrives in two parts is read as one', () => {
  const lines: string[] = [];
  const { read, end } = createLineReader((line) => lines.push(line));
  // The breaks fall inside a word and inside "frame". "\r\n" must not produce an empty line, and a
  // lone "\r" also ends a line. "done" has no line break, so it depends on `end()`.
  for (const part of ['Opening rtmp://a.example/live/hall-', 'key\r\nframe=1\rfra', 'me=2\r', 'done']) read(part);
  end();
  expect(lines).toEqual(['Opening rtmp://a.example/live/hall-key', 'frame=1', 'frame=2', 'done']);
});

// Sizes are converted to KiB: 2.5MiB becomes 2.5 × 1024 = 2560. The input description contains
// "size=" and "rate=" but must not pass for progress, and neither must a lone "dup=3".
test.each([
  [
    'frame=  451 fps= 30 q=28.0 size=     512kB time=00:00:14.95 bitrate= 612.5kbits/s speed=0.998x',
    { frame: 451, fps: 30, q: 28, sizeKiB: 512, bitrateKbps: 612.5, speed: '0.998x', time: '00:00:14.95' },
  ],
  ['frame=0 fps=0.0 q=0.0 size=2.5MiB time=00:00:00.00 bitrate=N/A speed=N/A', { sizeKiB: 2560, speed: 'N/A' }],
  ["Input #0, lavfi, from 'testsrc2=size=320x180:rate=30':", undefined],
  ['dup=3', undefined],
])('%s', (line, progress) => {
  const parsed = parseProgress(line, NO_PROGRESS);
  if (progress) expect(parsed).toMatchObject(progress);
  else expect(parsed).toBeUndefined();
});

test('the speed warning depends on the last minute, not on the average since the start', () => {
  const lines: string[] = [];
  let minute = 0;
  const log = createProgressLog(
    (line) => lines.push(line),
    () => minute * 60_000,
  );
  // The clock reads 0, 60 and 120 seconds. The output advances 59.5 seconds in the first minute
  // and 55.4 in the second, so only the second one brings a warning. The reported speed of 0.5x is
  // the same in each call and must not cause one.
  for (const time of ['00:00:00.10', '00:00:59.60', '00:01:55.00']) {
    log({ ...NO_PROGRESS, time, speed: '0.5x' });
    minute += 1;
  }
  expect(lines.map((line) => line.split(' ')[0])).toEqual([
    '[ffmpeg:metrics]',
    '[ffmpeg:metrics]',
    '[ffmpeg:metrics]',
    '[ffmpeg:warning]',
  ]);
});

test('thousands of corrected timestamps are summed up in a few lines', () => {
  const lines: string[] = [];
  let ms = 0;
  const isNotice = createTimeNotice(
    (line) => lines.push(line.replace(/.* /, '')),
    () => ms,
  );
  // 2000 notices arrive 10 ms apart, yet only four lines are logged. The answer must be `true` for
  // the unlogged ones too, because it tells whether the line is such a notice, not whether it was
  // written.
  for (; ms < 20_000; ms += 10)
    expect(isNotice('[flv @ 0x1] Non-monotonous DTS in output stream 0:1; previous: 9, current: 8')).toBe(true);
  expect(lines).toEqual(['count=1', 'count=2', 'count=3', 'count=1004']);
  expect(isNotice('Broken pipe')).toBe(false);
});

test.each<[string, Partial<StreamRequest>, string]>([
  ['another one', { encoder: 'h264_qsv' }, 'h264_qsv instead of libx264 for lower CPU load.'],
  ['a tested one', { encoder: 'h264_qsv', inputMode: 'preview-mjpeg' }, 'instead of libx264 (verified hardware).'],
  ['the one that was asked for', { quality: { encoder: 'libx264' } }, 'using libx264.'],
  ['none', { encoder: 'copy', inputMode: 'webcodecs-h264' }, '-c:v copy.'],
])('the log names the encoder %s', (_name, given, told) => {
  const request = { encoder: 'libx264', output: undefined, ...given };
  const prepared = { address: '', capturePath: undefined, request, ...buildFfmpegCommand(request) };
  expect(startLines(prepared, '/usr/bin/ffmpeg')[0]).toContain(told);
});

/**
 * Names the encoder without reporting an error. The endings below must not take it for the cause.
 */
const MAPPING = 'Stream #0:0 -> #0:0 (mjpeg (native) -> h264 (h264_nvenc))';
test.each<[string, Partial<Ending>, string]>([
  ['user-stop', { isWanted: true }, 'The stream was stopped.'],
  [
    'exit-after-live',
    {
      hasSentPicture: true,
      lastLines: [
        MAPPING,
        'Error writing trailer: Broken pipe',
        'Error closing file: Broken pipe',
        'Conversion failed!',
      ],
    },
    'The stream was lost. Error writing trailer: Broken pipe',
  ],
  ['encoder-init-failure', { lastLines: [MAPPING, '[h264_nvenc @ 0x1] Cannot load libcuda.so.1'] }, 'could not start'],
  [
    'exit-during-startup',
    { encoder: 'copy', lastLines: ['[h264_nvenc @ 0x1] Cannot load libcuda.so.1'] },
    'could not start',
  ],
  [
    'capture-startup-failure',
    { lastLines: ['pipe:0: Invalid data found when processing input'] },
    'could not start. pipe:0: Invalid',
  ],
  ['clean-stop', { hasSentPicture: true, code: 0 }, 'The stream was lost.'],
])('an end is classified as %s', (kind, given, sentence) => {
  // By default, a hardware encoder fails with code 1 before any picture was sent, and nobody asked
  // for the end. Each case changes only what matters to it: with `copy`, the same libcuda line no
  // longer counts as an encoder failure.
  const ending = {
    encoder: 'h264_nvenc',
    lastLines: [],
    hasSentPicture: false,
    isWanted: false,
    code: 1,
    signal: null,
    ...given,
  };
  expect(classifyEnding(ending)).toBe(kind);
  expect(sentenceFor(ending)).toContain(sentence);
});

test('two older copies are kept, with at most four gigabytes', () => {
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-captures-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const gigabytes = {
    'pre-rtmp-5.flv': 3,
    'pre-rtmp-4.flv': 2,
    'pre-rtmp-3.flv': 1,
    'pre-rtmp-2.flv': 0,
    'pre-rtmp-mine.flv': 9,
  };
  // Files listed earlier get a later modification time, so "pre-rtmp-5" is the newest. The time is
  // set last, because changing the size would renew it.
  for (const [at, [name, size]] of Object.entries(gigabytes).entries()) {
    writeFileSync(join(folder, name), '');
    truncateSync(join(folder, name), size * 1024 ** 3);
    utimesSync(join(folder, name), 1000 - at, 1000 - at);
  }
  prunePreRtmpCaptures(folder);
  // The newest takes 3 GB. The next would make it 5 and is removed, while the 1 GB file fits
  // exactly. The empty one would fit as well, but two are already kept. "mine" survives despite
  // its 9 GB and doesn't use up the limit.
  expect(readdirSync(folder).sort()).toEqual(['pre-rtmp-3.flv', 'pre-rtmp-5.flv', 'pre-rtmp-mine.flv']);
});
