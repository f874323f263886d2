import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CameraSource, Composition, RemoteSource, ScreenSource } from '../composition';
import { applyQualityPatch, fitToPicture, visualLayerCount } from '../composition';
import { canvasWith } from './canvas.fixture';
import { changeLayer } from './layerLists';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const rest = () => vi.advanceTimersByTime(400);
const box = { x: 0, y: 0, w: 100, h: 100 };
const camera: CameraSource = { id: 'cam', name: 'Desk', deviceId: 'd', ...box, visible: true };
const screen: ScreenSource = { id: 'screen', name: 'Slides', ...box };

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
  expect([undoCanvas(), place()]).toEqual([true, 10]);
  expect([undoCanvas(), place()]).toEqual([true, 0]);
  expect([undoCanvas(), place()]).toEqual([false, 0]);
  redoCanvas();
  expect([redoCanvas(), place(), redoCanvas()]).toEqual([true, 30, false]);
});

test('an undo right after an edit reverts that edit, and redo restores it', () => {
  const { move, place, undoCanvas, redoCanvas } = canvas();
  move(10);
  rest();
  move(20);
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
  move(50);
  rest();
  expect(redoCanvas()).toBe(false);
});

test('a drag is one step, even if it pauses', () => {
  const { move, place, undoCanvas, previewCameraBoxById, previews } = canvas();
  for (const x of [5, 15, 25]) {
    previewCameraBoxById('cam', { x });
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
  expect(place()).toBe(10);
});

test('a removed picture comes back to its place, a removed screen does not', () => {
  const studio = canvas();
  studio.addImageLayer('a.png', 'Logo', { w: 10, h: 10 });
  studio.setLayerOrder([studio.store.getState().imageLayers[0]?.id ?? '', 'screen', 'cam']);
  rest();
  const { layerOrder } = studio.store.getState();
  studio.removeImageLayer(layerOrder[0] ?? '');
  rest();
  studio.removeScreenShareSource('screen');
  rest();
  studio.undoCanvas();
  expect(studio.store.getState().imageLayers[0]?.name).toBe('Logo');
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
  expect(store.getState().imageLayers).toMatchObject([{ url: 'b.png' }]);
});

test('a camera that has connected is no step, and an undo does not switch it off', () => {
  const { store, move, cameraNow, undoCanvas } = canvas();
  store.update((state) => ({ ...state, cameraSources: [{ ...camera, unresolved: true, error: 'Reconnect' }] }));
  rest();
  move(10);
  rest();
  store.update((state) => ({ ...state, cameraSources: [{ ...camera, x: 10, enabled: true }] }));
  rest();
  undoCanvas();
  expect(cameraNow()).toMatchObject({ x: 0, enabled: true });
  expect(cameraNow()?.error).toBeUndefined();
});

test('undo does not give a camera the crop of the one before it, whose picture had another shape', () => {
  const { actions, store, move, place, cameraNow, undoCanvas } = canvas();
  const cut = { x: 0.125, y: 0, w: 0.75, h: 1 };
  store.update((state) => ({ ...state, cameraSources: [{ ...camera, aspect: 4 / 3, crop: cut }] }));
  rest();
  move(10);
  rest();
  actions.setCameraConnection('cam', { deviceId: 'other', aspect: 16 / 9 });
  const { crop } = cameraNow() ?? {};
  expect(crop).not.toEqual(cut);
  rest();
  undoCanvas();
  expect(place()).toBe(0);
  expect(cameraNow()?.crop).toEqual(crop);
});

test('a step from before an orientation change is restored in the current orientation', () => {
  const { store, addTextSource, removeTextSource, undoCanvas } = canvas();
  const id = addTextSource({ content: 'Hello' });
  rest();
  removeTextSource(id);
  rest();
  store.update((state) => applyQualityPatch(state, { orientation: 'portrait' }, false));
  rest();
  undoCanvas();
  const [title] = store.getState().textSources;
  expect((title?.x ?? 0) + (title?.w ?? 999)).toBeLessThanOrEqual(540);
  expect(store.getState().orientation).toBe('portrait');
});

test.each([
  { edited: 'landscape', undone: 'landscape' },
  { edited: 'portrait', undone: 'landscape' },
  { edited: 'landscape', undone: 'portrait' },
  { edited: 'portrait', undone: 'portrait' },
] as const)('an edit in $edited that is undone in $undone leaves everything where it stood in both', (given) => {
  const { store, move, place, undoCanvas, redoCanvas } = canvas();
  const turn = (orientation: 'landscape' | 'portrait') => {
    store.update((state) => applyQualityPatch(state, { orientation }, false));
    rest();
  };
  const placesInBoth = () =>
    (['portrait', 'landscape'] as const).map((orientation) => {
      turn(orientation);
      return place();
    });
  // No place follows from the other.
  move(500);
  turn('portrait');
  move(7);
  rest();
  turn(given.edited);
  move(80);
  rest();
  const edited = placesInBoth();
  turn(given.undone);
  undoCanvas();
  expect(placesInBoth()).toEqual([7, 500]);
  turn(given.undone);
  redoCanvas();
  expect(placesInBoth()).toEqual(edited);
});

test('the last 49 steps are kept, and none from another scene', () => {
  const { move, undoCanvas, createScene } = canvas();
  for (let x = 1; x <= 60; x += 1) {
    move(x);
    rest();
  }
  let steps = 0;
  while (undoCanvas()) steps += 1;
  expect(steps).toBe(49);
  createScene('Other');
  expect(undoCanvas()).toBe(false);
});

test('a camera that connects is no step', () => {
  const { setCameraConnection, undoCanvas } = canvas();
  setCameraConnection('cam', { enabled: true });
  rest();
  expect(undoCanvas()).toBe(false);
});

test('guests who join, leave or turn their phone make no step, and moving them makes one', () => {
  const { store, actions, move, place, undoCanvas } = canvas();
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
  guests(fitToPicture({ ...guest('ana'), x: 400 }, { width: 720, height: 1280 }, 'landscape'));
  undoCanvas();
  const upright = fitToPicture(guest('ana'), { width: 720, height: 1280 }, 'landscape');
  expect([ana()?.x, ana()?.w, place()]).toEqual([upright.x, upright.w, 10]);
  undoCanvas();
  expect([ana()?.x, place()]).toEqual([upright.x, 0]);
  expect(undoCanvas()).toBe(false);
});

test('automatic changes are no steps, and undo does not revert them', () => {
  const { changeHistory, store, move, place, undoCanvas } = canvas();
  move(10);
  rest();
  const hide = <Canvas extends Composition>(state: Canvas) =>
    changeLayer(state, 'screenShares', 'screen', (share) => ({ ...share, visible: false }));
  changeHistory(hide);
  store.update(hide);
  rest();
  undoCanvas();
  expect([place(), store.getState().screenShares[0]?.visible]).toEqual([0, false]);
});
