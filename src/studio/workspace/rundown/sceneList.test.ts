/*
 * Checks the order, naming and succession rules of the scene list on small tables of ids and
 * names.
 */
import { expect, test } from 'vitest';
import { nextSceneOf, sceneNameRefusal, withSceneMoved } from './sceneList';

// Moving a down onto c leaves bcd and inserts at c's old index 2, giving bcad. An unknown id or no
// target changes nothing.
test.each([
  { id: 'a', onto: 'c', order: 'bcad' },
  { id: 'd', onto: 'b', order: 'adbc' },
  { id: 'b', onto: 'b', order: 'abcd' },
  { id: 'a', onto: undefined, order: 'abcd' },
  { id: 'gone', onto: 'b', order: 'abcd' },
])('$id moved onto $onto gives $order', ({ id, onto, order }) => {
  expect(withSceneMoved([...'abcd'], id, onto).join('')).toBe(order);
});

test.each([
  { typed: '   ', refusal: 'Scene name required' },
  { typed: ' ÜBERGANG ', refusal: 'Scene name already used' },
  { typed: 'INTRO', refusal: undefined },
])('renaming Intro to "$typed": $refusal', ({ typed, refusal }) => {
  const scenes = [
    { id: 'a', name: 'Intro' },
    { id: 'b', name: 'Übergang' },
  ];
  expect(sceneNameRefusal(scenes, 'a', typed)?.title).toBe(refusal);
});

// An id that is not found has index -1, so adding one gives the first scene.
test.each([
  ['a', 'b'],
  ['c', 'a'],
  ['deleted', 'a'],
])('after %s comes %s', (id, next) => {
  expect(nextSceneOf([{ id: 'a' }, { id: 'b' }, { id: 'c' }], id)?.id).toBe(next);
  // With one scene, (0 + 1) % 1 leads back to the same scene, which does not count as next.
  expect(nextSceneOf([{ id }], id)).toBeUndefined();
});
