/*
 * Feeds scripted readings to `betweenBlocks` without real pauses, and checks which look was the
 * last. Two equal readings end it; the endless case stops at its sixth look, '5'.
 */
import { expect, test } from 'vitest';
import { betweenBlocks } from './betweenBlocks';

test.each([
  ['all tracks have the block', ['512 0', '512 512', '512 512'], '512 512'],
  ['nothing is being written', ['512 512', '512 512'], '512 512'],
  ['it never ends', Array.from({ length: 20 }, (_, at) => `${at}`), '5'],
])('the tracks of a DAW are read when %s', async (_when, written, expected) => {
  const seen: string[] = [];
  const look = () => {
    seen.push(written[seen.length] ?? '');
    return seen.at(-1) ?? '';
  };
  await betweenBlocks(look, async () => {});
  expect(seen.at(-1)).toBe(expected);
});
