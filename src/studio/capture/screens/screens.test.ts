/*
 * Tests screen sharing from the picker to the layers, with the real store, canvas, captures and
 * relinking, while the host, the displays and the composition on air are simulated. `openStudio()`
 * builds one studio per test, and `pick()` opens the picker, chooses a source and settles.
 * `settle()` runs the follow-up work that the tests trigger by hand, and `take()` puts the canvas
 * on air. Time is simulated too, so a test moves through waits and deadlines by advancing the
 * timers. Two tests call `mapMirroredRegions()` and `readPictures()` directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type PickerSource, sourceTypeOf } from '../../../../bridge/devices/desktop';
import { createStore, patch } from '../../../store';
import { cloneComposition, emptyComposition, type ScreenSource } from '../../composition';
import { createNotices, type StudioState } from '../../runtime';
import { createCanvas, createCanvasPreviews } from '../../scenes';
import { createDefaultStudioState } from '../../studioState';
import { heldLayerIds } from '../heldLayers';
import { createLayerCaptures } from '../layerCaptures';
import { createRelink } from '../relink';
import { createScreens } from './createScreens';
import type { DisplayCapture } from './displayCapture';
import { mapMirroredRegions } from './mirroredScreens';
import { readPictures } from './pictureStream';

const SCREEN = 'screen:DP-1';
const WINDOW = 'window:7:0';
const OFFERED: PickerSource[] = [
  { id: SCREEN, name: 'Entire screen', type: 'screen', thumbnail: '', appIcon: '' },
  { id: WINDOW, name: 'Clock', type: 'window', thumbnail: '', appIcon: '' },
];
/**
 * A layer that waits for its window. Its crop, name and box differ from what a new share gets, so
 * a test can see whether they were kept. Its hint names a window that is not among the offered
 * ones.
 */
const SLOT: ScreenSource = {
  id: 'slot',
  name: 'Slides',
  x: 10,
  y: 20,
  w: 300,
  h: 200,
  crop: { x: 0, y: 0, w: 0.5, h: 1 },
  desktopSourceName: 'Old title',
  desktopSourceIdHint: 'window:1:0',
  unresolved: true,
};

const fakeDisplay = () => {
  const track = { readyState: 'live' } as MediaStreamTrack;
  // The promise runs its function at once, so `end` is already the resolver when the object below
  // copies it. Called without a failure, it means a closed window or a display that is switched
  // off.
  let end: (failure?: string) => void = () => {};
  const ended = new Promise<string | undefined>((resolve) => {
    end = resolve;
  });
  // There is no audio track, so every share starts with `hasAudio: false`. The picture of 800x600
  // decides the shape of a new layer.
  const display = {
    stream: { getVideoTracks: () => [track], getAudioTracks: () => [] } as unknown as MediaStream,
    picture: { width: 800, height: 600 },
    setFrameRate: vi.fn(async (_fps: number) => {}),
    ended,
    stop: vi.fn(),
    end,
  };
  return display satisfies DisplayCapture;
};

