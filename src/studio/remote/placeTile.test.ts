import { expect, test } from 'vitest';
import type { Box } from '../composition';
import { placeRemoteTile } from './placeTile';

test('every Studio gives a guest the same place, and the next one another', () => {
  const first = placeRemoteTile('landscape', [], 'abc');
  expect(first).toEqual({ x: 34, y: 247, w: 461, h: 259 });
  expect(placeRemoteTile('landscape', [first], 'abc')).toMatchObject({ x: 465, y: 34 });
});

test.each(['landscape', 'portrait'] as const)('four guests stand in the four corners, in %s format', (orientation) => {
  for (let show = 0; show < 50; show += 1) {
    const tiles: Box[] = [];
    for (const guest of ['ada', 'ben', 'cy', 'dee'])
      tiles.push(placeRemoteTile(orientation, tiles, `${guest} ${show}`));
    expect(new Set(tiles.map(({ x }) => x)).size).toBe(2);
    expect(new Set(tiles.map(({ y }) => y)).size).toBe(2);
    expect(new Set(tiles.map(({ x, y }) => `${x} ${y}`)).size).toBe(4);
  }
});
