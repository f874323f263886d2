/*
 * Checks layer edits by calling the actions of a canvas fixture and reading the store afterwards.
 * It covers where new layers are placed, how they are named and sized, what removal leaves behind,
 * and how drags, undo and scenes treat a moved box. Tests that need no actions call the pure
 * function directly. Positions are in a frame of 960 by 540, which explains most of the expected
 * numbers.
 */
import { expect, test } from 'vitest';
import { patch } from '../../store';
import { orderedLayerIds } from '../composition';
import type { StudioState } from '../runtime';
import { canvasWith } from './canvas.fixture';
import { withPreviews } from './canvasPreviews';
import { toggledFill } from './screenShares';

const box = { name: '', x: 480, y: 40, w: 400, h: 225 };

// The title is added before any camera and still ends up in front of the first one, so that camera
// must be put at the back of the order and not at its end.
test('the first camera fills the frame behind everything else; the next ones are in front, with free names', () => {
  const { store, actions } = canvasWith();
  const title = actions.addTextSource();
  actions.addCameraSource({ deviceId: 'one', aspect: 4 / 3 });
  actions.addCameraSource({ deviceId: 'two', aspect: 4 / 3 });
  actions.addCameraSource({ deviceId: 'three', aspect: 4 / 3 });
  const [first, second, third] = store.getState().cameraSources;
  // At a width of 960 a 4:3 picture would be 720 high. The frame shows 540 of that, and 540 / 720
  // gives the crop height of 0.75.
  expect(first).toMatchObject({ x: 0, y: 0, w: 960, h: 540, deviceId: 'one', crop: { h: 0.75 } });
  expect(orderedLayerIds(store.getState())).toEqual([first?.id, title, second?.id, third?.id]);
  actions.removeCamera(second?.id ?? '');
  actions.addCameraSource({ deviceId: 'four', aspect: 4 / 3 });
  // Removing the second camera frees its name. The camera added last takes "Camera 2" but stands
  // at the end of the list, so a name says nothing about the position.
  expect(store.getState().cameraSources.map(({ name }) => name)).toEqual(['Camera 1', 'Camera 3', 'Camera 2']);
});

// The camera gets the full width of 960 when nothing else takes up room in the picture, and 254
// otherwise. Being hidden is not enough to decide this: a hidden guest with `awaits` still counts,
// one without it does not. Music has no picture, so it leaves the frame free, unlike a film.
test.each([
  ['a guest who is only in another scene', { remoteSources: [{ ...box, id: 'guest', visible: false }] }, 960],
  ['a guest who will be back', { remoteSources: [{ ...box, id: 'guest', visible: false, awaits: 'guest' }] }, 254],
  ['a guest in the picture', { remoteSources: [{ ...box, id: 'guest', visible: true }] }, 254],
  ['music', { mediaSources: [{ ...box, id: 'song', kind: 'audio' }] }, 960],
  ['a film', { mediaSources: [{ ...box, id: 'film', kind: 'video' }] }, 254],
] as const)('beside %s, the first camera has the right size', (_what, present, width) => {
  const { store, actions } = canvasWith(present as unknown as Partial<StudioState>);
  actions.addCameraSource({ deviceId: 'one' });
  expect(store.getState().cameraSources[0]?.w).toBe(width);
});

test('a new share can be seen: behind everything else, or in front of a camera that fills the frame', () => {
  const { store, actions } = canvasWith();
  // Both calls work on the same store. The function returns the order from back to front, with
  // readable names in place of generated ids, and the width of the share.
  const shareOver = (cameras: number) => {
    for (let count = 0; count < cameras; count += 1) actions.addCameraSource({ deviceId: 'one' });
    const title = actions.addTextSource();
    const picture = { width: 1920, height: 1080 };
    actions.addScreenShareSource({ id: 'share', picture });
    const { screenShares, cameraSources } = store.getState();
    const names = new Map([...cameraSources.map(({ id, name }) => [id, name] as const), [title, 'title']]);
    const order = orderedLayerIds(store.getState()).map((id) => names.get(id) ?? id);
    return [order.join(), screenShares[0]?.w];
  };
  expect(shareOver(0)).toEqual(['share,title', 960]);
  // Shares, texts and the order are emptied for the second round. Cameras need no reset, because
  // the first round adds none.
  store.update((state) => ({ ...state, screenShares: [], textSources: [], layerOrder: [] }));
  // The first camera fills the frame and would cover a share behind it. The share therefore goes
  // directly in front of that camera, at 576 of 960, which is 60 percent of the width, and stays
  // behind the second camera and the title.
  expect(shareOver(2)).toEqual(['Camera 1,share,Camera 2,title', 576]);
});