const openStudio = (fields: Partial<StudioState> = {}, isInBrowser = false) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  const onAir = createStore({ composition: emptyComposition(store.getState()), outgoing: [], sceneId: '' });
  const page = new EventTarget() as Window;
  const log: string[] = [];
  const addLog = (line: string) => void log.push(line);
  const setTrack = vi.fn();
  const captures = createLayerCaptures({ setTrack, setResting: () => {} });
  /** The age of the newest picture, and the load of the computer. */
  const computer = { arrivedAtMs: () => performance.now(), isSaturated: false };
  const layers = createCanvas({ store, previews: createCanvasPreviews(page), addLog, captures }).actions;
  layers.createScene('Main');
  const relink = createRelink({ page, addLog });
  const displays: ReturnType<typeof fakeDisplay>[] = [];
  // Tests change these fields while the studio runs. `answers` holds back the captures, and a
  // source that is not in `present` is refused when it is prepared.
  const host = { answers: Promise.resolve(), present: [SCREEN, WINDOW], relinked: vi.fn(), released: vi.fn() };
  /** Open requests for pictures, which the test answers. */
  const pictureQuestions: ((sources: PickerSource[]) => void)[] = [];
  const askForPictures = () => new Promise<PickerSource[]>((answer) => pictureQuestions.push(answer));
  page.addEventListener('varnelo:relink-resolved', host.relinked);
  // The display is listed before the wait, so `displays` also counts captures that have been
  // requested but have not answered yet. `host.answers` is read once per capture, so replacing it
  // later affects only the captures that follow.
  const open = async () => {
    const display = fakeDisplay();
    displays.push(display);
    await host.answers;
    return display;
  };
  const screens = createScreens({
    store,
    captures,
    layers,
    onAir,
    changeOnAir: (edit) => onAir.update((before) => ({ ...before, composition: edit(before.composition) })),
    relink,
    addLog,
    notices: createNotices(store),
    // Generation and sequence stay the same, so only the arrival time tells whether the picture
    // has stopped. It is asked anew each time, which lets a test freeze it halfway.
    heldFrame: () => ({ generation: 1, sequence: 1, timestampUs: 0, arrivedAtMs: computer.arrivedAtMs() }),
    isSaturated: () => computer.isSaturated,
    openers: { collect: open, askBrowser: open },
    bridge: {
      desktop: isInBrowser
        ? undefined
        : {
            listSourceNames: async () => OFFERED,
            getSources: askForPictures,
            refreshSources: askForPictures,
            releaseSources: host.released,
            prepareCaptureSource: async ({ sourceId }) =>
              host.present.includes(sourceId) ? { ok: true } : { ok: false, reason: 'source not found' },
            requestDisplayMedia: async () => ({ ok: true, address: 'helper' }),
          },
    },
  });
  // The order matters. Pending promises run first, then captures that no layer holds are dropped,
  // and `followLayers()` comes last because it looks at the captures that are left.
  const settle = async () => {
    await vi.advanceTimersByTimeAsync(0);
    captures.keepOnly(heldLayerIds(store.getState(), onAir.getState()));
    screens.followLayers();
  };
  return {
    ...screens.actions,
    store,
    layers,
    captures,
    relink,
    displays,
    host,
    log,
    settle,
    pictureQuestions,
    setTrack,
    computer,
    shares: () => store.getState().screenShares,
    notice: () => store.getState().noticeModal?.title,
    // The choice is not awaited, because a capture that is held back would block the test.
    // `settle()` lets it go as far as it can.
    pick: async (sourceId: string) => {
      await screens.actions.openScreenSourcePicker();
      void screens.actions.selectScreenSource(sourceId);
      await settle();
    },
    // The composition is cloned, so later edits of the canvas do not reach the air. With
    // `outgoing` empty, nothing holds the shares of the former composition any longer, and
    // `settle()` ends captures that only they used.
    take: () => {
      const { activeScene } = store.getState();
      onAir.update(() => ({ composition: cloneComposition(store.getState()), outgoing: [], sceneId: activeScene }));
      return settle();
    },
    /** Captures wait from now on. The returned function lets them start. */
    holdCaptures: () => {
      // Each call makes a new promise. Captures that already wait keep the one they were given, so
      // the returned function starts just those of its own period.
      let letThrough = () => {};
      host.answers = new Promise((resolve) => {
        letThrough = resolve;
      });
      return letThrough;
    },
  };
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the first share fills the frame in its own shape; a second choice of one picker, or the same screen, starts nothing', async () => {
  const studio = openStudio();
  await studio.pick(SCREEN);
  // The picker is closed by now, so this returns before it starts a share or a sound check.
  await studio.selectScreenSource(WINDOW);
  expect(studio.notice()).toBeUndefined();
  await studio.pick(SCREEN);
  expect(studio.notice()).toBe('Screen already shared');
  expect(studio.displays).toHaveLength(1);
  // The picture of 800x600 is scaled by 540 / 600 = 0.9 to 720x540. In a frame 960 wide, this
  // leaves (960 - 720) / 2 = 120 on each side.
  expect(studio.shares()).toMatchObject([
    { name: 'Screen Share 1', desktopSourceName: 'Entire screen', x: 120, y: 0, w: 720, h: 540 },
  ]);
});

