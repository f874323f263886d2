/*
 * Tests copying, cutting and pasting of sources against a real canvas store. `clipboardOn` keeps
 * the canvas actions but replaces those that would need devices or guests: some record their calls
 * in `opened`, and the screen share depends on a switch. The tests paste into the same scene,
 * another scene and the other orientation, and check that a refusal leaves both the clipboard and
 * the canvas alone.
 */
import { expect, test } from 'vitest';
import { applyQualityPatch, type CameraSource, defaultTextStyle } from '../../composition';
import { addSourceFilter } from '../../filters';
import { patch, type StudioState } from '../../runtime';
import { canvasWith } from '../canvas.fixture';
import { createSourceClipboard } from './sourceClipboard';

/**
 * The fraction in `y` tells a place that was kept, 50.4, from one that was moved and rounded, 74.
 */
const box = { x: 100, y: 50.4, w: 320, h: 180 };
const blurred = addSourceFilter([], 'backgroundBlur');
const camera = { ...box, id: 'a', name: 'Camera 1', deviceId: 'desk', deviceLabel: 'Desk', filters: blurred };
const screen = { ...box, id: 's', name: 'Slides' };
const logo = { ...box, id: 'i', name: 'Logo', url: 'data:picture', assetPath: '/files/logo.png' };

const clipboardOn = (fields: Partial<StudioState>) => {
  const { store, actions } = canvasWith(fields);
  // An object and not a plain boolean, so that a test can end the capture after the clipboard has
  // been created.
  const capture = { isRunning: true };
  const opened: [deviceId: string, copied?: CameraSource][] = [];
  const addCamera = async (...asked: (typeof opened)[number]) => {
    opened.push(asked);
  };
  const duplicateRemoteSource = (id: string) => {
    opened.push([id]);
  };
  // Once the capture has ended this gives false and adds nothing, which the clipboard reports as
  // an ended share.
  const addScreenShareCopy: typeof actions.addScreenShareCopy = (share) =>
    capture.isRunning && actions.addScreenShareCopy(share);
  const toggleRemoteSource = async (id: string) => actions.updateRemoteSourceBox(id, { visible: true });
  const copies = { addScreenShareCopy, addWebOverlayCopy: () => false };
  // The order of the spreads matters: the later entries replace canvas actions of the same name.
  const layers = { ...actions, ...copies, addCamera, duplicateRemoteSource, toggleRemoteSource };
  return { store, actions, opened, capture, ...createSourceClipboard({ store, layers }) };
};

test('a picture is pasted beside one in the same place, and in another scene in the same place, with its path', async () => {
  const { store, actions, copySelectedSource, pasteSourceClip } = clipboardOn({ imageLayers: [logo] });
  copySelectedSource('image:i');
  await pasteSourceClip();
  // The original holds (100, 50.4), so the first copy goes to (124, 74). The second finds both
  // taken and goes on to (148, 98).
  await pasteSourceClip();
  const copies = store.getState().imageLayers.slice(1);
  expect(copies.map(({ x, y }) => [x, y])).toEqual([
    [124, 74],
    [148, 98],
  ]);
  actions.createScene('One');
  for (const name of ['Two', 'Three']) {
    actions.createScene(name);
    await pasteSourceClip();
    // A new scene has no picture in that place, so the copy keeps the exact spot, fraction
    // included.
    expect(store.getState().imageLayers.map(({ x, y }) => [x, y])).toEqual([[100, 50.4]]);
  }
  expect(copies[0]).toMatchObject({ name: 'Logo copy', w: 320, h: 180, assetPath: '/files/logo.png' });
});

test('a cut source can be pasted after its removal, a camera with its filters', async () => {
  const { store, actions, opened, cutSelectedSource, pasteSourceClip } = clipboardOn({ cameraSources: [camera] });
  const id = actions.addTextSource({ name: 'Title', content: 'Tonight' });
  // Undefined means that the cut was accepted. It removes nothing by itself, hence the explicit
  // removal on the next line.
  expect(cutSelectedSource(`text:${id}`)).toBeUndefined();
  actions.removeTextSource(id);
  await pasteSourceClip();
  expect(store.getState().textSources).toMatchObject([{ name: 'Title copy', content: 'Tonight' }]);
  cutSelectedSource('camera:a');
  actions.removeCamera('a');
  await pasteSourceClip();
  // The camera has left the store by now, so its filters can only come from the clip. Neither cut
  // gets in the way of the other, as the later one replaces the clip.
  expect(opened).toEqual([['desk', camera]]);
});