test('removing the last picture also removes the custom image and its remembered place', () => {
  const { store, actions } = canvasWith({ aspectLayouts: { landscape: {}, portrait: {} } });
  actions.addImageLayer('data:image/png;base64,AAAA', 'Logo', { assetPath: '/pictures/logo.png', w: 10 });
  const [logo] = store.getState().imageLayers;
  const place = { x: 0, y: 0, w: 1, h: 1 };
  // The place is written under portrait by hand, so that the test can see whether removal also
  // cleans up the remembered layouts and not just the current canvas.
  store.update((state) => ({
    ...state,
    aspectLayouts: { landscape: {}, portrait: { images: { [logo?.id ?? '']: place } } },
  }));
  expect(logo).toMatchObject({ name: 'Logo', x: 120, y: 90, w: 10, h: 0, visible: true });
  // The whole path is percent-encoded as one piece, so its slashes become `%2F`.
  expect(store.getState().sourceAssetNames.customImage).toBe('vn-media://local/%2Fpictures%2Flogo.png');
  expect(store.getState().sources.customImage).toMatchObject({ enabled: true, visible: true });
  // This is the only image, so its removal must also switch off the `customImage` source and drop
  // its asset name. Otherwise both would point to a picture that no longer exists.
  actions.removeImageLayer(logo?.id ?? '');
  expect(store.getState()).toMatchObject({ imageLayers: [], layerOrder: [], sourceAssetNames: {} });
  expect(store.getState().sources.customImage).toMatchObject({ enabled: false, visible: false });
  expect(store.getState().aspectLayouts.portrait.images).toEqual({});
});

test('a share fills the frame and goes back to where it was', () => {
  const frame = { x: 0, y: 0, w: 960, h: 540 };
  const share = { id: 's', name: 'Slides', x: 10, y: 20, w: 300, h: 200 };
  const filled = toggledFill(share, frame);
  expect(filled).toMatchObject({ ...frame, fillFrame: true });
  // Only the filled share and the frame are passed in, so the old box has to travel with the share
  // itself. It is cleared once it has been used.
  expect(toggledFill(filled, frame)).toMatchObject({ ...share, fillFrame: false, fillFrameRestoreBox: null });
  // It was moved away from the frame since, so it fills the frame again.
  expect(toggledFill({ ...filled, x: 50 }, frame)).toMatchObject(frame);
});

test('a web page stays inside the frame, a text may reach beyond it', () => {
  const { store, actions } = canvasWith({
    webSources: [{ id: 'web', name: 'Chat', url: 'https://a.example', width: 1, height: 1, x: 0, y: 0, w: 99, h: 99 }],
  });
  const title = actions.addTextSource({ name: ' ', content: 'a\tb' });
  actions.updateWebSourceBox('web', { x: 950, w: 10.4 });
  actions.updateTextSourceBox(title, { x: 950 });
  // The width of 10.4 is raised to 40, and x moves from 950 to 920 so that the right edge is at
  // 920 + 40 = 960. The height was not part of the edit and stays 99.
  expect(store.getState().webSources[0]).toMatchObject({ x: 920, w: 40, h: 99 });
  // The text keeps x 950 although it then reaches past the frame. The blank name is replaced by a
  // numbered one, and the tab becomes four spaces.
  expect(store.getState().textSources[0]).toMatchObject({ name: 'Text 1', content: 'a    b', x: 950 });
});

test('a new text stands above those that are seen, and in their place when they are hidden', () => {
  const { store, actions } = canvasWith();
  const add = (visible = true) => {
    const id = actions.addTextSource({ visible });
    return store.getState().textSources.find((text) => text.id === id)?.y;
  };
  // The hidden first text does not block the place at 356. From there each new text goes 97
  // higher: 259, 162, 65. The next step would be -32, outside the frame, so the last text starts
  // at 356 again.
  expect([add(false), add(), add(), add(), add(), add()]).toEqual([356, 356, 259, 162, 65, 356]);
});

