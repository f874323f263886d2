/*
 * Checks the seeded choice of tile places on real frames: one exact result first, then 50 sets of
 * four seeds for each orientation.
 */
import { expect, test } from 'vitest';
import type { Box } from '../composition';
import { placeRemoteTile } from './placeTile';
import { overlapArea } from './remoteLayers';

test('every Studio gives a guest the same place, and the next one another', () => {
  const first = placeRemoteTile('landscape', [], 'abc');
  // The tile is 48% of a 960 by 540 frame, rounded: 461 by 259. It begins at 480 - 461 = 19, so it
  // ends at x 480, where the next one begins without overlap.
  expect(first).toEqual({ x: 19, y: 270, w: 461, h: 259 });
  expect(placeRemoteTile('landscape', [first], 'abc')).toMatchObject({ x: 480, y: 270 });
});

test.each(['landscape', 'portrait'] as const)(
  'four guests stand in the four corners, and none covers the name of another, in %s format',
  (orientation) => {
    for (let show = 0; show < 50; show += 1) {
      const tiles: Box[] = [];
      for (const guest of ['ada', 'ben', 'cy', 'dee'])
        tiles.push(placeRemoteTile(orientation, tiles, `${guest} ${show}`));
      expect(new Set(tiles.map(({ x }) => x)).size).toBe(2);
      expect(new Set(tiles.map(({ y }) => y)).size).toBe(2);
      expect(new Set(tiles.map(({ x, y }) => `${x} ${y}`)).size).toBe(4);
      // Compares each pair once. An overlap is never negative, so a maximum of 0 proves that all
      // six are 0.
      const covered = tiles.flatMap((tile, at) => tiles.slice(at + 1).map((other) => overlapArea(tile, other)));
      expect(Math.max(...covered)).toBe(0);
    }
  },
);
