/*
 * Checks the order that layer moves produce, with each list of ids joined into a string.
 */
import { expect, test } from 'vitest';
import { isLayerAtEdge, moveLayerBefore, moveLayerToEdge } from './rowOrder';

// moveLayerBefore keeps the direction of its input, while moveLayerToEdge returns it reversed: c
// moved to the front gives c, a, b, which is stored as bac.
test.each([
  { how: 'before, downwards', moved: moveLayerBefore(['a', 'b', 'c'], 'a', 'c'), expected: 'bca' },
  { how: 'before, upwards', moved: moveLayerBefore(['a', 'b', 'c'], 'c', 'a'), expected: 'cab' },
  { how: 'before an unknown one', moved: moveLayerBefore(['a', 'b', 'c'], 'a', 'x'), expected: 'abc' },
  {
    how: 'to the front of a list that is stored from the back',
    moved: moveLayerToEdge(['a', 'b', 'c'], 'c', 'front'),
    expected: 'bac',
  },
  { how: 'to its back', moved: moveLayerToEdge(['a', 'b', 'c'], 'a', 'back'), expected: 'acb' },
])('a layer moves $how', ({ moved, expected }) => {
  expect(moved.join('')).toBe(expected);
});

// Reading an edge of an empty list gives undefined, which equals no id.
test('an empty list has no layer at its edge', () => {
  expect(isLayerAtEdge([], 'a', 'front') || isLayerAtEdge([], 'a', 'back')).toBe(false);
  expect(isLayerAtEdge(['a', 'b'], 'b', 'back')).toBe(true);
});
