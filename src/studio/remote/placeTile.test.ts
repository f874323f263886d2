import { expect, test } from 'vitest';
import { placeRemoteTile } from './placeTile';

test('every Studio gives a guest the same place, and the next one another', () => {
  const first = placeRemoteTile('landscape', undefined, [], 'abc');
  expect(first).toEqual({ x: 34, y: 247, w: 461, h: 259 });
  expect(placeRemoteTile('landscape', undefined, [first], 'abc')).toMatchObject({ x: 465, y: 34 });
  // A phone in portrait format.
  expect(placeRemoteTile('landscape', 9 / 16, [], 'abc').w).toBeCloseTo((259 * 9) / 16);
});