test('a hidden screen that is shared again is shown again, and heard only if that is chosen now', async () => {
  const studio = openStudio();
  await studio.pick(SCREEN);
  expect(studio.shares()).toMatchObject([{ withSound: true }]);
  const hidden = studio.shares().map((share) => ({ ...share, visible: false }));
  patch(studio.store, { screenShares: hidden, screenShareSound: false });
  await studio.pick(SCREEN);
  // A visible share would give the notice of the test above. The hidden one is brought back with
  // the running capture, so there is still a single display.
  expect([studio.notice(), studio.displays.length]).toEqual([undefined, 1]);
  expect(studio.shares()).toMatchObject([{ visible: true, withSound: false }]);
});

test('the picker opens before its pictures, and follows the desktop without moving a tile until the choice', async () => {
  const studio = openStudio();
  const tiles = () => studio.store.getState().screenSources.map(({ name, thumbnail }) => `${name}:${thumbnail}`);
  // Answers the oldest open question, then lets enough time pass for the next one to be asked.
  const answer = async (...listed: [id: string, name: string, thumbnail: string][]) => {
    const sources = listed.map(([id, name, thumbnail]) => ({
      id,
      name,
      thumbnail,
      type: sourceTypeOf(id),
      appIcon: '',
    }));
    studio.pictureQuestions.shift()?.(sources);
    await vi.advanceTimersByTimeAsync(5000);
  };
  await studio.openScreenSourcePicker();
  expect(tiles()).toEqual(['Entire screen:', 'Clock:']);
  await answer([SCREEN, 'Entire screen', 'a'], [WINDOW, 'Clock', 'b']);
  // The entire screen comes without a picture and keeps its old one. The renamed window stays in
  // its place although the host now lists it last, and the new window goes to the end.
  await answer([SCREEN, 'Entire screen', ''], ['window:8:0', 'Notes', 'c'], [WINDOW, 'Alarm', 'd']);
  // An empty answer changes nothing, so the tiles do not vanish when the host has no list to give.
  await answer();
  expect(tiles()).toEqual(['Entire screen:a', 'Alarm:d', 'Notes:c']);
  // A list with entries does remove what it lacks, here the window `Notes`.
  await answer([SCREEN, 'Entire screen', ''], [WINDOW, 'Alarm', '']);
  expect(tiles()).toEqual(['Entire screen:a', 'Alarm:d']);

  // Four questions were answered and one is open, so the questions never pile up.
  expect(studio.pictureQuestions).toHaveLength(1);
  await studio.selectScreenSource(WINDOW);
  expect(studio.shares()).toMatchObject([{ desktopSourceName: 'Alarm' }]);
  expect(studio.host.released).toHaveBeenCalledOnce();
  // This answers the question that was still open at the choice. It must neither fill the closed
  // picker nor lead to another question.
  await answer([SCREEN, 'Entire screen', 'late']);
  expect([tiles(), studio.pictureQuestions]).toEqual([[], []]);
});

test('a capture that does not answer unlocks the picker after 15 seconds, and is stopped if it starts later', async () => {
  const studio = openStudio({ screenShareSound: false });
  const letThrough = studio.holdCaptures();
  await studio.pick(SCREEN);
  // The second request starts at 11,999 ms and waits 3000 ms for the lock. It gives up at 14,999
  // ms, one millisecond before the capture itself reaches its limit of 15 seconds, so the test
  // sees both notices one after the other.
  await vi.advanceTimersByTimeAsync(11_999);
  void studio.openScreenSourcePicker();
  await vi.advanceTimersByTimeAsync(3000);
  expect(studio.notice()).toBe('Screen sharing is already starting');
  await vi.advanceTimersByTimeAsync(1);
  expect(studio.notice()).toBe('Screen sharing could not start');

  // The new promise serves only the next capture. The first one still waits for `letThrough()`,
  // and then arrives long after it was given up.
  studio.host.answers = Promise.resolve();
  await studio.pick(WINDOW);
  letThrough();
  await studio.settle();
  // The late display is stopped, and the window that was chosen since goes on.
  expect(studio.displays.map(({ stop }) => stop.mock.calls.length)).toEqual([1, 0]);
  expect(studio.shares()).toMatchObject([{ desktopSourceId: WINDOW }]);

  for (const { id } of studio.shares()) studio.layers.removeScreenShareSource(id);
  await studio.settle();
  expect(studio.log.at(-1)).toMatch(/^\[screen-zero-state\].* clean=true$/);
});

