/*
 * Checks the level memory without an audio context: blocks are noted by hand and read back as root
 * mean squares.
 */
import { expect, test } from 'vitest';
import { clearProbe, createProbeMemory, noteBlock, readProbe } from './probeMemory';

/**
 * Swings between plus and minus `amplitude`, so the mean square is its square and the level comes
 * out as exactly `amplitude`.
 */
const steady = (amplitude: number) => Float32Array.from({ length: 128 }, (_, at) => (at % 2 ? amplitude : -amplitude));

test('each probe has two sides of its own, and a mono signal counts for both', () => {
  const memory = createProbeMemory();
  const signals = [[steady(0.5), steady(0.25)], [steady(1)], [], [steady(0), steady(0.125)]];
  for (let block = 0; block < 20; block += 1) noteBlock(memory, block, signals);
  const readAll = () => signals.flatMap((_, probe) => readProbe(memory, probe));
  expect(readAll()).toEqual([0.5, 0.25, 1, 1, 0, 0, 0, 0.125]);
  clearProbe(memory, 1);
  expect(readAll()).toEqual([0.5, 0.25, 0, 0, 0, 0, 0, 0.125]);
});

test('a click is still there at the next look, 40 ms later, and gone soon after', () => {
  const memory = createProbeMemory();
  noteBlock(memory, 0, [[steady(1)]]);
  for (let block = 1; block <= 15; block += 1) noteBlock(memory, block, [[]]);
  // One slot holds 1 and the other 15 hold 0: sqrt(1 / 16) = 0.25.
  expect(readProbe(memory, 0)).toEqual([0.25, 0.25]);
  // 16 % 16 = 0, so this silent block overwrites the slot of the click.
  noteBlock(memory, 16, [[]]);
  expect(readProbe(memory, 0)).toEqual([0, 0]);
});
