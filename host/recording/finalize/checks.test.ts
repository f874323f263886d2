/*
 * Checks the tests that a finished MP4 must pass before it replaces the recording: the box
 * structure, the probed streams and tags, and the time allowed for converting. The structure tests
 * write tiny files built from hand-made boxes into a temporary folder. The validation tests change
 * one good probe report at a time and expect a failure, or success with certain warnings.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { normalizeRecordingMetadata } from '../metadata';
import { inspectFinalizedMp4 } from './mp4Boxes';
import type { ProbedStream, ProbeReport } from './probe';
import { finalizeTimeoutMs } from './remux';
import { validateFinalizedRecording } from './validation';

const folder = mkdtempSync(join(tmpdir(), 'varnelo-boxes-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * MP4 stores numbers with the highest byte first. The swap turns the usual order in memory into
 * that one.
 */
const words = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer).swap32();
/**
 * The size is written as given and not checked against the content, so a test can state a wrong or
 * special one.
 */
const sized = (size: number, type: string, ...content: Buffer[]) =>
  Buffer.concat([words(size), Buffer.from(type), ...content]);
/**
 * The size includes the 8 bytes of size and type. With the default content it is 16.
 */
const box = (type: string, content: Buffer = Buffer.alloc(8)) => sized(8 + content.length, type, content);
const movie = (...header: number[]) => box('moov', box('mvhd', words(...header)));
const FTYP = box('ftyp');
/**
 * The last two numbers are units per second and duration: 60,500 / 1000 gives 60.5 s.
 */
const MOOV = movie(0, 0, 0, 1000, 60_500);
const MDAT = box('mdat');

// A size of 1 means that a 64-bit size follows: 0 and 20 stand for 20 bytes, namely 8 of header, 8
// of long size and 4 of content. A size of 0 reaches to the end of the file. The long duration
// uses header version 1, whose times take two words each: 2^32 units at 1024 per second give 2^22
// s. Seven zero bytes at the end pass as padding, but a single byte of value 1 does not.
test.each<[string, Buffer[], number | RegExp]>([
  ['a closed file', [FTYP, MOOV, MDAT], 60.5],
  ['media above 4 GB, with a long size', [FTYP, MOOV, sized(1, 'mdat', words(0, 20, 7))], 60.5],
  ['a last box without a size', [FTYP, MOOV, sized(0, 'mdat', words(7))], 60.5],
  ['a long duration', [FTYP, movie(1 << 24, 0, 0, 0, 0, 1024, 1, 0), MDAT], 2 ** 22],
  ['padding at the end', [FTYP, MOOV, MDAT, Buffer.alloc(7)], 60.5],
  ['a rest at the end', [FTYP, MOOV, MDAT, Buffer.from([1])], /incomplete box/],
  ['media that is cut off', [FTYP, MOOV, sized(99, 'mdat')], /mdat MP4 box has an invalid size/],
  ['no index', [FTYP, MDAT], /missing its file type, movie index/],
  ['the index behind the media', [FTYP, MDAT, MOOV], /not written at the beginning/],
  ['fragments', [FTYP, MOOV, box('moof'), MDAT], /live-stream fragments/],
  ['an unknown duration', [FTYP, movie(0, 0, 0, 1000, 0xffff_ffff), MDAT], /zero duration/],
  ['a short movie header', [FTYP, movie(0, 0), MDAT], /header is truncated/],
])('the structure of %s', async (name, boxes, expected) => {
  writeFileSync(join(folder, name), Buffer.concat(boxes));
  expect(await inspectFinalizedMp4(join(folder, name))).toMatchObject(
    expected instanceof RegExp
      ? { ok: false, message: expect.stringMatching(expected) }
      : { durationSeconds: expected },
  );
});

/**
 * The untidy title and rate must come out as "Late show" and "30" in the tags below.
 */
const metadata = normalizeRecordingMetadata({ title: ' Late\n\tshow ', resolution: '1920x1080', fps: 29.6 });
const TAGS = {
  creation_time: '1970-01-01T00:00:01.000Z',
  TITLE: 'Late show',
  artist: 'VarNelo',
  comment: 'Recorded with VarNelo Studio',
  encoded_by: 'VarNelo Studio',
  varnelo_orientation: 'landscape',
  varnelo_resolution: '1920x1080',
  varnelo_fps: '30',
};
type Change = ProbeReport['format'] & { video?: ProbedStream; audio?: ProbedStream };
/**
 * Changes are spread last and so replace the good values. A `codec_type` of "data" makes a track
 * count as neither video nor audio.
 */
const report = ({ video, audio, ...format }: Change): ProbeReport => ({
  format: { format_name: 'mov,mp4', start_time: '0.2', duration: '100', tags: TAGS, ...format },
  streams: [
    { codec_type: 'video', codec_name: 'h264', width: 1920, height: 1080, avg_frame_rate: '2997/100', ...video },
    { codec_type: 'audio', codec_name: 'aac', sample_rate: '48000', channels: 2, ...audio },
  ],
});
/**
 * The first report describes the recording and stays good. The second describes the finished file
 * and carries the change.
 */
const validate = (change: Change) =>
  validateFinalizedRecording(report({}), report(change), {
    format: 'mp4',
    durationSeconds: 100,
    startedAt: 0,
    metadata,
  });

// A start of 0.2 s, as in the good report, passes, while 0.3 s fails.
test.each<[Change, RegExp]>([
  [{ video: { codec_type: 'data' } }, /no video track/],
  [{ audio: { codec_type: 'data' } }, /lost its audio track/],
  [{ start_time: '0.3' }, /starts at 0\.300s instead of 0/],
  [{ start_time: 'N/A' }, /starts at an unknown value/],
  [{ duration: 'N/A' }, /no measurable duration/],
  [{ format_name: 'matroska,webm' }, /not a valid MP4 container/],
  [{ audio: { sample_rate: '44100' } }, /48 kHz stereo/],
  [{ audio: { channels: 1 } }, /48 kHz stereo/],
])('%j makes a file fail', (change, expected) => {
  expect(validate(change)).toEqual({ ok: false, message: expect.stringMatching(expected) });
});

// Without a container duration, the video track's 91 s is taken, which is near enough to 100 s; 89
// s gives a warning. An average rate of 0/0 falls back to `r_frame_rate`.
test.each<[Change, RegExp[]]>([
  [{}, []],
  [{ duration: 'N/A', video: { duration: '91', avg_frame_rate: '0/0', r_frame_rate: '30/1' } }, []],
  [{ duration: '89' }, [/\(89\.00s\).*\(100\.00s\)/]],
  [{ tags: { ...TAGS, varnelo_fps: '', creation_time: 'never' } }, [/varnelo_fps metadata/, /creation timestamp/]],
  [{ video: { codec_name: 'hevc', width: 1280, avg_frame_rate: '25/1' } }, [/dimensions/, /frame rate/, /video codec/]],
])('%j passes with warnings', (change, warnings) => {
  expect(validate(change)).toMatchObject({ ok: true, warnings: warnings.map((text) => expect.stringMatching(text)) });
});

test('a long recording gets enough time for converting', () => {
  // Six hours of recording must get more than 30 minutes, which is five minutes for each hour.
  expect(finalizeTimeoutMs(6 * 3600)).toBeGreaterThan(6 * 5 * 60_000);
});
