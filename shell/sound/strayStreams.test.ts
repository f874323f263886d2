import { expect, test } from 'vitest';
import { parseServed } from './served';
import { createStrayFinder } from './strayStreams';

/** The devices by number, and the device from which our stream records. */
const listed = (devices: Record<number, string>, recordsFrom: number) =>
  parseServed(
    [
      ...Object.entries(devices).map(([index, name]) => `Source #${index}\n\tName: ${name}\n`),
      `Source Output #7\n\tSource: ${recordsFrom}\n`,
    ].join('\n'),
  );

const BOTH = { 1: 'headset', 2: 'webcam' };
const BACK = [['move-source-output', '7', 'headset']];

test.each<[string, [devices: Record<number, string>, recordsFrom: number, standard: string][], string[][]]>([
  ['whose device is away waits', [[{ 2: 'webcam' }, 2, 'webcam']], []],
  ['follows its device that has come back', [[{ 2: 'webcam', 3: 'headset' }, 2, 'headset']], BACK],
  ['goes back when another device has become the default', [[BOTH, 2, 'webcam']], BACK],
  [
    'goes back also when the default was asked for too early',
    [
      [BOTH, 2, 'headset'],
      [BOTH, 2, 'webcam'],
    ],
    BACK,
  ],
  [
    'stays where a hand has put it',
    [
      [BOTH, 2, 'headset'],
      [BOTH, 2, 'headset'],
      [BOTH, 2, 'webcam'],
    ],
    [],
  ],
])('a stream %s', (_what, looks, orders) => {
  const findStrays = createStrayFinder();
  const look = (devices: Record<number, string>, recordsFrom: number, standard: string) =>
    findStrays(listed(devices, recordsFrom), [standard], () => true);
  expect(look(BOTH, 1, 'headset')).toEqual([]);
  expect(looks.map((given) => look(...given)).at(-1)).toEqual(orders);
});
