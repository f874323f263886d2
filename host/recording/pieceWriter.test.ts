/*
 * Runs the piece writer on a fake clock with a disk whose flush hangs until the test releases it.
 * This checks the time limit and that waiting data is still written afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PartFile } from './partFile';
import { createPieceWriter } from './pieceWriter';

afterEach(() => void vi.useRealTimers());

test('a stalled disk is reported after 20 seconds, and gets all data when it continues', async () => {
  vi.useFakeTimers();
  const written: string[] = [];
  const problems: unknown[] = [];
  let goOn = () => {};
  const paused = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const disk: Pick<PartFile, 'write' | 'flush' | 'obstacle'> = {
    write: async (piece) => void written.push(new TextDecoder().decode(piece)),
    flush: () => paused,
    obstacle: async () => '',
  };
  const writer = createPieceWriter({
    format: 'webm',
    first: disk as PartFile,
    openNext: () => Promise.reject(new Error('There is no other file.')),
    onProblem: (problem) => problems.push(problem),
  });
  const append = (text: string) => writer.append(new TextEncoder().encode(text));
  append('a');
  await vi.advanceTimersByTimeAsync(19_000);
  append('b');
  // The flush after "a" still hangs, so "b" has to wait. The batch is 19 seconds old, below the
  // limit of 20.
  expect([writer.problem(), written]).toEqual([undefined, ['a']]);
  // At 21 seconds the limit is passed, but problem() has to be called to notice it.
  await vi.advanceTimersByTimeAsync(2000);
  expect(writer.problem()).toEqual(new Error('The disk is too slow for the recording.'));
  goOn();
  await writer.end();
  expect([written, problems.length]).toEqual([['a', 'b'], 1]);
});