test('a screen share is shared again, in another scene too, and a refused cut leaves what was copied', async () => {
  const { store, actions, capture, ...clipboard } = clipboardOn({ screenShares: [screen], imageLayers: [logo] });
  clipboard.copySelectedSource('screen:s');
  expect(await clipboard.pasteSourceClip()).toBeUndefined();
  expect(store.getState().screenShares).toHaveLength(2);
  actions.createScene('Slides and camera');
  actions.createScene('Slides only');
  expect(await clipboard.pasteSourceClip()).toBeUndefined();
  // The copy in the other scene names the original as the owner of its media, so both show one
  // capture.
  expect(store.getState().screenShares).toMatchObject([{ mediaOwnerId: 's', w: 320 }]);
  capture.isRunning = false;
  expect(await clipboard.pasteSourceClip()).toBe('The copied screen share has ended.');

  actions.setActiveScene(store.getState().scenes[0]?.id ?? '');
  clipboard.copySelectedSource('image:i');
  const other = store.getState().screenShares[0]?.id;
  // If the refused cut had replaced the clip, the next paste would add a screen share and the
  // pictures would stay at one.
  expect(clipboard.cutSelectedSource(`screen:${other}`)).toMatch(/cannot be cut/);
  await clipboard.pasteSourceClip();
  expect(store.getState().imageLayers).toHaveLength(2);
});

test('a guest is copied as a second view while they are on the canvas, and is never cut', async () => {
  const { store, opened, ...clipboard } = clipboardOn({ remoteSources: [{ ...box, id: 'r', name: 'Ada' }] });
  clipboard.copySelectedSource('remote:r');
  expect(clipboard.cutSelectedSource('remote:r')).toMatch(/^A guest leaves .* cannot be cut/);
  // In the scene it was copied in, a guest is duplicated by the id of the view, and the layer's
  // box is not touched.
  expect([await clipboard.pasteSourceClip(), opened]).toEqual([undefined, [['r']]]);
  // Without any view of the guest there is nothing to duplicate, and the paste must say so instead
  // of failing silently.
  patch(store, { remoteSources: [] });
  expect(await clipboard.pasteSourceClip()).toBe('The copied guest is no longer on the canvas.');
});

test.each([true, false])('a guest (shown: %s) takes the same place in a scene that hides them', async (visible) => {
  const ada = { ...box, id: 'r', relayId: 'ada', name: 'Ada', visible };
  const { store, opened, actions, ...clipboard } = clipboardOn({ remoteSources: [ada] });
  clipboard.copySelectedSource('remote:r');
  actions.createScene('One');
  actions.createScene('Two');
  // Gives this scene its own hidden layer with another place and width, so the final check proves
  // that the copied box was applied: `x` goes from 0 to 100 and `w` from 50 to 320.
  patch(store, { remoteSources: [{ ...ada, x: 0, w: 50, visible: false }] });
  // `opened` stays empty because the hidden layer is used and no second view is made.
  expect([await clipboard.pasteSourceClip(), opened]).toEqual([undefined, []]);
  expect(store.getState().remoteSources).toMatchObject([{ ...box, visible }]);
});

// Visibility is carried over to a copy but the lock is not, or the copy could not be moved away
// from its original.
test('copies of hidden and locked sources are hidden and can be moved, also in the other format', async () => {
  const hidden = { visible: false, locked: true };
  const title = { ...box, ...hidden, id: 't', name: 'Winner', content: 'Ana', style: defaultTextStyle() };
  const { store, ...clipboard } = clipboardOn({
    textSources: [title],
    imageLayers: [{ ...logo, ...hidden }],
    screenShares: [{ ...screen, ...hidden, x: 600 }],
  });
  // The screen share comes last on purpose: it is what the clipboard still holds for the paste
  // after the turn to portrait.
  const pasteAll = async () => {
    for (const key of ['text:t', 'image:i', 'screen:s']) {
      clipboard.copySelectedSource(key);
      await clipboard.pasteSourceClip();
    }
    const { textSources, imageLayers, screenShares } = store.getState();
    return [textSources, imageLayers, screenShares].map((list) => list.at(-1));
  };
  for (const copy of await pasteAll()) {
    expect(copy?.visible).toBe(false);
    // Falsy and not false, since a copy may have no `locked` field at all.
    expect(copy?.locked).toBeFalsy();
  }
  store.update((state) => applyQualityPatch(state, { orientation: 'portrait' }, false));
  await clipboard.pasteSourceClip();
  const share = store.getState().screenShares.at(-1);
  // Pasted without being turned, the share would reach from 600 to 920, far beyond this limit.
  expect((share?.x ?? 0) + (share?.w ?? 0)).toBeLessThanOrEqual(540);
});

test.each([
  [null, 'Select a source on the canvas first.'],
  ['image', 'Select a source on the canvas first.'],
  ['image:gone', 'The source is gone.'],
  ['camera:gone', 'This camera is not connected.'],
  ['camera:lost', 'This camera is not connected.'],
  ['media:a', 'A media source has one playhead. Add the file again to run it a second time.'],
  ['overlay:logoOverlay', 'This source cannot be copied.'],
])('copying %s is refused: %s', async (key, refusal) => {
  const { store, copySelectedSource, pasteSourceClip } = clipboardOn({
    cameraSources: [{ ...camera, id: 'lost', deviceId: '' }],
  });
  const before = store.getState();
  expect(copySelectedSource(key)).toBe(refusal);
  expect(await pasteSourceClip()).toBeUndefined();
  // `toBe` compares identity, so even an update that produced equal content would fail. The paste
  // before it finds an empty clipboard, which is not a refusal.
  expect(store.getState()).toBe(before);
});
