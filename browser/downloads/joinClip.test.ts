/*
 * Checks the joining of clips with real films. ffmpeg makes four-second recordings, one of them is
 * cut to resemble a buffer that has lost its beginning, and `probe` decodes and measures the
 * joined clip. Both `ffmpeg` and `ffprobe` must be installed, and the main film is made while the
 * module loads.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { joinClip } from './joinClip';

/** A recording as the browser makes it: a head, then a fragment for each second, which starts with a key frame. */
const record = (size: string): Buffer<ArrayBuffer> =>
  Buffer.from(
    execFileSync('ffmpeg', [
      ...`-v error -f lavfi -i testsrc=s=${size}:r=30:d=4 -f lavfi -i sine=r=48000:d=4 -c:a libopus`.split(' '),
      ...'-pix_fmt yuv420p -g 30 -bf 0 -movflags frag_keyframe+empty_moov+default_base_moof -f mp4 -'.split(' '),
    ]),
  );
/**
 * The four-byte length of a box stands before its type, hence the 4. Latin-1 turns each byte into
 * one character, so an index in the text is also an offset in the film.
 */
const fragmentAt = (film: Buffer, number: number): number =>
  ([...film.toString('latin1').matchAll(/moof/g)][number]?.index ?? Number.NaN) - 4;

const FILM = record('64x36');
/** The part of a long recording that the buffer still holds: its head, and the last two seconds. */
const LATE = new Blob([FILM.subarray(0, fragmentAt(FILM, 0)), FILM.subarray(fragmentAt(FILM, 2))]);

const probe = async (clip: Blob) => {
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-clip-'));
  const file = join(folder, 'clip.mp4');
  try {
    writeFileSync(file, new Uint8Array(await clip.arrayBuffer()));
    // With `-xerror`, ffmpeg fails on a decoding error, so a damaged clip throws here even if its
    // length looks right.
    execFileSync('ffmpeg', ['-v', 'error', '-xerror', '-i', file, '-f', 'null', '-']);
    const given = ['-v', 'error', '-count_packets', '-show_streams', '-show_format', '-of', 'json', file];
    const { format, streams } = JSON.parse(execFileSync('ffprobe', given, { encoding: 'utf8' }));
    return { start: Number(format.start_time), seconds: Number(format.duration), pictures: streams[0].nb_read_packets };
  } finally {
    rmSync(folder, { recursive: true });
  }
};

test('a clip of a long recording begins at 0', async () => {
  const { start, seconds, pictures } = await probe(await joinClip([{ film: LATE }]));
  // Two seconds at 30 pictures each make 60, which ffprobe reports as text.
  expect([start, pictures]).toEqual([0, '60']);
  expect(seconds).toBeCloseTo(2, 1);
});

test('the buffers of several recorders become one clip, each up to the start of the next', async () => {
  const { start, seconds, pictures } = await probe(
    await joinClip([{ film: LATE, cutAtSeconds: 2.5 }, { film: new Blob([FILM]) }]),
  );
  // The late film runs from 2 s to 4 s. Cut at 2.5 s it gives 15 pictures, and the whole film adds
  // 120 in 4 s.
  expect([start, pictures]).toEqual([0, '135']);
  expect(seconds).toBeCloseTo(4.5, 1);
});

test('recordings of different sizes cannot become one clip', async () => {
  const runs = [FILM, record('80x44')].map((film) => ({ film: new Blob([film]) }));
  await expect(joinClip(runs)).rejects.toThrow('The recorders differ.');
});
