/*
 * Checks undo and redo by pressing them through the canvas actions and reading the store
 * afterwards. Each test builds its own studio, edits it by actions or by direct store updates, and
 * moves a fake clock forward, because a pause between edits is what ends a step. The first tests
 * use one camera and one screen, and follow the camera's x through the history. The later table
 * runs many edits against a studio with a layer in every list, and expects one of three outcomes
 * from a press.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  CameraSource,
  Composition,
  LayerIn,
  LayerList,
  MediaSource,
  RemoteSource,
  ScreenSource,
} from '../composition';
import {
  applyQualityPatch,
  isBuiltInShown,
  normalizeMediaMetadata,
  orderedLayerIds,
  visualLayerCount,
} from '../composition';
import { OVERLAY_KEYS } from '../drawing';
import { createDefaultStudioState } from '../studioState';
import { canvasWith } from './canvas.fixture';
import { recordedCanvas } from './canvasHistory';
import { changeLayer } from './layerLists';

// Time stands still unless a test advances it, so the gap between two edits is exactly what the
// test says.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * The pause that ends a step. The first test shows the limit: edits 399 ms apart are still one
 * step.
 */
const rest = () => vi.advanceTimersByTime(400);
const box = { x: 0, y: 0, w: 100, h: 100 };
const camera: CameraSource = { id: 'cam', name: 'Desk', deviceId: 'd', ...box, visible: true };
const screen: ScreenSource = { id: 'screen', name: 'Slides', ...box };

/**
 * The camera starts at x 0, so 0 in a test means the canvas before its first edit. The actions are
 * also spread onto the result, so that tests can destructure them directly.
 */
const canvas = () => {
  const studio = canvasWith({ cameraSources: [camera], screenShares: [screen] });
  const cameraNow = () => studio.store.getState().cameraSources[0];
  return {
    ...studio,
    ...studio.actions,
    cameraNow,
    place: () => cameraNow()?.x,
    move: (x: number) => studio.actions.updateCameraBoxById('cam', { x }),
  };
};

test('edits that follow one another quickly are one step, others are steps of their own', () => {
  const { move, place, undoCanvas, redoCanvas } = canvas();
  move(10);
  rest();
  move(20);
  vi.advanceTimersByTime(399);
  move(30);
  rest();
  // The history is now 0, 10, 30, because 20 was replaced before the pause was over. Array
  // elements are evaluated from left to right, so each place is read after its press. The third
  // press finds nothing before the first canvas and returns false.
  expect([undoCanvas(), place()]).toEqual([true, 10]);
  expect([undoCanvas(), place()]).toEqual([true, 0]);
  expect([undoCanvas(), place()]).toEqual([false, 0]);
  redoCanvas();
  expect([redoCanvas(), place(), redoCanvas()]).toEqual([true, 30, false]);
});

test('each stroke of fast handwriting is a step of its own', () => {
  const { store, addDrawingStroke, undoCanvas, redoCanvas } = canvas();
  const written = () =>
    store
      .getState()
      .drawingStrokes.map(({ id }) => id)
      .join('');
  for (const id of 'E=mc3') {
    addDrawingStroke({ id, tool: 'draw', color: '#fff', size: 4, points: [{ x: 0, y: 0 }] });
    // Shorter than the 400 ms that would end a step, so the strokes would merge if they were
    // treated like moves.
    vi.advanceTimersByTime(250);
  }
  expect([undoCanvas(), written()]).toEqual([true, 'E=mc']);
  expect([undoCanvas(), written(), redoCanvas(), written()]).toEqual([true, 'E=m', true, 'E=mc']);
});

test('an undo right after an edit reverts that edit, and redo restores it', () => {
  const { move, place, undoCanvas, redoCanvas } = canvas();
  move(10);
  rest();
  move(20);
  // There is no rest before this press, so the move to 20 is still pending. If it were not
  // recorded first, undo would go from 10 to 0, and redo could not bring 20 back.
  undoCanvas();
  expect(place()).toBe(10);
  redoCanvas();
  expect(place()).toBe(20);
});