test('the picker opens when the share that is just starting is there', async () => {
  const studio = openStudio({ screenShareSound: false });
  const letThrough = studio.holdCaptures();
  void studio.startScreenShare(SCREEN);
  void studio.openScreenSourcePicker();
  // Half a second is well within the three seconds that the picker waits for a share that is
  // starting.
  await vi.advanceTimersByTimeAsync(500);
  letThrough();
  await studio.settle();
  expect(studio.shares()).toMatchObject([{ desktopSourceId: SCREEN }]);
  expect([studio.store.getState().screenPickerOpen, studio.notice()]).toEqual([true, undefined]);
});

test("an operator may take a minute in the browser's own dialog", async () => {
  const studio = openStudio({ screenShareSound: false }, true);
  const choose = studio.holdCaptures();
  void studio.openScreenSourcePicker();
  // Four times the limit of a capture from the host. Without a host, the time belongs to the
  // operator's choice, so no limit may end it.
  await vi.advanceTimersByTimeAsync(60_000);
  choose();
  await studio.settle();
  expect([studio.notice(), studio.shares().length]).toEqual([undefined, 1]);
});

test('a capture that arrives after the picker was closed is stopped', async () => {
  const studio = openStudio();
  const letThrough = studio.holdCaptures();
  await studio.pick(SCREEN);
  // The choice has closed the picker already, but closing it again still cancels the share that is
  // starting.
  studio.closeScreenPicker();
  letThrough();
  await studio.settle();
  expect(studio.shares()).toEqual([]);
  expect(studio.displays[0]?.stop).toHaveBeenCalledOnce();
});

test('a deleted share stays on Vero until the next TAKE, and returns unchanged if it is shared again', async () => {
  const studio = openStudio();
  await studio.pick(WINDOW);
  const id = studio.shares()[0]?.id ?? '';
  await studio.take();
  studio.layers.updateScreenShareBox(id, { x: 33 });
  // A removed share is retained as `followLayers()` last saw it. It has to see `x: 33` before the
  // layer is deleted, or the share would return to its former place.
  await studio.settle();
  studio.layers.removeScreenShareSource(id);
  await studio.settle();
  await studio.pick(WINDOW);
  expect(studio.shares()).toMatchObject([{ id, x: 33 }]);

  studio.layers.removeScreenShareSource(id);
  await studio.settle();
  const [display, second] = studio.displays;
  // Vero shows the share all the time, so its capture is neither stopped nor paused, and an
  // unchanged rate is not set a second time. No second display was opened.
  expect([display?.stop.mock.calls, display?.setFrameRate.mock.calls, second]).toEqual([[], [[30]], undefined]);
  // The canvas no longer has the share, so this TAKE removes its last viewer and the postponed end
  // takes place.
  await studio.take();
  expect(display?.stop).toHaveBeenCalledOnce();
  expect(studio.log.at(-1)).toMatch(/reason=deferred-teardown-take .* clean=true$/);
});

test('two scenes share one capture, which is paused while neither shows it', async () => {
  const studio = openStudio();
  await studio.pick(SCREEN);
  studio.layers.createScene('Talk');
  // The new scene is empty, and this run pauses the capture. It is not stopped, since the first
  // scene still has its layer.
  await studio.settle();
  await studio.pick(SCREEN);
  studio.layers.updateQuality({ fps: 60 });
  expect(studio.shares()).toHaveLength(1);
  // 30 for the first scene, 0 in the empty one, 30 when it is shared there, and 60 from the new
  // quality.
  expect(studio.displays.map(({ setFrameRate }) => setFrameRate.mock.calls.flat())).toEqual([[30, 0, 30, 60]]);
});

