/*
 * Runs capture through `captureWith` on fake time and asks which picture each layer is fed with. A
 * test builds a production, changes the devices, the desktop or the state, lets time pass with
 * `pass`, and then reads the feeds, notices and lists for viewers. The first group covers cameras,
 * which are opened for waiting scenes too. The second covers shared windows and displays, where
 * the answer depends on whether viewers see the layer: `take` puts the canvas on Vero, and
 * `isVero` says that the show is running. Later steps of a test build on the state that earlier
 * ones left.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DesktopSourceName } from '../../../bridge/devices/desktop';
import { patch } from '../../store';
import {
  type Composition,
  emptyComposition,
  orderedLayerIds,
  restoreCameraSources,
  type ScreenSource,
} from '../composition';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { withSystem } from '../systems';
import { captureWith } from './capture.fixture';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The async form also lets promises settle between timers, so a poll that awaits a list and then
 * sets its next timer goes on within one call.
 */
const pass = (ms = 2000) => vi.advanceTimersByTimeAsync(ms);
/**
 * Differs from the 0, 0, 960, 540 that a new share gets, so a layer that still has this box was
 * kept and not added anew.
 */
const BOX = { x: 100, y: 50, w: 320, h: 180 };

/**
 * Two layers of one camera in the same production need their own `id`, as the default is derived
 * from the device alone.
 */
const cameraLayer = (deviceId: string, id = `${deviceId} camera`) => ({ ...BOX, id, deviceId, deviceLabel: deviceId });

/** A production with these scenes as it is after a start: the first is on the canvas, and nothing is open yet. */
const production = (...compositions: Partial<Composition>[]) => {
  // Gives each scene a complete composition, although a test names only the layers that matter to
  // it.
  const blank = emptyComposition(createDefaultStudioState(null));
  const scenes = compositions.map((layers, index) => ({
    id: `scene ${index}`,
    name: `Scene ${index}`,
    composition: { ...blank, ...layers },
    createdAt: 0,
    updatedAt: 0,
  }));
  // The layers of the first scene are also the canvas, so `scene 0` must be the active one for the
  // two to agree.
  return { ...compositions[0], scenes, activeScene: 'scene 0' };
};
const withCameras = (...layers: ReturnType<typeof cameraLayer>[]) => ({ cameraSources: restoreCameraSources(layers) });