test('a new edit clears the redo steps', () => {
  const { move, undoCanvas, redoCanvas } = canvas();
  move(10);
  rest();
  undoCanvas();
  rest();
  // The history holds 0 and 10 and stands at 0. Recording 50 cuts off what follows the current
  // position, which leaves 0 and 50 and nothing to redo.
  move(50);
  rest();
  expect(redoCanvas()).toBe(false);
});

test('a drag is one step, even if it pauses', () => {
  const { move, place, undoCanvas, previewCameraBoxById, previews } = canvas();
  for (const x of [5, 15, 25]) {
    previewCameraBoxById('cam', { x });
    // Each rest is long enough to end a step, but previews live in a store of their own. The state
    // still has x 0 until the move below commits the drag.
    rest();
  }
  expect([place(), previews.store.getState()]).toEqual([0, { 'camera:cam': { x: 25 } }]);
  move(25);
  rest();
  undoCanvas();
  expect([place(), previews.isInteracting()]).toEqual([0, false]);
});

test('a drag that begins right after an undo is a step of its own', () => {
  const { move, place, undoCanvas, previewCameraBoxById } = canvas();
  for (const x of [10, 20]) {
    move(x);
    rest();
  }
  undoCanvas();
  previewCameraBoxById('cam', { x: 30 });
  rest();
  move(40);
  rest();
  undoCanvas();
  // The steps are 0, 10 and 40. Landing on 0 would mean that the drag had replaced the canvas at
  // 10, which undo had just restored.
  expect(place()).toBe(10);
});

test('a removed picture comes back to its place, a removed screen does not and costs a press', () => {
  const studio = canvas();
  studio.addImageLayer('a.png', 'Logo', { w: 10, h: 10 });
  studio.setLayerOrder([studio.store.getState().imageLayers[0]?.id ?? '', 'screen', 'cam']);
  rest();
  const { layerOrder } = studio.store.getState();
  studio.removeImageLayer(layerOrder[0] ?? '');
  rest();
  studio.removeScreenShareSource('screen');
  rest();
  // This press reverts the removal of the screen. Undo opens no capture again, so nothing visible
  // happens, and the picture needs a second press.
  studio.undoCanvas();
  expect(studio.store.getState().imageLayers).toEqual([]);
  studio.undoCanvas();
  expect(studio.store.getState().imageLayers[0]?.name).toBe('Logo');
  // The recorded order was picture, screen, camera. The merge drops ids whose layers no longer
  // exist, so the screen leaves no gap in it.
  expect(studio.store.getState().layerOrder).toEqual([layerOrder[0], 'cam']);
});

test('undoing a new picture does not show one of another scene instead', () => {
  const { store, addImageLayer, createScene, undoCanvas, redoCanvas } = canvas();
  createScene('Main');
  addImageLayer('a.png', 'Logo', { w: 10, h: 10 });
  createScene('Other');
  addImageLayer('b.png', 'Title', { w: 10, h: 10 });
  rest();
  undoCanvas();
  expect(visualLayerCount(store.getState())).toBe(0);
  redoCanvas();
  // For arrays, toMatchObject also compares the length, so "a.png" from the other scene would fail
  // here even beside "b.png".
  expect(store.getState().imageLayers).toMatchObject([{ url: 'b.png' }]);
});

test('a camera that has connected is no step, and an undo does not switch it off', () => {
  const { store, move, cameraNow, undoCanvas } = canvas();
  store.update((state) => ({ ...state, cameraSources: [{ ...camera, unresolved: true, error: 'Reconnect' }] }));
  rest();
  move(10);
  rest();
  // x stays 10 here, since another value would be an edit. Only the connection differs, so this
  // canvas replaces the current step. The older step still holds the error, and undo must take x
  // from it but not the error.
  store.update((state) => ({ ...state, cameraSources: [{ ...camera, x: 10, enabled: true }] }));
  rest();
  undoCanvas();
  expect(cameraNow()).toMatchObject({ x: 0, enabled: true });
  expect(cameraNow()?.error).toBeUndefined();
});

