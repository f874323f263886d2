/*
 * Checks the life of scenes, from naming and creating to duplicating, turning, reordering and
 * deleting. The tests work through `studioWithScenes`, which creates scenes by name and looks up
 * their generated ids. Its `show` edits the canvas only, so the tests can tell whether an action
 * saves the active scene before it leaves it.
 */
import { expect, test } from 'vitest';
import { applyQualityPatch, defaultTextStyle, type TextSource } from '../composition';
import type { StudioState } from '../runtime';
import { canvasWith } from './canvas.fixture';
import { freeSceneName } from './scenes';

const text = (id: string, x = 0): TextSource => ({
  id,
  name: id,
  content: id,
  style: defaultTextStyle(),
  x,
  y: 20,
  w: 300,
  h: 90,
});

/** The names of the scenes, and the texts that each would show. */
const studioWithScenes = (...names: string[]) => {
  // No scene is open at first, so the first one created takes over the canvas. Each new scene then
  // opens, which leaves the last name in the list active.
  const studio = canvasWith({ activeScene: '' });
  for (const name of names) studio.actions.createScene(name);
  // The id is looked up at each call, because names change during a test. An unknown name gives an
  // empty string.
  const scene = (name: string) => studio.store.getState().scenes.find((other) => other.name === name)?.id ?? '';
  return {
    ...studio,
    scene,
    enter: (name: string) => studio.actions.setActiveScene(scene(name)),
    names: () => studio.store.getState().scenes.map(({ name }) => name),
    active: () => studio.store.getState().scenes.find(({ id }) => id === studio.store.getState().activeScene)?.name,
    texts: () => studio.store.getState().textSources.map(({ id }) => id),
    show: (...textSources: TextSource[]) => studio.store.update((state) => ({ ...state, textSources })),
    turn: (orientation: 'landscape' | 'portrait') =>
      studio.store.update((state) => applyQualityPatch(state, { orientation }, false)),
  };
};

test.each([
  { wanted: 'scene', expected: 'scene 3' },
  { wanted: '  ', expected: 'Scene 3' },
  { wanted: ' Intro ', expected: 'Intro' },
])('a scene wanted as "$wanted" is called "$expected"', ({ wanted, expected }) => {
  // Case is ignored when names are compared. "scene" clashes with "Scene" and "scene 2" with
  // "SCENE 2", so 3 is the first free number.
  expect(freeSceneName(wanted, [{ name: 'Scene' }, { name: 'SCENE 2' }])).toBe(expected);
});

test('the first scene keeps the canvas, the next one starts blank, and each keeps its own edits', () => {
  const studio = studioWithScenes();
  studio.show(text('title'));
  studio.actions.createScene('Intro');
  expect(studio.texts()).toEqual(['title']);
  studio.actions.createScene('Talk');
  expect(studio.texts()).toEqual([]);
  studio.show(text('guest'));
  // The guest text is so far only on the canvas. Entering another scene must first copy it into
  // the record of Talk, or it would be lost.
  studio.enter('Intro');
  expect(studio.texts()).toEqual(['title']);
  studio.enter('Talk');
  expect(studio.texts()).toEqual(['guest']);
});

test('a duplicate shows the canvas as it is now', () => {
  const studio = studioWithScenes('A', 'B');
  studio.show(text('unsaved'));
  // B is active and its record does not have the new text yet. The canvas has to be saved before
  // the copy is made.
  studio.actions.duplicateScene(studio.scene('B'));
  expect([studio.active(), studio.texts()]).toEqual(['B Copy', ['unsaved']]);
  studio.actions.duplicateScene(studio.scene('A'));
  expect([studio.active(), studio.texts()]).toEqual(['A Copy', []]);
});

test('landscape, portrait and back gives every scene its places back, also those of a duplicate', () => {
  const studio = studioWithScenes('Left');
  studio.show(text('title', 10));
  studio.actions.duplicateScene(studio.scene('Left'));
  studio.show(text('title', 600));
  studio.turn('portrait');
  studio.enter('Left');
  // Left was stored in landscape and is turned only now, on entering it in portrait. Its x shrinks
  // with the narrower frame.
  expect(studio.store.getState().textSources[0]?.x).toBeLessThan(10);
  studio.enter('Left Copy');
  studio.turn('landscape');
  // The two scenes come back to 600 and 10, so each must keep its own remembered places.
  expect(studio.store.getState().textSources[0]?.x).toBe(600);
  studio.enter('Left');
  expect(studio.store.getState().textSources[0]?.x).toBe(10);
});

test.each<[string, Partial<StudioState>]>([
  ['one screen', { studioScreenMode: 'single' }],
  ['Vero Mode', { veroSync: true }],
])('on %s a duplicate is only added to the list', (_where, mode) => {
  const studio = studioWithScenes('A', 'B');
  studio.store.update((state) => ({ ...state, ...mode }));
  studio.actions.duplicateScene(studio.scene('A'));
  // The ending " Copy" is removed before a free name is sought, so this gives "A Copy 2" and not
  // "A Copy Copy".
  studio.actions.duplicateScene(studio.scene('A Copy'));
  expect(studio.names()).toEqual(['A', 'B', 'A Copy', 'A Copy 2']);
  expect(studio.active()).toBe('B');
});

test('a deleted scene is replaced by the one on Vero, or by its neighbour; deleting the last one keeps the canvas', () => {
  const studio = studioWithScenes('A', 'B', 'C', 'New');
  // The second id is the scene on Vero, which is preferred to a neighbour.
  studio.actions.deleteScene(studio.scene('New'), studio.scene('B'));
  expect(studio.active()).toBe('B');
  // Here the scene on Vero is the deleted one and cannot be chosen, so the next in the list, C,
  // follows.
  studio.actions.deleteScene(studio.scene('B'), studio.scene('B'));
  expect(studio.active()).toBe('C');
  // C is last in the list, so the choice falls back to the scene before it.
  studio.actions.deleteScene(studio.scene('C'));
  expect(studio.active()).toBe('A');
  studio.show(text('title'));
  studio.actions.deleteScene(studio.scene('A'));
  expect([studio.store.getState().activeScene, studio.texts()]).toEqual(['', ['title']]);
});

test('renaming and reordering loses no scene', () => {
  const studio = studioWithScenes('A', 'B', 'C');
  // This is refused, because B already has that name in another case. The blank name below is
  // refused too, while C may change the case of its own name.
  studio.actions.renameScene(studio.scene('A'), 'b');
  studio.actions.renameScene(studio.scene('B'), ' ');
  studio.actions.renameScene(studio.scene('C'), 'c');
  // The unknown id is ignored, and scenes that are not listed follow in their old order.
  studio.actions.reorderScenes([studio.scene('c'), 'gone']);
  expect(studio.names()).toEqual(['c', 'A', 'B']);
});

// Seconds are rounded and kept between 1 and 14400, which is four hours. Without a number the
// planned length is removed.
test.each([
  [0, 1],
  [20000, 14400],
  [30.6, 31],
  [undefined, undefined],
])('a planned length of %s seconds is kept as %s', (seconds, expected) => {
  const studio = studioWithScenes('A');
  // A length is set first, so that the row with undefined shows a removal and not just a field
  // that was never there.
  studio.actions.setSceneDuration(studio.scene('A'), 60);
  studio.actions.setSceneDuration(studio.scene('A'), seconds);
  expect(studio.store.getState().scenes[0]?.durationSec).toBe(expected);
});
