/*
 * Checks `layoutStage` in two ways: against exact tiles for chosen arrangements, and against
 * general rules for 1 to 25 people in both orientations. The exact cases compare text in the order
 * of placement, so tiles that swap places fail as well.
 */
import { expect, test } from 'vitest';
import { designFrameFor, intersectBoxes, type Orientation, type StageItem, type StageMode } from '../../composition';
import { layoutStage } from './tiles';

const WIDE = 16 / 9;
const guest = (id: string, shape = WIDE): StageItem => ({ id, kind: 'guest', aspect: shape, shape });
const guests = (count: number): StageItem[] => Array.from({ length: count }, (_, index) => guest(`${index}`));
const screen = (id: string, shape = WIDE): StageItem => ({ id, kind: 'screen', aspect: shape, shape });

/**
 * Runs while the table below is being built, so an error thrown by the layout stops the whole file
 * from loading instead of failing one case.
 */
const shown = (mode: StageMode, items: readonly StageItem[], orientation: Orientation = 'landscape') =>
  [...layoutStage(mode, designFrameFor(orientation), items)].map(([id, { x, y, w, h }]) => `${id} ${w}x${h} ${x},${y}`);

// For 'two people', the frame of 960x540 has a margin of 12 and a gap of 7. Each half is (936 - 7)
// / 2 = 464.5 wide, rounded to 465, and a 16:9 picture in it is 262 high and starts at 139.
test.each<[string, string[], string[]]>([
  ['three people', shown('gallery', guests(3)), ['0 452x255 254,12', '1 452x255 24,274', '2 452x255 484,274']],
  ['two people', shown('gallery', guests(2)), ['0 465x262 12,139', '1 465x262 484,139']],
  ['two upright', shown('side-by-side', guests(2), 'portrait'), ['0 528x297 6,94', '1 528x297 6,570']],
  [
    'a phone among them',
    shown('gallery', [guest('phone', 9 / 16), guest('pc')]),
    ['phone 290x516 99,12', 'pc 465x262 484,139'],
  ],
  [
    'the host, whose picture is cut, alone upright',
    shown('speaker', [{ ...guest('host'), kind: 'host' }], 'portrait'),
    ['host 540x960 0,0'],
  ],
  [
    'a speaker',
    shown('speaker', guests(4)),
    ['0 722x406 119,12', '1 183x103 198,425', '2 183x103 388,425', '3 183x103 579,425'],
  ],
  [
    'a screen with people in its corner',
    shown('screen-corner', [screen('slides'), ...guests(2)]),
    ['slides 960x540 0,0', '0 230x129 711,392', '1 230x129 474,392'],
  ],
  [
    'an old projector, which has room for three',
    shown('screen-corner', [screen('slides', 4 / 3), ...guests(5)]),
    ['slides 720x540 120,0', '0 173x97 653,429', '1 173x97 473,429', '2 173x97 293,429'],
  ],
  [
    'further screens upon the first',
    shown('screen-corner', [screen('a'), screen('b'), screen('c')]),
    ['a 960x540 0,0', 'b 480x270 240,135', 'c 480x270 278,173'],
  ],
])('%s', (_what, tiles, expected) => {
  expect(tiles).toEqual(expected);
});

test.each(
  (['landscape', 'portrait'] as const).flatMap((orientation) =>
    (['gallery', 'speaker', 'side-by-side', 'screen-pip'] as const).map((mode) => ({ mode, orientation })),
  ),
)('$mode, $orientation: up to 25 people stand in the frame, and nobody on anybody', ({ mode, orientation }) => {
  const frame = designFrameFor(orientation);
  for (let count = 1; count <= 25; count += 1) {
    // The screen comes on top of the count, so 'screen-pip' lays out up to 26 items.
    const items = mode === 'screen-pip' ? [screen('slides'), ...guests(count)] : guests(count);
    const tiles = [...layoutStage(mode, frame, items).values()];
    // A strip has space for four people, or for eight in a portrait frame.
    const most = orientation === 'portrait' ? 9 : 5;
    // A lower bound: one large tile plus the strip gives 5 or 9, and 'side-by-side' may show one
    // more because it has two large tiles. Only the gallery has to show everybody.
    expect(tiles.length).toBeGreaterThanOrEqual(mode === 'gallery' ? count : Math.min(items.length, most));
    for (const [index, { x, y, w, h }] of tiles.entries()) {
      // Touching the edge is allowed, since somebody alone may fill the frame.
      expect([x >= 0, y >= 0, x + w <= frame.width, y + h <= frame.height]).toEqual([true, true, true, true]);
      // Comparing with earlier tiles only covers each pair once and keeps a tile from being
      // compared with itself.
      expect(tiles.slice(0, index).filter((other) => intersectBoxes(other, { x, y, w, h }))).toEqual([]);
    }
  }
});