test.each([
  ['a window that closes leaves its layers waiting', WINDOW, undefined, [WINDOW, WINDOW]],
  ['a display that is switched off leaves them waiting', SCREEN, undefined, [SCREEN, SCREEN]],
  ['a capture that fails leaves them waiting', WINDOW, 'network error', [WINDOW, WINDOW]],
])('%s, even on Vero', async (_name, source, failure, waitingFor) => {
  const studio = openStudio();
  await studio.pick(source);
  const id = studio.shares()[0]?.id ?? '';
  studio.layers.duplicateScreenShareSource(id);
  await studio.take();
  studio.displays[0]?.end(failure);
  await studio.settle();
  // Both the layer and its duplicate wait, and their former source id has become the hint by which
  // it can be found again. A layer that was still connected would give a value other than the id.
  expect(studio.shares().map((share) => share.unresolved && share.desktopSourceIdHint)).toEqual(waitingFor);
  expect(studio.captures.streamOf(id)).toBeNull();
});

test('a reconnected slot keeps all that was arranged, and so do its duplicate and its copy in another scene', async () => {
  // The twin names `slot` as its media owner, so both layers show one capture and are connected
  // together.
  const studio = openStudio({ screenShares: [SLOT, { ...SLOT, id: 'twin', mediaOwnerId: 'slot', x: 400 }] });
  const first = studio.store.getState().activeScene;
  studio.layers.duplicateScene(first);
  expect(studio.store.getState().activeScene).not.toBe(first);
  studio.relink.beginRelink({ kind: 'screen', slotId: 'slot' });
  // The copied scene is active, so the window is chosen there. The expectations below look at the
  // first scene, which must have been filled as well.
  await studio.pick(WINDOW);
  studio.layers.setActiveScene(first);
  // The crop survives because the window takes the place of the one the layer waited for. Only a
  // relink with `replace` resets it.
  const found = { desktopSourceId: WINDOW, desktopSourceName: 'Clock', unresolved: undefined, crop: SLOT.crop };
  expect(studio.shares()).toMatchObject([
    { ...found, id: 'slot', name: 'Slides', x: 10, w: 300 },
    { ...found, id: 'twin', x: 400 },
  ]);
  expect(studio.captures.streamOf('twin')).toBe(studio.displays[0]?.stream);
  expect(studio.host.relinked).toHaveBeenCalledOnce();
});

test('another screen in a share’s place ends the old capture and resets the crop', async () => {
  const studio = openStudio({ screenShares: [SLOT] });
  studio.relink.beginRelink({ kind: 'screen', slotId: 'slot' });
  await studio.pick(WINDOW);
  studio.relink.beginRelink({ kind: 'screen', slotId: 'slot', replace: true });
  await studio.pick(SCREEN);
  // The place stays, but the crop and the name belonged to the former screen. No other share has a
  // number yet, so the new name gets 1.
  expect(studio.shares()).toMatchObject([{ x: 10, name: 'Screen Share 1', crop: undefined, desktopSourceId: SCREEN }]);
  // After the replacement, no layer uses the window's capture, so it is stopped.
  expect(studio.displays.map(({ stop }) => stop.mock.calls.length)).toEqual([1, 0]);
});

test('if a layer gets no capture, nothing is reported, and the next share is a new one', async () => {
  const studio = openStudio({ screenShares: [SLOT] });
  studio.host.present = [SCREEN];
  studio.relink.beginRelink({ kind: 'screen', slotId: 'slot' });
  await studio.pick(WINDOW);
  expect(studio.notice()).toBe('Screen sharing could not start');
  // The failed attempt must have given up the relink. Otherwise this screen would go into the
  // waiting slot instead of a layer of its own.
  await studio.pick(SCREEN);
  expect(studio.shares()).toMatchObject([SLOT, { desktopSourceId: SCREEN }]);
  expect(studio.host.relinked).not.toHaveBeenCalled();
});