test('another format starts undo afresh, and changes no arrangement of the format before', () => {
  const { store, move, place, undoCanvas } = canvas();
  const turn = (orientation: 'landscape' | 'portrait') => {
    store.update((state) => applyQualityPatch(state, { orientation }, false));
    rest();
  };
  move(500);
  rest();
  turn('portrait');
  for (const x of [5, 6, 7]) {
    move(x);
    rest();
  }
  turn('landscape');
  // The moves to 5, 6 and 7 were made in portrait. A step can only be merged into a canvas of the
  // same orientation, so none of them may be reachable here.
  expect([undoCanvas(), undoCanvas(), place()]).toEqual([false, false, 500]);
  turn('portrait');
  expect(place()).toBe(7);
});

test('the last 49 steps are kept, and none from another scene', () => {
  const { move, undoCanvas, createScene } = canvas();
  for (let x = 1; x <= 60; x += 1) {
    move(x);
    rest();
  }
  let steps = 0;
  while (undoCanvas()) steps += 1;
  // The 60 moves make 61 canvases, and the history keeps the last 50, from x 11 to x 60. One of
  // these is the current canvas, which leaves 49 to go back to.
  expect(steps).toBe(49);
  createScene('Other');
  expect(undoCanvas()).toBe(false);
});

test('a camera that connects is no step', () => {
  const { setCameraConnection, undoCanvas } = canvas();
  // The action also rewrites the summed flags of the main camera in `sources`, and these must not
  // count as an edit either.
  setCameraConnection('cam', { enabled: true });
  rest();
  expect(undoCanvas()).toBe(false);
});

test('guests who join, leave or turn their phone make no step, and moving them makes one', () => {
  const { store, actions, move, place, undoCanvas } = canvas();
  // The relayId marks a guest who comes and goes by themselves. A layer without one counts as made
  // by hand, and its arrival would be a step.
  const guest = (id: string) => ({
    id,
    relayId: id,
    name: id,
    x: 100,
    y: 50,
    w: 320,
    h: 180,
    visible: false,
    videoWidth: 1280,
    videoHeight: 720,
  });
  const guests = (...remoteSources: RemoteSource[]) => {
    store.update((state) => ({ ...state, remoteSources }));
    rest();
  };
  const ana = () => store.getState().remoteSources.find(({ id }) => id === 'ana');
  move(10);
  rest();
  guests(guest('ana'));
  guests(guest('ana'), guest('ben'));
  guests(guest('ana'));
  actions.updateRemoteSourceBox('ana', { x: 400 });
  rest();
  // The update replaces the whole list, so x 400 is repeated. Otherwise the turned phone would
  // also be a move.
  guests({ ...guest('ana'), x: 400, videoWidth: 720, videoHeight: 1280 });
  undoCanvas();
  expect([ana()?.x, ana()?.videoWidth, place()]).toEqual([100, 720, 10]);
  undoCanvas();
  // The first canvas was recorded before Ana joined. As her relayId is unknown there, the merge
  // leaves her layer as it is instead of hiding it.
  expect([ana()?.x, place()]).toEqual([100, 0]);
  expect(undoCanvas()).toBe(false);
});

test('automatic changes are no steps, and undo does not revert them', () => {
  const { changeHistory, store, move, place, undoCanvas } = canvas();
  move(10);
  rest();
  const hide = <Canvas extends Composition>(state: Canvas) =>
    changeLayer(state, 'screenShares', 'screen', (share) => ({ ...share, visible: false }));
  // This changes all recorded steps, and the next line makes the same change to the live state.
  // With the store alone, undo would bring back the screen's earlier visibility.
  changeHistory(hide);
  store.update(hide);
  rest();
  undoCanvas();
  expect([place(), store.getState().screenShares[0]?.visible]).toEqual([0, false]);
});

