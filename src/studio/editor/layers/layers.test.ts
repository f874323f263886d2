/*
 * Checks with plain numbers where a new picture is placed and where a moved layer comes to rest,
 * including the guides that light up there.
 */
import { expect, test } from 'vitest';
import { snapGuidesFor } from '../guides';
import { firstImageBox } from './firstImageBox';
import { movedPosition } from './moves';

const frame = { width: 960, height: 540 };

// The large one is held to 0.34 * 960 = 326.4 wide, so its x goes back from 700 to 633.6. The tall
// one has aspect 0.2 and gets 540 * 0.2 = 108. The speck would be 2 / 0.5 = 4 wide and is raised
// to 32.
test.each([
  { name: 'a large one', picture: { width: 4000, height: 2000 }, box: { x: 633.6, y: 90, w: 326.4, h: 163.2 } },
  { name: 'a small one', picture: { width: 100, height: 50 }, box: { x: 700, y: 90, w: 200, h: 100 } },
  { name: 'a tall one', picture: { width: 1000, height: 5000 }, box: { x: 700, y: 0, w: 108, h: 540 } },
  { name: 'a speck', picture: { width: 2, height: 2 }, box: { x: 700, y: 90, w: 32, h: 32 } },
])('a new picture gets a box inside the frame: $name', ({ picture, box }) => {
  const { x, y, w, h } = firstImageBox({ x: 700, y: 90, w: 0, h: 0 }, picture, frame, 0.5);
  expect([x, y, w, h]).toEqual(Object.values(box).map((value) => expect.closeTo(value)));
});

// The first camera arrives at 385, 5 and snaps to the middle, (960 - 200) / 2 = 380, and to the
// top. The second keeps its x of -150, off the frame. The overlay keeps x 5 without snapping, and
// its y of 1000 is clamped to 440.
test.each([
  { kind: 'camera', by: { x: 285, y: -95 }, at: { x: 380, y: 0 }, guides: ['v', 'top'] },
  { kind: 'camera', by: { x: -250, y: 125 }, at: { x: -150, y: 220 }, guides: ['h'] },
  { kind: 'overlay', by: { x: -95, y: 900 }, at: { x: 5, y: 440 }, guides: ['bottom'] },
] as const)('a moved $kind comes to $at and lies on $guides', ({ kind, by, at, guides }) => {
  const box = { x: 100, y: 100, w: 200, h: 100 };
  const position = movedPosition(kind, box, by, frame);
  expect(position).toEqual(at);
  // The guides are compared in the order of the keys that `snapGuidesFor` returns.
  const lit = Object.entries(snapGuidesFor({ ...box, ...position }, frame)).filter(([, isOn]) => isOn);
  expect(lit.map(([guide]) => guide)).toEqual(guides);
});
