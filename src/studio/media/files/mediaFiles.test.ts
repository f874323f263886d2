/*
 * Pins down how a file is judged by its name, and how sizes, errors and the conversion command are
 * worded.
 */
import { expect, test } from 'vitest';
import {
  codecMessage,
  formatFileSize,
  mediaErrorMessage,
  mediaFileName,
  mediaKindForFile,
  refuseByName,
} from './mediaFiles';

// The two .mkv rows show the order of the checks: a wrong kind is reported before an undecodable
// container. In the last two, a dot in a folder name or at the start of a file name makes no
// extension.
test.each([
  { path: '/clips/clip.MKV', expected: 'video', reason: 'container', says: /^\.mkv files cannot be decoded here/ },
  { path: '/clips/song.mp3', expected: 'video', reason: 'wrong-kind', says: /^\.mp3 is an audio file/ },
  { path: '/clips/clip.mkv', expected: 'audio', reason: 'wrong-kind', says: /^\.mkv is a video format/ },
  { path: '/clips/notes.txt', reason: 'not-media', says: /^\.txt is not a media format/ },
  { path: '/clips.mp4/.mp4', reason: 'not-media', says: /no media extension/ },
  { path: '/clips.mp4/clip', reason: 'not-media', says: /no media extension/ },
] as const)('$path is refused as $reason', ({ path, reason, says, ...given }) => {
  const refusal = refuseByName(path, 'expected' in given ? given.expected : undefined);
  expect(refusal).toMatchObject({ ok: false, reason, message: expect.stringMatching(says) });
});

test('a name on any system tells what a file is', () => {
  expect([mediaKindForFile('C:\\My clips\\Opening.v2.MOV'), mediaKindForFile('/a/bed.wav')]).toEqual([
    'video',
    'audio',
  ]);
  expect(refuseByName('/a/b.mp4', 'video')).toBeUndefined();
  expect([mediaFileName('C:\\My clips\\a.mov'), mediaErrorMessage(2)]).toEqual([
    'a.mov',
    'That file could not be read from disk.',
  ]);
});

// 10 bytes round to 0 KB and are raised to 1. A missing size counts as 0 and gives an empty text.
test.each([
  [4_509_715_661, '4.2 GB'],
  [12 * 1024 ** 2, '12 MB'],
  [10, '1 KB'],
  [undefined, ''],
])('a size of %s bytes is shown as "%s"', (bytes, shown) => {
  expect(formatFileSize(bytes)).toBe(shown);
});

// Single quotes keep `$day` literal, and an apostrophe is written as a closing quote, an escaped
// one and an opening quote. Only `.MOV` is cut off, so `.v2` stays in the new name.
test('the command that converts a film holds its path, whatever its name is', () => {
  const command = codecMessage("/my films/Ana's $day.v2.MOV").split('\n').at(-1);
  expect(command).toBe(
    String.raw`ffmpeg -i '/my films/Ana'\''s $day.v2.MOV' -vf setparams=color_trc=bt709 '/my films/Ana'\''s $day.v2 converted.mp4'`,
  );
  expect(codecMessage('/a/song.ogg')).toBe(mediaErrorMessage(3, '/a/song.ogg'));
});