/**
 * The id and the relayId differ, so a copy with another id still belongs to the same guest. That
 * makes the copy a layer made by hand, which undo hides.
 */
const ana: RemoteSource = { ...box, id: 'ana', relayId: 'a', mediaOwnerId: 'ana', name: 'Ana', visible: true };
const film: MediaSource = {
  ...box,
  id: 'film',
  name: 'Film',
  kind: 'video',
  filePath: '/films/loud.mp4',
  metadata: normalizeMediaMetadata({ durationSec: 9, hasAudio: true }),
  visible: true,
};
const page = { ...box, id: 'page', name: 'Board', url: 'https://a.test', width: 1920, height: 1080, visible: true };
/**
 * The chat box starts shown and the alert box hidden, so that deleting one and toggling the other
 * both change the picture.
 */
const everything = () => {
  const { sources } = createDefaultStudioState(null);
  const studio = canvasWith({
    sources: {
      ...sources,
      chatBox: { enabled: true, visible: true, locked: false },
      alertBox: { enabled: true, visible: false, locked: false },
    },
    cameraSources: [{ ...camera, enabled: true }],
    screenShares: [{ ...screen, visible: true }],
    remoteSources: [ana],
    mediaSources: [film],
    webSources: [page],
  });
  const { actions, store } = studio;
  const title = actions.addTextSource({ content: 'Tonight' });
  actions.addImageLayer('a.png', 'Logo', { w: 10, h: 10 });
  rest();
  const titleAt = () => store.getState().textSources.find(({ id }) => id === title)?.x;
  const change = <List extends LayerList>(list: List, id: string, fields: Partial<LayerIn<List>>) =>
    store.update((state) => changeLayer(state, list, id, (layer) => ({ ...layer, ...fields })));
  // Puts a layer straight into the state, as if its capture were already open. It is visible by
  // default, so that hiding it is a change that can be seen.
  const add = (list: LayerList, layer: object) =>
    store.update((state) => ({ ...state, [list]: [...state[list], { ...box, visible: true, ...layer }] }));
  return { ...studio, title, titleAt, change, add };
};
type Everything = ReturnType<typeof everything>;