test.each([
  [true, false, 'Computer sound is unavailable'],
  [true, true, undefined],
  [false, false, undefined],
])('sound wanted: %s, there: %s', async (sound, hasAudio, notice) => {
  const studio = openStudio();
  studio.updateScreenShareOptions({ sound });
  await studio.pick(SCREEN);
  // The simulated stream has no audio track, so the test sets the result itself before the check
  // at 7000 ms. Without sound wanted, that check is not even scheduled.
  studio.store.update((state) => ({
    ...state,
    screenShares: studio.shares().map((share) => ({ ...share, hasAudio })),
  }));
  await vi.advanceTimersByTimeAsync(7000);
  expect(studio.notice()).toBe(notice);
});

test('the Studio’s own layers are found in the picture of a second display', () => {
  const display = { x: 1920, y: 0, width: 1920, height: 1080 };
  const content = { x: 1820, y: 100, width: 1000, height: 800 };
  // The content is 1000 wide on the desktop and 500 in the page, so each page pixel covers two.
  // The picture shows the display at half size, so widths come out unchanged: 100 * 2 / 2 = 100.
  const layers = [20, 300, -900].map((left) => ({ left, top: 10.5, width: 100, height: 50 }));
  // The first layer starts at 1820 + 40 = 1860, which is 60 left of the display, so it runs from
  // -30 to 70 and is cut at 0. Vertically it covers (100 + 21) / 2 = 60.5 to 110.5, rounded
  // outwards to 60 and 111, hence a height of 51. The third layer lies wholly outside and is left
  // out.
  expect(mapMirroredRegions(layers, { display, content }, { innerWidth: 500 }, 960, 540)).toEqual([
    { x: 0, y: 60, w: 70, h: 51 },
    { x: 250, y: 60, w: 100, h: 51 },
  ]);
});

test('changed bands are drawn in their place however the bytes are split, and a broken stream does not count as a closed window', async () => {
  const read = async (words: number[]) => {
    const bytes = new Uint8Array(Uint32Array.from(words).buffer);
    const start = (controller: ReadableByteStreamController) => {
      // Five bytes never match a whole word, so heads and pixels are split between pieces.
      // `slice()` copies each piece, since a byte stream takes over the buffer that it is given.
      // With a view of the shared buffer, the second `enqueue()` would fail.
      for (let at = 0; at < bytes.length; at += 5) controller.enqueue(bytes.slice(at, at + 5));
      controller.close();
    };
    const pictures: number[][] = [];
    // Each picture is copied at once, because the reader draws the next bands into the same array.
    for await (const { pixels } of readPictures(new ReadableStream({ type: 'bytes', start })))
      pictures.push([...pixels]);
    return pictures;
  };
  // A full band and the message that completes it, then a band of one column and two rows at x =
  // 1. Its pixels go to 0 * 2 + 1 = 1 and 1 * 2 + 1 = 3, which turns 1, 2, 3, 4 into 1, 8, 3, 9.
  const two = [
    [2, 2, 0, 0, 2, 2, 1, 2, 3, 4],
    [2, 2, 0, 0, 0, 0],
    [2, 2, 1, 0, 1, 2, 8, 9],
    [2, 2, 0, 0, 0, 0],
  ].flat();
  // The message of six zeros has no width and ends the reading normally. The same bytes without it
  // are a failure.
  expect(await read([...two, 0, 0, 0, 0, 0, 0])).toEqual([
    [1, 2, 3, 4],
    [1, 8, 3, 9],
  ]);
  await expect(read(two)).rejects.toThrow('The capture helper has ended.');
});