describe('the cameras of all scenes', () => {
  const devices = () => ['a', 'b', 'c'].map((deviceId) => ({ deviceId, label: deviceId }));
  // The scenes use the cameras in the reverse order of the device list, so the order of the
  // requests shows which of the two was followed.
  const threeScenes = production(...['c', 'b', 'a'].map((deviceId) => withCameras(cameraLayer(deviceId))));

  // In mode `studio` the waiting scenes are normally not within reach of one press, but
  // `heldCompositions` includes them in both modes, so their cameras open all the same.
  test.each(['single', 'studio'] as const)('are open before their scene is chosen, in mode %s', async (mode) => {
    const { requested, fedWith } = captureWith(devices(), { ...threeScenes, studioScreenMode: mode });
    await pass();
    expect(requested).toEqual(['c', 'b', 'a']);
    expect(['a camera', 'b camera', 'c camera'].map(fedWith)).toEqual(['a', 'b', 'c']);
  });

  test('are opened with one request for all the layers of a camera', async () => {
    // Eight layers in eight scenes want camera `a`. One request must serve them, since a `Capture`
    // can be attached to several layers.
    const eight = Array.from({ length: 8 }, (_, index) => withCameras(cameraLayer('a', `layer ${index}`)));
    const { requested, fedWith } = captureWith(devices(), production(...eight));
    await pass();
    expect([requested, fedWith('layer 0'), fedWith('layer 7')]).toEqual([['a'], 'a', 'a']);
  });

  test('are off during a webinar, and all on again after it', async () => {
    const { store, openIds } = captureWith(devices(), threeScenes);
    await pass();
    // Switching to the webinar sets the studio's production aside. Its compositions are then held
    // with empty `cameraSources`, so no layer needs a camera any longer.
    store.update((state) => withSystem(state, 'varbinar'));
    await pass();
    expect(openIds()).toEqual([]);
    store.update((state) => withSystem(state, 'studio'));
    await pass();
    // Sorted, because the order in which the cameras come back does not matter here.
    expect(openIds().toSorted()).toEqual(['a', 'b', 'c']);
  });

  test('that is pulled out is told once, without those that are away for longer', async () => {
    // Camera `at home` is not among the devices from the start, and `a` is also used in the second
    // scene. The notice must mention neither: the colon in the pattern has to follow the first
    // name directly.
    const both = withCameras(cameraLayer('a'), cameraLayer('at home'));
    const { pull, plug, notice } = captureWith(devices(), production(both, withCameras(cameraLayer('a', 'other'))));
    await pass();
    pull('a');
    await pass();
    expect(notice()?.text).toMatch(/^Camera 1 \(a\): /);
    plug({ deviceId: 'a', label: 'a' });
    await pass();
    expect(notice()).toBeNull();
  });

  test('are told apart by their scenes if two equal ones have the same name', async () => {
    // Only the id and the port differ. The label that the operator reads is the same, so the text
    // needs the scene to tell the cameras apart.
    const equal = ['left', 'right'].map((deviceId) => ({ deviceId, label: 'Webcam', port: deviceId }));
    const scenes = equal.map(({ deviceId }) => withCameras({ ...cameraLayer(deviceId), deviceLabel: 'Webcam' }));
    const { pull, notice } = captureWith(equal, production(...scenes));
    await pass();
    pull('right');
    await pass();
    expect(notice()?.text).toMatch(/^Camera 1 in “Scene 1” \(Webcam\): /);
    pull('left');
    await pass();
    // The names follow the order of the scenes, not the order of pulling: `right` went first but
    // is named last.
    expect(notice()?.text).toMatch(/^Camera 1 in “Scene 0” \(Webcam\), Camera 1 in “Scene 1” \(Webcam\): /);
  });
});

