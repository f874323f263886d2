/*
 * Checks that reading and changing scenes takes the open scene from the state itself and not from
 * its saved record. Both tests share one state in which the two differ: the record of "Talk" has
 * the layer `before`, while the canvas has `now`.
 */
import { expect, test } from 'vitest';
import { type Composition, emptyComposition } from '../composition';
import { createDefaultStudioState } from '../studioState';
import { canvasesOf, canvasOfScene, waitingScenes, withSceneChanged } from './everyCanvas';

const blank = createDefaultStudioState(null);
const sceneWith = (id: string, ...layerOrder: string[]) => ({
  id,
  name: id,
  composition: { ...emptyComposition(blank), layerOrder },
  createdAt: 0,
  updatedAt: 0,
});
/** "Talk" is open, and has been edited since. */
const state = {
  ...blank,
  scenes: [sceneWith('Intro', 'title'), sceneWith('Talk', 'before')],
  activeScene: 'Talk',
  layerOrder: ['now'],
};
const layersOf = (canvas: Composition | undefined) => canvas?.layerOrder;

test('the open scene counts as it is on the canvas, and not as its record has it', () => {
  expect(waitingScenes(state).map(({ id }) => id)).toEqual(['Intro']);
  expect(canvasesOf(state).map(layersOf)).toEqual([['now'], ['title']]);
  expect(['Intro', 'Talk', 'Deleted'].map((id) => layersOf(canvasOfScene(state, id)))).toEqual([
    ['title'],
    ['now'],
    undefined,
  ]);
  // The canvas keeps its layers when every scene has been deleted.
  expect(canvasesOf({ ...state, scenes: [], activeScene: '' }).map(layersOf)).toEqual([['now']]);
});

// `canvases` lists the canvas first, then the waiting scenes. Changing "Talk" must give `now` and
// `new`, without the outdated `before`. "Deleted" matches no scene, so nothing changes.
test.each([
  { scene: 'Intro', canvases: [['now'], ['title', 'new']] },
  { scene: 'Talk', canvases: [['now', 'new'], ['title']] },
  { scene: 'Deleted', canvases: [['now'], ['title']] },
])('a change of "$scene" leaves the other scenes alone', ({ scene, canvases }) => {
  const changed = withSceneChanged(state, scene, (canvas) => ({
    ...canvas,
    layerOrder: [...canvas.layerOrder, 'new'],
  }));
  expect(canvasesOf(changed).map(layersOf)).toEqual(canvases);
  // `toBe` compares identity: an equal copy of the state would fail here.
  expect(withSceneChanged(state, scene, (canvas) => canvas)).toBe(state);
});