test('a stopped share is opened again once, behind its last picture, but not on an overloaded computer', async () => {
  const { pick, computer, displays, setTrack, log, take, layers, shares, settle } = openStudio();
  await pick(WINDOW);
  const told = () => log.filter((line) => line.startsWith('[source-health]'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(told()).toEqual([]);

  // From now on the newest picture no longer gets younger, as if the window had stopped
  // delivering.
  const stoodStillAt = performance.now();
  computer.arrivedAtMs = () => stoodStillAt;
  computer.isSaturated = true;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(displays).toHaveLength(1);
  // The picture has stood still for 20 seconds, so the repair needs only the next checks once the
  // load is gone.
  computer.isSaturated = false;
  await vi.advanceTimersByTimeAsync(2000);
  expect([displays.length, displays[0]?.stop.mock.calls.length]).toEqual([2, 1]);
  // The layer continues with the new capture, so its last picture can stay until the first new
  // one.
  expect(setTrack.mock.lastCall?.[2]).toEqual({ isContinued: true });

  await vi.advanceTimersByTimeAsync(60_000);
  expect(displays).toHaveLength(2);
  // One repair is allowed, and the new capture counts as repaired from the start. The limit below
  // makes sure that the log does not repeat the same state at every check.
  expect(told().at(-1)).toContain('restartSkipped reason=budget-used');
  expect(told().length).toBeLessThan(8);

  // Vero still shows it, so the same capture returns.
  await take();
  layers.removeScreenShareSource(shares()[0]?.id ?? '');
  await settle();
  // Sharing it again allows another repair. The picture is still frozen, so the third display
  // follows shortly.
  await pick(WINDOW);
  await vi.advanceTimersByTimeAsync(2000);
  expect(displays).toHaveLength(3);
});

test('a screen can be shared while another share is being repaired', async () => {
  // The wait below is longer than the seven seconds of the sound check. With sound wanted, its
  // notice would appear and hide what this test asks.
  const { pick, computer, displays, holdCaptures, notice, shares, settle } = openStudio({ screenShareSound: false });
  await pick(WINDOW);
  computer.arrivedAtMs = () => 0;
  const letThrough = holdCaptures();
  await vi.advanceTimersByTimeAsync(8000);
  // The repair has been requested but does not answer. It must not keep the operator from opening
  // the picker.
  expect(displays).toHaveLength(2);
  await pick(SCREEN);
  expect([notice(), shares().length]).toEqual([undefined, 1]);
  letThrough();
  await settle();
  expect(shares().map(({ desktopSourceId }) => desktopSourceId)).toEqual([WINDOW, SCREEN]);
  // The repair replaces the first display, and both later captures go on.
  expect(displays.map(({ stop }) => stop.mock.calls.length)).toEqual([1, 0, 0]);
});

test('on air, the log lists the layers of Vero and the slowest share once a minute', async () => {
  const { pick, take, store, log } = openStudio();
  await pick(WINDOW);
  const [share] = store.getState().screenShares;
  const id = share?.id ?? '';
  // The copy has the share as its media owner, so the two screen layers use one capture. With the
  // camera there are three instances but two sources.
  store.update((state) => ({
    ...state,
    isVero: true,
    screenShares: [...state.screenShares, { ...SLOT, ...share, id: 'copy', mediaOwnerId: id }],
    cameraSources: [{ id: 'cam', name: 'Camera', deviceId: 'usb', visible: true, x: 0, y: 0, w: 320, h: 180 }],
  }));
  await take();
  const told = () => log.filter((line) => /^\[(capture-agg|program-)/.test(line));
  await vi.advanceTimersByTimeAsync(61_000);
  // One line for the captures, one census and three layers. The camera has no measured frame rate,
  // so it is the one listed without telemetry.
  expect(told()).toEqual([
    expect.stringMatching(`^\\[capture-agg\\] sources=1 .* worstAgeSourceId=${id} stalledSourceIds=\\[\\]$`),
    expect.stringMatching(
      /InstancesTotal=3 .*UnderlyingSourcesTotal=2 .*breakdown=screen:2,camera:1,.* missingTelemetrySourceIds=\[cam\]$/,
    ),
    ...[id, 'copy', 'cam'].map((layer) => expect.stringContaining(`[program-instance] renderInstanceId=${layer} `)),
  ]);
  // The layers are logged only once.
  await vi.advanceTimersByTimeAsync(60_000);
  // The second minute adds a capture line and a census to the first five.
  expect(told()).toHaveLength(7);
});
