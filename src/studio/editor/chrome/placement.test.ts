/*
 * Checks the distances, the edge beyond which a box is parked and the side with room for the
 * rotate handle, on a frame of 960 by 540.
 */
import { expect, test } from 'vitest';
import { offFrameEdge } from '../../composition';
import { distanceMarkers, sideWithRoom } from './placement';

const frame = { width: 960, height: 540 };

test('an edge on the frame has no distance; one beyond it has a negative one that can still be read', () => {
  // The right gap is 960 + 12 - 200 = 772 units, or 1544 output pixels, and 386 on the pane. The
  // left label would be centred at 0, so it moves in by half its width, 21.
  const markers = distanceMarkers({ x: -12, y: 0, w: 200, h: 100 }, frame, 0.5, 2);
  expect(markers.map(({ side, text }) => `${side} ${text}`)).toEqual(['left -24 px', 'right 1544 px', 'bottom 880 px']);
  expect(markers[0]).toMatchObject({ line: { w: 0 }, label: { x: 21, y: 25 } });
  expect(markers[1]?.line).toEqual({ x: 94, y: 25, w: 386, h: 0 });
});

test.each([
  { x: 959, y: 100, edge: undefined },
  { x: 960, y: 100, edge: 'right' },
  { x: -200, y: 100, edge: 'left' },
  { x: 100, y: -100, edge: 'top' },
  { x: 100, y: 540, edge: 'bottom' },
])('a box at $x, $y is parked beyond: $edge', ({ x, y, edge }) => {
  expect(offFrameEdge({ x, y, w: 200, h: 100 }, frame)).toBe(edge);
});

// The handle needs 48 pixels: y = 48 just leaves them, 47 does not. At 180 degrees, "below" points
// up the screen.
test.each([
  { box: { x: 100, y: 48, w: 200, h: 100 }, rotation: 0, side: 'above' },
  { box: { x: 100, y: 47, w: 200, h: 100 }, rotation: 0, side: 'below' },
  { box: { x: 100, y: 430, w: 200, h: 100 }, rotation: 180, side: 'below' },
  { box: { x: 0, y: 0, w: 960, h: 540 }, rotation: 0, side: 'inside' },
])('the rotate handle can always be reached: $side at $rotation degrees', ({ box, rotation, side }) => {
  expect(sideWithRoom(box, rotation, frame)).toBe(side);
});