/** What a press does: "back" restores the canvas before, "hidden" hides the new layer, "stays" changes nothing. */
test.each<[string, 'back' | 'hidden' | 'stays', (studio: Everything) => void]>([
  ['a camera moved', 'back', ({ actions }) => actions.updateCameraBoxById('cam', { x: 7, w: 50 })],
  ['a text changed', 'back', ({ actions, title }) => actions.updateTextSource(title, { content: 'Tomorrow' })],
  ['a guest hidden', 'back', ({ change }) => change('remoteSources', 'ana', { visible: false })],
  ['a page locked', 'back', ({ actions }) => actions.setSourceLocked('page', true)],
  [
    'another page in the place of the old one',
    'back',
    ({ actions }) => actions.changeWebSource('page', { url: 'https://b.test', width: 400, w: 50, mediaOwnerId: 'new' }),
  ],
  [
    'a film with sound replaced by a silent one',
    'back',
    ({ change }) =>
      change('mediaSources', 'film', { filePath: '/films/mute.mp4', metadata: normalizeMediaMetadata({}) }),
  ],
  ['the chat box deleted', 'back', ({ actions }) => actions.removeSource('chatBox')],
  ['the alert box shown', 'back', ({ actions }) => actions.toggleSourceVisibility('alertBox')],
  [
    'a picture deleted',
    'back',
    ({ actions, store }) => actions.removeImageLayer(store.getState().imageLayers[0]?.id ?? ''),
  ],
  ['a camera added', 'hidden', ({ add }) => add('cameraSources', { id: 'new', name: 'Wrong', deviceId: 'e' })],
  ['a window shared', 'hidden', ({ add }) => add('screenShares', { id: 'new', name: 'Mail' })],
  ['a clip added', 'hidden', ({ add }) => add('mediaSources', { id: 'new', name: 'Sting', kind: 'video' })],
  ['a page added', 'hidden', ({ add }) => add('webSources', { ...page, id: 'new' })],
  ['a guest duplicated', 'hidden', ({ add }) => add('remoteSources', { ...ana, id: 'new' })],
  ['a camera deleted', 'stays', ({ actions }) => actions.removeCamera('cam')],
  ['a window deleted', 'stays', ({ actions }) => actions.removeScreenShareSource('screen')],
  ['a clip deleted', 'stays', ({ actions }) => actions.removeMediaSource('film')],
  ['a guest renamed', 'stays', ({ actions }) => actions.updateRemoteSourceBox('ana', { name: 'Ana B.' })],
])('%s: Ctrl+Z (%s) moves nothing else, and redo restores it', (_what, outcome, edit) => {
  const studio = everything();
  const { actions, store, title, titleAt, told } = studio;
  // Two steps lie below the edit under test, at x 10 and x 20, so the end of the test can tell
  // whether a press was lost or counted twice.
  for (const x of [10, 20]) {
    actions.updateTextSourceBox(title, { x });
    rest();
  }
  // The raw flags are left out because they also change without an edit. The overlays that are
  // really shown stand in for them, and the order is brought into its full form so that both sides
  // compare alike.
  const seen = () => {
    const { sources: _flags, continuousBackgroundSourceId: _background, ...canvas } = recordedCanvas(store.getState());
    return {
      ...canvas,
      layerOrder: orderedLayerIds(canvas),
      shown: OVERLAY_KEYS.filter((key) => isBuiltInShown(store.getState(), key)),
    };
  };
  const before = seen();
  edit(studio);
  rest();
  const after = seen();

  expect(actions.undoCanvas()).toBe(true);
  // The expected canvas is the edited one with just the new layer hidden. Going through JSON drops
  // undefined fields, which toEqual ignores anyway.
  const hidden = JSON.parse(JSON.stringify(after), (_key, value) =>
    value?.id === 'new' ? { ...value, visible: false } : value,
  );
  expect(seen()).toEqual({ back: before, hidden, stays: after }[outcome]);
  expect(told).toEqual(outcome === 'stays' ? ['Undo cannot take that back.'] : []);
  rest();
  // After a press without effect, the step that it reached is removed and the edited canvas takes
  // its place. So there is nothing to redo.
  expect(actions.redoCanvas()).toBe(outcome !== 'stays');
  expect(seen()).toEqual(after);
  rest();
  // Redo has put the edit back, so one press takes it away again and the next goes from 20 to 10.
  // With "stays", the step at 20 is gone, and a single press reaches 10.
  if (outcome !== 'stays') actions.undoCanvas();
  actions.undoCanvas();
  expect(titleAt()).toBe(10);
});

test('a title stays in front of the screen and the guest that have come behind it', () => {
  const { actions, store } = canvasWith();
  const title = actions.addTextSource({ content: 'Tonight' });
  actions.addScreenShareSource({ id: 'screen' });
  rest();
  actions.updateTextSourceBox(title, { x: 7 });
  store.update((state) => ({ ...state, remoteSources: [ana] }));
  rest();
  // From back to front. The guest joined without a step, so the canvas before the move does not
  // know her. She is put back directly in front of the screen, which is behind her now, and so
  // stays behind the title.
  const order = ['screen', 'ana', title];
  actions.addImageLayer('a.png', 'Logo', { w: 10, h: 10 });
  rest();
  for (const _edit of ['the logo', 'the move']) {
    actions.undoCanvas();
    expect(orderedLayerIds(store.getState())).toEqual(order);
  }
});
