/*
 * Checks how recorded output becomes a replay clip. Raw chunks go through the splitter, which
 * returns the head and then whole fragments. Plain objects with hand-set times then stand in for
 * buffered fragments, so selection, cutting between recorders and trimming run without a real
 * recorder or clock.
 */
import { expect, test } from 'vitest';
import { createMp4Splitter } from '../../../bridge/media/mp4Pieces';
import { type Head, readReplaySeconds, selectClipFragments, selectClipRuns, withFragment } from './fragments';

/**
 * Size 12 covers the 8-byte header and 4 bytes of contents. Those contents spell a box type, which
 * must not be taken for a box.
 */
const box = (type: string) => `\0\0\0\x0c${type}moov`;
const HEAD = box('ftyp') + box('moov');
const FRAGMENT = box('moof') + box('mdat');
/**
 * A size of 1 means that a 64-bit size follows the type: here 20, for 16 header bytes and 4 of
 * data.
 */
const LONG_FRAGMENT = `${box('moof')}\0\0\0\x01mdat\0\0\0\0\0\0\0\x14data`;

test.each([1, 12, 31, 1000])('chunks of %i bytes are split into the head and whole fragments', (size) => {
  // The last moof has no mdat yet, so it must not come out.
  const bytes = new TextEncoder().encode(HEAD + FRAGMENT + LONG_FRAGMENT + box('moof'));
  const { split } = createMp4Splitter();
  const pieces: Uint8Array[] = [];
  for (let at = 0; at < bytes.length; at += size) pieces.push(...split(bytes.subarray(at, at + size)));
  expect(pieces.map((piece) => new TextDecoder().decode(piece))).toEqual([HEAD, FRAGMENT, LONG_FRAGMENT]);
});

test('a fragment that comes whole is not copied', () => {
  const { split } = createMp4Splitter();
  split(new TextEncoder().encode(HEAD));
  const chunk = new TextEncoder().encode(FRAGMENT);
  expect(split(chunk)[0]?.buffer).toBe(chunk.buffer);
});

const fragmentAt = (second: number, length = 1) => ({ at: second * 1000, bytes: new Uint8Array(length) });
const secondsOf = (fragments: { at: number }[]) => fragments.map(({ at }) => at / 1000);

test.each([
  { name: 'the last seconds', held: [4, 5, 6, 20], now: 20, expected: [6, 20] },
  { name: 'the end of a broadcast long after it', held: [0, 10, 20], now: 60, expected: [10, 20] },
  { name: 'all of a short buffer', held: [1, 2], now: 2, expected: [1, 2] },
  { name: 'nothing of an empty one', held: [], now: 2, expected: [] },
])('a clip holds $name', ({ held, now, expected }) => {
  const fragments = held.map((second) => fragmentAt(second));
  // With now at 20, the cutoff is 20 - 15 = 5, and a fragment at exactly 5 is left out.
  expect(secondsOf(selectClipFragments(fragments, 15, now * 1000))).toEqual(expected);
});

test.each([
  { name: 'is cut where the next begins', relievedAt: 1500, expected: ['0,1 to 1.5', '0 to the end'] },
  { name: 'loses a fragment that only repeats the next', relievedAt: 900, expected: ['0 to 0.9', '0 to the end'] },
  { name: 'is left out when it may have no picture', relievedAt: 50, expected: ['0 to the end'] },
])('a run $name, also when its last fragment comes late', ({ relievedAt, expected }) => {
  const [old, next] = [0, relievedAt].map((startedAt) => ({ init: new Uint8Array(), startedAt })) as [Head, Head];
  const fed = (head: Head, second: number) => ({
    head,
    bytes: Uint8Array.of(second),
    beginsAt: head.startedAt + second * 1000,
    at: 3000,
  });
  // The old recorder's second fragment begins at 1000: before a cut at 1500, but after one at 900.
  const runs = selectClipRuns([fed(old, 0), fed(next, 0), fed(old, 1)], 15, 3000);
  expect(runs.map((run) => `${run.fragments} to ${run.cutAtSeconds ?? 'the end'}`)).toEqual(expected);
});

test('the buffer is bounded by time and by memory', () => {
  // The window is 32 seconds, so at 40 the fragment at 8 just stays.
  expect(secondsOf(withFragment([fragmentAt(7), fragmentAt(8)], fragmentAt(40)))).toEqual([8, 40]);
  const large = [1, 2].map((second) => fragmentAt(second, 30e6));
  expect(secondsOf(withFragment(large, fragmentAt(3, 30e6)))).toEqual([2, 3]);
  // The newest stays even when it alone exceeds the memory limit.
  expect(secondsOf(withFragment(large, fragmentAt(3, 90e6)))).toEqual([3]);
});

test('a saved length counts only if it is offered', () => {
  const read = ['15', '20', 'long', null].map((stored) => readReplaySeconds({ getItem: () => stored }));
  expect(read).toEqual([15, 30, 30, 30]);
});