describe('shared windows and displays', () => {
  const GAME = 'window:game';
  // The default hint is the id of a window that is never in these lists, so a share is found by
  // its name unless a test passes another hint.
  const share = (id: string, name = 'Game', hint = 'window:last week'): ScreenSource => ({
    ...BOX,
    id,
    name: id,
    visible: true,
    unresolved: true,
    desktopSourceName: name,
    desktopSourceIdHint: hint,
  });
  const withShares = (...screenShares: ScreenSource[]) => ({ screenShares });
  const wait = withShares(share('first'));
  const desktop = () => [{ id: 'window:mail', name: 'Mail', type: 'window' as const }];

  test('are found in scenes that nobody opened, whenever their window is there', async () => {
    const studio = captureWith([], production({}, wait, withShares(share('second'))), desktop());
    // A minute without the window must not end the search.
    await pass(60_000);
    // The second round uses a new id, so the window is found again by its name. The check at its
    // start also shows that closing the window took the picture from both layers.
    for (const id of [GAME, 'window:opened again']) {
      expect([studio.fedWith('first'), studio.fedWith('second')]).toEqual([undefined, undefined]);
      studio.desktop.open(id, 'Game');
      await pass();
      expect([studio.fedWith('first'), studio.fedWith('second')]).toEqual([id, id]);
      studio.desktop.close(id);
      await pass();
    }
    studio.actions.setActiveScene('scene 1');
    // The layer lost its capture twice in a scene that was not open. It must still be there, in
    // its place and waiting.
    expect(studio.store.getState().screenShares).toMatchObject([{ ...BOX, id: 'first', unresolved: true }]);
  });

  test('that viewers see return by themselves only as the same window, and the notice brings another one', async () => {
    const scenes = production(wait, withShares(share('elsewhere')));
    const studio = captureWith([], scenes, [{ id: GAME, name: 'Game', type: 'window' }]);
    const { store, actions, fedWith, lostToViewers } = studio;
    const lost = () => lostToViewers.getState().map(({ desktopSourceName }) => desktopSourceName);
    await pass();
    studio.take();
    patch(store, { isVero: true });
    studio.desktop.close(GAME);
    await pass();
    // The system gives the new window the id of the closed one.
    studio.desktop.open(GAME, 'Game');
    await pass(10_000);
    // The same window closes for both layers, but only `elsewhere` takes the new one by itself,
    // because viewers do not see that layer. `first` is on Vero and is listed as lost instead.
    expect([fedWith('first'), fedWith('elsewhere'), lost()]).toEqual([undefined, GAME, ['Game']]);
    // Preview now shows another scene than Vero, and the notice must still reach the layer that
    // viewers see.
    actions.setActiveScene('scene 1');
    const [missing] = lostToViewers.getState();
    if (missing) await actions.reconnectForViewers(missing);
    await pass();
    expect([fedWith('first'), lost()]).toEqual([GAME, []]);

    studio.desktop.close(GAME);
    studio.desktop.open('window:newer', 'Game');
    await pass(10_000);
    expect([fedWith('first'), lost()]).toEqual([undefined, ['Game']]);
    // This TAKE puts `scene 1` on Vero. `first` is then in a waiting scene, where its name is
    // enough again, so it gets the newer window without the notice.
    studio.take();
    await pass();
    expect([fedWith('first'), lost()]).toEqual(['window:newer', []]);
  });

  test('that are minimised are named while viewers see them', async () => {
    const game: DesktopSourceName = { id: GAME, name: 'Game', type: 'window', isHidden: false };
    const studio = captureWith([], production(wait), [game]);
    const { store, hiddenOnVero } = studio;
    // The source object is changed in place, so the desktop's list reports the new `isHidden` at
    // the next look. The wait gives that look time to happen.
    const namedAfter = async (happens: () => void) => {
      happens();
      await pass(4000);
      return hiddenOnVero.getState();
    };
    await pass();
    game.isHidden = true;
    // The window is minimised and the show runs, but the scene was not taken yet, so viewers miss
    // nothing.
    expect(await namedAfter(() => patch(store, { isVero: true }))).toEqual([]);
    expect(await namedAfter(studio.take)).toEqual(['Game']);
    expect(await namedAfter(() => (game.isHidden = false))).toEqual([]);
    expect(await namedAfter(() => (game.isHidden = true))).toEqual(['Game']);
    expect(await namedAfter(() => patch(store, { isVero: false }))).toEqual([]);
  });

  test('that a browser shares again for viewers are still in their place after the next TAKE', async () => {
    const layer = (id: string) => ({ ...BOX, id, name: id, visible: true });
    const around = { imageLayers: [layer('background')], textSources: [layer('title')] } as Partial<StudioState>;
    const studio = captureWith([], { studioScreenMode: 'studio', ...around });
    const { store, actions, lostToViewers } = studio;
    await actions.openScreenSourcePicker();
    const [slides] = store.getState().screenShares.map((share) => ({ ...share, ...BOX }));
    // The share lies between two other layers, so putting it back at either end would fail the
    // check of the order below.
    const layerOrder = ['background', slides?.id ?? '', 'title'];
    patch(store, { screenShares: slides && [slides], layerOrder } as Partial<StudioState>);
    studio.take();
    patch(store, { isVero: true });
    studio.desktop.close('chosen in the browser');
    await pass();
    // A share chosen in the browser leaves the canvas when it ends, unlike a desktop share that
    // waits. Reconnecting must therefore bring back the id, the box and the place in the order.
    expect(store.getState().screenShares).toEqual([]);
    const [missing] = lostToViewers.getState();
    if (missing) await actions.reconnectForViewers(missing);
    studio.take();
    await pass();
    expect(studio.onVero()).toMatchObject([{ id: slides?.id, ...BOX }]);
    expect(orderedLayerIds(store.getState())).toEqual(layerOrder);
    expect(studio.fedWith(slides?.id)).toBe('chosen in the browser');
  });

  test('leave the stage of a webinar', async () => {
    const game = { id: GAME, name: 'Game', type: 'window' as const };
    const studio = captureWith([], { ...wait, system: 'varbinar' }, [game]);
    await pass();
    expect(studio.fedWith('first')).toBe(GAME);
    studio.desktop.close(GAME);
    // Mail opens so that the list of sources is not empty once Game is gone.
    studio.desktop.open('window:mail', 'Mail');
    await pass();
    expect(studio.store.getState().screenShares).toEqual([]);
  });

  // Unlike in the test above, the layer stays in both cases. The window has another id than the
  // saved hint, so it is shown by itself only during the rehearsal, before viewers are let in.
  test.each([
    { room: 'rehearsal', shown: GAME },
    { room: 'open', shown: undefined },
  ])('of a planned webinar wait for their window. While the room is $room, it brings $shown', async (given) => {
    const remoteProduction = {
      id: 'p',
      webinar: { enabled: true, state: given.room },
    } as StudioState['remoteProduction'];
    const studio = captureWith([], { ...wait, system: 'varbinar', remoteProduction }, desktop());
    studio.take();
    await pass(60_000);
    studio.desktop.open(GAME, 'Game');
    await pass();
    expect(studio.store.getState().screenShares).toMatchObject([{ ...BOX, id: 'first' }]);
    expect(studio.fedWith('first')).toBe(given.shown);
  });

  test('are reconnected in all scenes at once, but on Vero only in the scene that is on Preview', async () => {
    // The first three scenes save the same name and hint, so they mean the same window. `other
    // week` has the same name but the hint `x`, and must be left alone.
    const scenes = production(wait, wait, withShares(share('other')), withShares(share('other week', 'Game', 'x')));
    const studio = captureWith([], scenes, desktop());
    const { actions, store, fedWith, onVero } = studio;
    studio.take();
    actions.setActiveScene('scene 1');
    await pass();
    actions.beginRelink({ kind: 'screen', slotId: 'first' });
    await actions.startScreenShare('window:mail');
    await pass();
    expect(['first', 'other', 'other week'].map(fedWith)).toEqual(['window:mail', 'window:mail', undefined]);
    // The layer on Vero has kept its box but has no picture. Its id can no longer be `first`,
    // since that one is already fed with Mail.
    expect(onVero().map(({ id, x }) => [x, fedWith(id)])).toEqual([[BOX.x, undefined]]);
    actions.setActiveScene('scene 0');
    studio.take();
    // Read without letting time pass: the picture has to be there at the moment of the TAKE.
    expect(onVero().map(({ id }) => fedWith(id))).toEqual(['window:mail']);
    expect(store.getState().screenShares).toMatchObject([{ ...BOX, desktopSourceName: 'Mail' }]);
  });

  test('that are new fill the frame, although another one is away', async () => {
    const { actions, store } = captureWith([], production(wait), desktop());
    await pass();
    // No relink was begun, so the new share must not go into the layer that waits for Game. It
    // becomes a second layer with the default box.
    await actions.startScreenShare('window:mail');
    expect(store.getState().screenShares[1]).toMatchObject({ name: 'Screen Share 1', x: 0, y: 0, w: 960, h: 540 });
  });

  test('are not added to a scene that was opened while they started', async () => {
    const { actions, store, notice } = captureWith([], production({}, {}), desktop());
    await pass();
    // Not awaited yet, so that the scene changes while the capture is still starting.
    const started = actions.startScreenShare('window:mail');
    actions.setActiveScene('scene 1');
    await started;
    expect([store.getState().screenShares, notice()?.title]).toEqual([[], 'Screen not added']);
  });

  test('return when their display is switched on again, although the scene has changed', async () => {
    const display = { id: 'screen:DP-1', name: 'Projector', type: 'screen' as const };
    const scenes = production(withShares(share('slides', 'Projector', display.id)), {});
    const studio = captureWith([], scenes, [display, ...desktop()]);
    await pass();
    studio.desktop.close(display.id);
    await pass();
    studio.actions.setActiveScene('scene 1');
    await pass();
    // Another monitor at the same connector may show something private.
    studio.desktop.open('screen:DP-1-2c4f', display.name);
    await pass();
    expect(studio.fedWith('slides')).toBeUndefined();
    // A display is matched by its exact id, so only this one brings the picture back, although
    // `slides` is now in a scene that is not open.
    studio.desktop.open(display.id, display.name);
    await pass();
    expect(studio.fedWith('slides')).toBe(display.id);
  });
});