test('a drag is visible outside the editor before it ends', () => {
  const { store, actions, previews } = canvasWith();
  const title = actions.addTextSource();
  actions.previewTextSourceBox(title, { x: 5 });
  actions.previewOverlayBox('chatBox', { y: 6 });
  actions.previewImageBox({ x: 7 });
  // The drag was never written to the studio state. `withPreviews` lays the preview store over it,
  // and a partial box such as `{ y: 6 }` keeps the other sides of the stored box.
  const shown = withPreviews(store.getState(), previews.store.getState());
  expect([shown.textSources[0]?.x, shown.overlayBoxes.chatBox, shown.imageBox.x]).toEqual([
    5,
    { x: 632, y: 6, w: 307, h: 135 },
    7,
  ]);
});

test('a drag whose component is gone ends when the pointer is released', async () => {
  const { page, actions, previews } = canvasWith();
  actions.previewOverlayBox('chatBox', { x: 5 });
  page.dispatchEvent(new Event('pointerup'));
  // The timer lets work that follows the event run first, so the test also holds if the drag does
  // not end within the event itself.
  await new Promise((resolve) => setTimeout(resolve));
  expect(previews.isInteracting()).toBe(false);
});

test('an operation without effect notifies nobody', () => {
  const { store, actions } = canvasWith();
  const id = actions.addTextSource();
  let changes = 0;
  // Subscribing comes after the text is added, so that this change is not counted.
  store.subscribe(() => {
    changes += 1;
  });
  // Writing the value that is already there must be as silent as an unknown id in the calls below.
  actions.updateTextSourceBox(id, { x: store.getState().textSources[0]?.x });
  actions.updateTextSourceBox('gone', { x: 1 });
  actions.setActiveScene('gone');
  actions.removeImageLayer('gone');
  expect(changes).toBe(0);
});

test('a full drawing loses its oldest strokes, and the operator is told once before that', () => {
  const { store, actions, told } = canvasWith();
  const draw = (id: number) =>
    actions.addDrawingStroke({ id: `${id}`, tool: 'draw', color: '#fff', size: 4, points: [{ x: 0, y: 0 }] });
  // This draws strokes 1 to 399, one short of the limit.
  for (let id = 1; id < 400; id += 1) draw(id);
  expect(told).toEqual([]);
  draw(400);
  // Stroke 400 brings the notice while stroke 1 is still there. Stroke 401 then pushes out stroke
  // 1 without a second notice.
  expect([told.length, store.getState().drawingStrokes[0]?.id]).toEqual([1, '1']);
  draw(401);
  expect([told.length, store.getState().drawingStrokes[0]?.id]).toEqual([1, '2']);
});

test('the chat box moves in every scene in which it still has its old place', () => {
  const { store, actions } = canvasWith();
  for (const name of ['Talk', 'Questions', 'Break']) actions.createScene(name);
  const [talk = '', questions = '', pause = ''] = store.getState().scenes.map(({ id }) => id);
  const above = { x: 10, y: 10, w: 300, h: 90 };
  const below = { ...above, y: 400 };
  const moveIn = (scene: string, box: typeof above) => {
    actions.setActiveScene(scene);
    actions.updateOverlayBox('chatBox', box);
  };
  moveIn(talk, above);
  // This patch changes the canvas alone and bypasses the action, so Talk now has a place of its
  // own while the other two scenes still hold `above`.
  patch(store, { overlayBoxes: { ...store.getState().overlayBoxes, chatBox: below } });
  moveIn(questions, { ...above, x: 50 });
  const places = [talk, questions, pause].map((scene) => {
    actions.setActiveScene(scene);
    return store.getState().overlayBoxes.chatBox;
  });
  // The move in Questions starts from `above`. Break has the same place and follows to x 50; Talk
  // has `below` and stays.
  expect(places).toEqual([below, { ...above, x: 50 }, { ...above, x: 50 }]);
});

test('undo and redo also move the chat box in every scene', () => {
  const { store, actions } = canvasWith();
  for (const name of ['Talk', 'Questions']) actions.createScene(name);
  // The heights come from the scene records and not from the canvas, so the record of the active
  // scene has to be up to date as well.
  const places = () => store.getState().scenes.map(({ composition }) => composition.overlayBoxes.chatBox?.y);
  const before = places();
  actions.updateOverlayBox('chatBox', { x: 10, y: 300, w: 300, h: 90 });
  actions.undoCanvas();
  const undone = places();
  actions.redoCanvas();
  expect([undone, places()]).toEqual([before, [300, 300]]);
});
