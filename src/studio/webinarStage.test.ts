/*
 * These tests run the webinar stage against a real canvas, store and guest production, and check
 * which layers the audience sees, where they lie and in what order they are stacked. openStage
 * builds the whole setup and returns the actions of the canvas, the guests and the stage side by
 * side, and they work on one shared store. A test brings people in, presses something, lets fake
 * time pass and then compares text lines such as "desk 960x540 0,0". Layout that depends on timers
 * or promises has settled only after a call of pass, so a check directly after an action also
 * states that its effect is immediate.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../store';
import { withCapture } from './capture/screens/screenSlots';
import { type CameraSource, isLayerSeen, type MediaSource, orderedLayerIds, type ScreenSource } from './composition';
import { createTestProduction } from './guests/production.fixture';
import { withWayFor } from './media/clips/clipRecords';
import { loadWebinarStage, saveWebinarStage } from './persistence/webinarStage';
import { type RelayRecord, withFields } from './remote';
import type { StudioState } from './runtime';
import { createCanvas, createCanvasPreviews, type SetAside } from './scenes';
import { withSystem } from './systems';
import { createWebinarSettings } from './webinar/settings';
import { createStage } from './webinar/stage/createStage';

// Time stands still until a test moves it, so waits of a minute cost nothing and limits such as
// ten seconds can be checked from both sides.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The async form also lets promises settle between timers, which the guest actions need. The
 * default of 10 ms is far below the limits of seconds that some tests measure.
 */
const pass = (ms = 10) => vi.advanceTimersByTimeAsync(ms);
/**
 * Id, name and device id are the same word, so a test can use "desk" for all three. The box fills
 * the canvas of 960x540.
 */
const camera = (id: string, visible = true): CameraSource => ({
  id,
  name: id,
  deviceId: id,
  x: 0,
  y: 0,
  w: 960,
  h: 540,
  visible,
  enabled: true,
});
/**
 * This box does not fill the canvas. Tests that need a picture over the whole canvas replace x, y,
 * w and h.
 */
const share = (id: string): ScreenSource => ({ id, name: id, x: 9, y: 9, w: 640, h: 360, visible: true });
const film = { ...share('film'), x: 0, y: 0, w: 960, h: 540, kind: 'video', filePath: 'film.mp4' } as MediaSource;
/**
 * These two fields together make an approved person a speaker. With the role "attendee" the same
 * person is in the audience and has no tile of their own.
 */
const onStage = { admissionStatus: 'approved', webinarRole: 'speaker' } as const;
/**
 * This is the picture size that a relay reports once video arrives. It is 16:9 like the canvas, so
 * a tile keeps its full width.
 */
const CAMERA = { videoWidth: 1280, videoHeight: 720 };

type Layer = Parameters<typeof isLayerSeen>[0] & { name: string; x: number; y: number; w: number; h: number };
/**
 * Sizes and places are rounded because the layout gives fractions. The name comes first, so that
 * names() can cut it off at the first space.
 */
const describe = ({ name, x, y, w, h }: Layer) =>
  `${name} ${[w, h].map(Math.round).join('x')} ${Math.round(x)},${Math.round(y)}`;

/**
 * An in-memory storage that gives null for an unknown key, as browser storage does. The map itself
 * is returned too, so a test can read what was written, and set is bound because it needs its map
 * as "this".
 */
const createStorage = () => {
  const kept = new Map<string, string>();
  return { kept, getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) };
};
/**
 * What exists before the stage opens. A missing or null setAside means a fresh webinar with one
 * camera, and a shared storage lets a second stage open with the settings of the first.
 */
type Before = { setAside?: SetAside | null; guests?: string[]; storage?: ReturnType<typeof createStorage> };

/**
 * A webinar on the canvas, with the host's camera and the guests who are already there. This test is not in an area,
 * because it uses the insides of several.
 */
const openStage = async ({ setAside, guests = [], storage = createStorage() }: Before = {}) => {
  const studio = createTestProduction();
  const { store, world } = studio;
  // These people are in the production before the stage is created, as after a restart. Those who
  // arrive later go through come or arrive instead.
  world.contributions = guests.map((id) => ({ id, label: id, status: 'vero', ...onStage }));
  // A bare EventTarget is enough for code that listens to page events, and the previews and the
  // stage get the same one.
  const page = new EventTarget() as Window;
  // The saved arrangement has to be in the store before the switch to the webinar below. The
  // default camera is patched in after that switch, and only if nothing was saved, so it cannot
  // mix with restored cameras.
  if (setAside) patch(store, { setAside });
  store.update((state) => withSystem(state, 'varbinar'));
  if (!setAside) patch(store, { cameraSources: [camera('desk')] });
  const canvas = createCanvas({
    store,
    previews: createCanvasPreviews(page),
    addLog: () => {},
    captures: { streamOf: () => null, share: () => true },
  });
  // The restart test saves its stage for a user with this same id.
  const settings = createWebinarSettings(storage, 'ines');
  /** Films whose names begin with "over" show their last frame. */
  const clearWay = (id: string) => store.update(withWayFor(id, ({ name }) => name.startsWith('over')));
  // The room counts as closed while the Master channel is muted. If there is no such channel, it
  // is open.
  const isRoomClosed = () => store.getState().channels.Master?.muted === true;
  const stage = createStage({ store, settings, canvas, captured: createStore({}), clearWay, isRoomClosed, page });

  // Lists what is seen by kind: screens, then cameras, then guests. This is not the stacking
  // order, so tests about front and back use orderedLayerIds instead.
  const picture = () => {
    const { cameraSources, remoteSources, screenShares } = store.getState();
    return [...screenShares, ...cameraSources, ...remoteSources].filter(isLayerSeen).map(describe);
  };
  /** Every state of the picture that the audience could have seen. */
  const pictures: string[][] = [];
  // Adds an entry only if the picture differs from the last one. An empty picture counts as well,
  // because joining it gives an empty string and not undefined.
  const note = () => {
    if (pictures.at(-1)?.join() !== picture().join()) pictures.push(picture());
  };
  // The microtask runs after the current synchronous work, so several updates in one go are noted
  // as one picture. Noting inside the subscriber would record half-finished steps that no audience
  // could see.
  store.subscribe(() => queueMicrotask(note));
  // Changes what the relay of a person reports. For an id without a relay nothing happens and no
  // error is raised, so the person has to have arrived first. The screen of "ana" is a relay of
  // its own, "ana:share".
  const change = (id: string, fields: Partial<RelayRecord>) =>
    store.update((state) => ({
      ...state,
      relays: state.relays.map((relay) => (relay.id === `production:${id}` ? withFields(relay, fields) : relay)),
    }));
  // The production exists before the stage does, so this link can be made only now.
  studio.world.showScreens = stage.showScreens;
  await pass();
  return {
    ...studio,
    canvas,
    settings,
    change,
    picture,
    pictures,
    ...stage.actions,
    onStage: stage.onStage,
    choices: stage.choices,
    keepFirstCamera: stage.keepFirstCamera,
    choose: (look: Parameters<typeof stage.actions.showLook>[0]) => stage.actions.showLook(look, false),
    // Brings people in one after the other, and each has arrived before their picture size is
    // reported. The wait in between matters, because change has no effect while the relay is
    // missing.
    come: async (...ids: string[]) => {
      for (const id of ids) {
        studio.arrive(id, onStage);
        await pass();
        change(id, CAMERA);
      }
      await pass();
    },
    // The person goes from the list of contributions first and then loses their slot, so the list
    // no longer names them when the slot is revoked.
    leave: async (id: string) => {
      world.contributions = world.contributions.filter((one) => one.id !== id);
      await studio.guests.actions.revokeRemoteCameraSlot(`production:${id}`);
      // For a moment, lists may still have them.
      await pass(3001);
    },
  };
};
/**
 * Takes the first word of each line. A name with a space is cut, so "Camera 1 960x540 0,0" gives
 * "Camera".
 */
const names = (picture: readonly string[]) => picture.map((line) => line.split(' ')[0]);

// The list is compared in full, so a single moment in which somebody is visible without their tile
// would add an entry and fail. With three people, the upper tile is centred: 254 on the left, 452
// wide and 254 on the right make 960.
test('new people get their place before they are visible', async () => {
  const { come, leave, pictures } = await openStage();
  await come('ana', 'ben');
  await leave('ana');
  const withBen = ['desk 465x262 12,139', 'ben 465x262 484,139'];
  expect(pictures).toEqual([
    ['desk 960x540 0,0'],
    ['desk 465x262 12,139', 'ana 465x262 484,139'],
    ['desk 452x255 254,12', 'ana 452x255 24,274', 'ben 452x255 484,274'],
    withBen,
  ]);
});

test('while the operator drags something, new layers stay hidden until they have a tile', async () => {
  const { store, canvas, picture } = await openStage();
  patch(store, { cameraSources: [] });
  // The same symbol has to end the drag that it began. The dragged layer is a text, so neither of
  // the new layers is the one in the operator's hand.
  const hand = Symbol('hand');
  canvas.transforms.begin(hand, 'text:title');
  canvas.actions.addCameraSource({ deviceId: 'desk', deviceLabel: 'Desk' });
  canvas.actions.addScreenShareSource({ id: 'slides' });
  expect(picture()).toEqual([]);
  // Letting go is what gives the waiting layers their tiles, and the picture is checked after the
  // wait.
  canvas.transforms.end(hand);
  await pass();
  expect(picture()).toHaveLength(2);
});

test('a moved tile stays in its place until somebody comes or goes, and the state does not change by itself', async () => {
  const { come, change, canvas, picture, store, world, setTalking } = await openStage();
  await come('ana', 'ben');
  canvas.actions.updateRemoteSourceBox('remote:production:ana', { x: 3, y: 4 });
  await pass(1000);
  const before = store.getState();
  setTalking('production:ben');
  // 640x358 is almost 16:9 (1.788 against 1.778), so such a small change of shape must not push
  // ana back from 3,4.
  change('ben', { videoWidth: 640, videoHeight: 358 });
  expect(picture()).toContain('ana 452x255 3,4');
  // A phone is turned: nobody else has to move.
  change('ben', { videoWidth: 720, videoHeight: 1280 });
  // The upright picture keeps the tile's height of 255, and its width becomes 255 x 720 / 1280,
  // about 143. It stands in the middle of the old tile, which is 452 wide and begins at 484.
  expect(picture()).toEqual(['desk 452x255 254,12', 'ana 452x255 3,4', 'ben 143x255 638,274']);
  change('ben', CAMERA);
  await pass(1000);
  const settled = store.getState();
  // toBe compares the arrays themselves. Writing equal values into a new array would fail here,
  // and would also wake everything that listens to the store.
  expect(settled.cameraSources).toBe(before.cameraSources);
  world.changed('people');
  setTalking('production:ana');
  setTalking(null);
  await pass(60_000);
  expect(store.getState().remoteSources).toBe(settled.remoteSources);

  // A fourth person makes a new arrangement necessary, so the place that was set by hand is given
  // up.
  await come('eva');
  expect(picture()).toContain('ana 452x255 484,12');
  // Undo does not move anybody to a place that somebody else has now.
  const withEva = picture();
  canvas.actions.undoCanvas();
  expect(picture()).toEqual(withEva);
});

test('each scene keeps its own arrangement', async () => {
  const { come, canvas, picture, store } = await openStage();
  await come('ana');
  const { createScene, duplicateScene, setActiveScene, updateRemoteSourceBox } = canvas.actions;
  updateRemoteSourceBox('remote:production:ana', { x: 3, y: 4 });
  const arranged = picture();
  // The first scene takes over what is on the canvas. A later one starts without the host's
  // camera, which is why ana fills the whole canvas in "Break".
  createScene('Talk');
  const talk = store.getState().activeScene;
  duplicateScene(talk);
  expect(picture()).toEqual(arranged);
  createScene('Break');
  expect(picture()).toEqual(['ana 960x540 0,0']);
  setActiveScene(talk);
  expect(picture()).toEqual(arranged);
});

test('who has left and come back has their tile in the other scenes, too', async () => {
  const { come, leave, canvas, picture, store } = await openStage();
  const { createScene, duplicateScene, setActiveScene } = canvas.actions;
  await come('ana', 'ben');
  const arranged = picture();
  createScene('Talk');
  const talk = store.getState().activeScene;
  duplicateScene(talk);
  // A duplicate is added at the end of the list of scenes.
  const questions = store.getState().scenes.at(-1)?.id ?? '';
  await leave('ana');
  await come('ana');
  setActiveScene(questions);
  await pass();
  // Only the order of the lines may differ, because somebody who comes back can be at another
  // position in the list. Each line holds size and place, so a changed tile still fails.
  expect(picture().toSorted()).toEqual(arranged.toSorted());
});

test('people of the same size keep their order, and the person who talks is large', async () => {
  const { come, choose, settings, setTalking, picture, onStage: summary, toggleMainSpeaker } = await openStage();
  await come('ana', 'ben', 'eva');
  // Gives the names of the widest tiles, in the order of the picture and not in the order of
  // talking. If all tiles have the same width, everybody is large.
  const large = () => {
    const widths = picture().map((line) => Number(line.match(/ (\d+)x/)?.[1]));
    return names(picture()).filter((_name, index) => widths[index] === Math.max(...widths));
  };
  // Null means that nobody talks. The results below show that the last talker then stays large, so
  // a pause does not change the picture.
  const talkers = ['production:ana', 'production:ben', 'production:ana', 'host', null];
  const whileTalking = () =>
    talkers.map((id) => {
      setTalking(id);
      return large().join();
    });
  choose('gallery');
  // The five results while talking have to be the same text, and the full picture with its sizes
  // is a second one. A third entry would mean that talking has changed who is large.
  expect(new Set([...whileTalking(), picture().join()]).size).toBe(2);
  choose('side-by-side');
  // The last two talkers share the large places. After the gallery round these are the host and
  // ana, so ana gives "desk,ana", ben replaces the host, and the host later replaces ben.
  expect(whileTalking()).toEqual(['desk,ana', 'ana,ben', 'ana,ben', 'desk,ana', 'desk,ana']);
  choose('speaker');
  expect(whileTalking()).toEqual(['ana', 'ben', 'ana', 'desk', 'desk']);
  // People in the audience who ask questions have no tile.
  for (const id of ['production:ana', 'first question', 'second question']) setTalking(id);
  expect(large()).toEqual(['ana']);
  // A chosen main speaker takes precedence over whoever talks. Pressing again for the same person
  // gives the place back to the talkers.
  toggleMainSpeaker('production:eva');
  expect([...whileTalking(), summary.getState().mainSpeakerName]).toEqual([...talkers.map(() => 'eva'), 'eva']);
  toggleMainSpeaker('production:eva');
  settings.toggleStage('autoFollowSpeaker');
  expect(whileTalking()).toEqual(talkers.map(() => 'desk,ana,ben,eva'));
});

test('if the host is off, no other camera and no layout brings them back', async () => {
  const { store, canvas, picture, settings, choose } = await openStage();
  const { toggleCamera } = canvas.actions;
  patch(store, { cameraSources: [camera('desk'), camera('side')], screenShares: [share('slides')] });
  // Both cameras are marked visible, but the host gets one tile beside the slides, and the first
  // camera has it.
  expect(names(picture())).toEqual(['slides', 'desk']);
  toggleCamera('desk');
  expect(names(picture())).toEqual(['slides']);
  toggleCamera('side');
  expect(names(picture())).toEqual(['slides', 'side']);
  settings.setShareView('screen-only');
  toggleCamera('side');
  toggleCamera('side');
  // They are on, and have no tile.
  expect([names(picture()), store.getState().cameraSources.map(({ visible }) => visible)]).toEqual([
    ['slides'],
    [false, true],
  ]);
  choose('gallery');
  expect(picture()).toEqual(['side 960x540 0,0']);
  await pass(1000);
  toggleCamera('side');
  await pass(1000);
  // Undo must not switch on a camera that the host has turned off, so the picture stays empty.
  canvas.actions.undoCanvas();
  expect(picture()).toEqual([]);
});

test('a host who has stopped their camera stays off in all scenes, and comes back where they were seen', async () => {
  const { store, canvas, picture, toggleOwnCamera } = await openStage();
  const { createScene, duplicateScene, setActiveScene, toggleCamera } = canvas.actions;
  createScene('Talk');
  const talk = store.getState().activeScene;
  duplicateScene(talk);
  duplicateScene(talk);
  // The first scene is left out because its id is already in talk. The empty defaults are there
  // for the types.
  const [, questions = '', film = ''] = store.getState().scenes.map(({ id }) => id);
  // Opens the three scenes in turn and therefore leaves "film" active. The test chooses a scene
  // again before the next press.
  const seenIn = () =>
    [talk, questions, film].map((id) => {
      setActiveScene(id);
      return names(picture()).join();
    });
  setActiveScene(film);
  toggleCamera('desk');
  expect(seenIn()).toEqual(['desk', 'desk', '']);
  setActiveScene(talk);
  toggleOwnCamera();
  expect(seenIn()).toEqual(['', '', '']);
  setActiveScene(questions);
  toggleOwnCamera();
  // The camera was already hidden in "film" before the host stopped it, so coming back must not
  // show it there.
  expect(seenIn()).toEqual(['desk', 'desk', '']);
});

test('a host who has changed cameras while they were stopped comes back with the new one', async () => {
  const { store, canvas, picture, toggleOwnCamera } = await openStage();
  patch(store, { cameraSources: [camera('desk'), camera('side', false)] });
  // Reads the visible flags and not the picture, so a camera that is on without having a tile
  // would be noticed.
  const eyes = () => store.getState().cameraSources.flatMap(({ id, visible }) => (visible ? id : []));
  toggleOwnCamera();
  canvas.actions.toggleCamera('side');
  toggleOwnCamera();
  // Turning on "side" has ended the stop, so this press stops the host again. The next one brings
  // back the camera that was on last, and not "desk".
  expect(eyes()).toEqual([]);
  toggleOwnCamera();
  expect([eyes(), names(picture())]).toEqual([['side'], ['side']]);
});

test('slides are seen when their scene opens or they are shown again, whatever was chosen for the people', async () => {
  const { store, canvas, come, choose, picture, toggleGallery } = await openStage();
  const { createScene, setActiveScene, toggleScreenShareVisibility } = canvas.actions;
  createScene('Talk');
  const talk = store.getState().activeScene;
  createScene('Slides');
  const slides = store.getState().activeScene;
  patch(store, { screenShares: [share('slides')] });
  await come('ana');
  // Both ways of showing just the people put the slides aside, and leaving the scene and opening
  // it again has to undo either.
  for (const press of [() => choose('gallery'), toggleGallery]) {
    press();
    expect(names(picture())).toEqual(['ana']);
    setActiveScene(talk);
    setActiveScene(slides);
    expect(names(picture())).toEqual(['slides']);
  }
  toggleScreenShareVisibility('slides');
  choose('speaker');
  toggleScreenShareVisibility('slides');
  expect(names(picture())).toEqual(['slides']);
});

test('slides that were put aside stay there when the first scene is added and the last one is deleted', async () => {
  const { store, canvas, come, choose, picture } = await openStage();
  const { createScene, deleteScene } = canvas.actions;
  patch(store, { screenShares: [share('letters')] });
  await come('ana');
  choose('speaker');
  const seen = names(picture());
  createScene('Talk');
  expect(names(picture())).toEqual(seen);
  deleteScene(store.getState().activeScene);
  expect(names(picture())).toEqual(seen);
  // Without this check the test would also pass if the slides had been visible all along.
  expect(seen).not.toContain('letters');
});

test("a guest's screen that was put aside stays there in the other scenes, too", async () => {
  const { world, canvas, store, come, change, choose, picture } = await openStage();
  const { createScene, setActiveScene } = canvas.actions;
  createScene('Talk');
  const talk = store.getState().activeScene;
  createScene('Questions');
  await come('ana');
  const sharePreview = { whepPreviewUrl: 'https://media.test/ana', authorization: { token: 'token' } };
  world.contributions = world.contributions.map((one) => ({ ...one, sharing: true, sharePreview }) as typeof one);
  world.changed('people');
  await pass();
  change('ana:share', CAMERA);
  const questions = store.getState().activeScene;
  // Visits both scenes to prove that the screen is seen in each of them first. The loop ends in
  // "Questions", so the look is chosen there and checked in "Talk".
  for (const id of [talk, questions]) {
    setActiveScene(id);
    expect(picture().join()).toContain('screen');
  }
  choose('speaker');
  setActiveScene(talk);
  expect(picture().join()).not.toContain('screen');
});

test('a screen that the host allows is seen, although "All cameras" is on', async () => {
  const { world, come, change, toggleGallery, picture } = await openStage();
  await come('ana');
  toggleGallery();
  // Changes all contributions, announces it and waits. Replacing the list alone does not tell the
  // production that something is new.
  const tell = async (fields: object) => {
    world.contributions = world.contributions.map((one) => ({ ...one, ...fields }));
    world.changed('people');
    await pass();
  };
  await tell({ shareRequestedAt: new Date().toISOString() });
  // The order counts: the request has to be there before it can be approved, and the screen starts
  // after the approval.
  world.answer({ action: 'approve', ids: ['share:production:ana'] });
  const sharePreview = { whepPreviewUrl: 'https://media.test/ana', authorization: { token: 'token' } };
  await tell({ sharing: true, sharePreview });
  change('ana:share', CAMERA);
  expect(picture().join()).toContain('screen');
});

test.each(['picture', 'film'])('a scene with only a %s shows it, although somebody is on stage', async (kind) => {
  const { store, canvas, come } = await openStage();
  const { createScene, setActiveScene } = canvas.actions;
  const layer = { ...share('shown'), x: 0, y: 0, w: 960, h: 540 };
  createScene('Talk');
  const talk = store.getState().activeScene;
  createScene('Shown');
  const shown = store.getState().activeScene;
  if (kind === 'picture') patch(store, { imageLayers: [{ ...layer, url: 'slide.png' }] });
  else patch(store, { mediaSources: [{ ...layer, kind: 'video', filePath: 'film.mp4' } as MediaSource] });
  setActiveScene(talk);
  await come('ana');
  setActiveScene(shown);
  const stack = () => orderedLayerIds(store.getState());
  // The ids run from the back to the front. Ana came while another scene was open, and is placed
  // behind the picture that this scene was made for.
  expect(stack()).toEqual(['remote:production:ana', 'shown']);
  // Others who come on stage meanwhile do not hide it, either.
  await come('ben');
  expect(stack().at(-1)).toBe('shown');
});

test('a scene that opens with only a picture shows it, although somebody in the audience shares a screen', async () => {
  const { store, canvas, arrive, change, world } = await openStage();
  const { createScene, setActiveScene } = canvas.actions;
  patch(store, { cameraSources: [] });
  createScene('Talk');
  const talk = store.getState().activeScene;
  createScene('Break');
  const breakId = store.getState().activeScene;
  patch(store, { imageLayers: [{ ...share('break'), x: 0, y: 0, w: 960, h: 540, url: 'break.png' }] });
  setActiveScene(talk);
  // An approved attendee has no camera tile, but a shared screen is a layer of its own and could
  // cover the picture.
  arrive('ana', { admissionStatus: 'approved', webinarRole: 'attendee' });
  const sharePreview = { whepPreviewUrl: 'https://media.test/ana', authorization: { token: 'token' } };
  world.contributions = world.contributions.map((one) => ({ ...one, sharing: true, sharePreview }) as typeof one);
  world.changed('people');
  await pass();
  change('ana:share', CAMERA);
  setActiveScene(breakId);
  await pass();
  expect(orderedLayerIds(store.getState())).toEqual(['remote:production:ana:share', 'break']);
});

// The columns are the title, the film's name, whether the session is closed, and whether the film
// is still seen at the end. Names that begin with "over" are the ones that clearWay hides.
test.each([
  ['makes way for somebody who is called on stage after its end', 'over', false, false],
  ['stays in front of somebody who is called on stage while it plays', 'film', false, true],
  ['stays in front of somebody who comes in a closed session', 'over', true, true],
])('the film of a scene %s', async (_how, name, isClosed, isVisible) => {
  const { store, canvas, come } = await openStage();
  const { createScene, setActiveScene } = canvas.actions;
  patch(store, { cameraSources: [] });
  createScene('Talk');
  const talk = store.getState().activeScene;
  createScene('Film');
  const filmId = store.getState().activeScene;
  patch(store, { mediaSources: [{ ...film, name }] });
  setActiveScene(talk);
  await come('ana');
  setActiveScene(filmId);
  await pass();
  const isFilmSeen = () => store.getState().mediaSources.map(({ visible }) => visible);
  // Ana is already on stage here, and even the film that is over is seen. Opening the scene does
  // not clear it away, but a person who comes later can.
  expect(isFilmSeen()).toEqual([true]);
  patch(store, { channels: { Master: { gain: 75, muted: isClosed } } });
  await come('ben');
  expect(isFilmSeen()).toEqual([isVisible]);
});

test('a scene with a background shows people whom it has never seen in front of it', async () => {
  const { store, canvas, come, leave } = await openStage();
  const { createScene, setActiveScene } = canvas.actions;
  createScene('Talk');
  const talk = store.getState().activeScene;
  await come('ana');
  createScene('Panel');
  const panel = store.getState().activeScene;
  const imageLayers = [{ ...share('background'), x: 0, y: 0, w: 960, h: 540, url: 'stage.png' }];
  // This order puts the picture behind ana, which marks it as a background. Ben is not in the
  // order and has to follow the same rule although ana is gone.
  patch(store, { imageLayers, layerOrder: ['background', 'remote:production:ana'] });
  setActiveScene(talk);
  await leave('ana');
  await come('ben');
  setActiveScene(panel);
  expect(orderedLayerIds(store.getState())).toEqual(['background', 'remote:production:ben']);
});

test('another camera of the host takes the place of the first one, and nobody else moves', async () => {
  const { store, come, canvas, picture } = await openStage();
  const { updateRemoteSourceBox, updateCameraBoxById, toggleCamera } = canvas.actions;
  patch(store, { cameraSources: [camera('desk'), camera('side', false)] });
  await come('ana');
  updateRemoteSourceBox('remote:production:ana', { x: 3, y: 4 });
  updateCameraBoxById('desk', { x: 600, y: 300, w: 320, h: 180 });
  toggleCamera('side');
  // "side" takes over the exact box of "desk", and ana keeps 3,4, so no new arrangement was made.
  expect(picture()).toEqual(['side 320x180 600,300', 'ana 465x262 3,4']);
});

test('a camera that the host adds after losing the first one is visible, and Ctrl+Z hides it', async () => {
  const { store, canvas, picture } = await openStage();
  canvas.actions.setCameraConnection('desk', { enabled: false });
  canvas.actions.addCameraSource({ deviceId: 'spare', deviceLabel: 'Spare' });
  await pass(1000);
  // The layer gets a numbered name and not the label of its device.
  expect(picture()).toEqual(['Camera 1 960x540 0,0']);
  canvas.actions.addCameraSource({ deviceId: 'third', deviceLabel: 'Third' });
  // The third camera stays hidden because "spare" is already on. A new camera is shown by itself
  // only while the host has none.
  expect(store.getState().cameraSources.map(({ visible }) => visible)).toEqual([false, true, false]);
  canvas.actions.removeCamera(store.getState().cameraSources[2]?.id ?? '');
  canvas.actions.undoCanvas();
  canvas.actions.undoCanvas();
  expect(picture()).toEqual([]);
});

test('Ctrl+Z takes back a title, and leaves on the camera that has opened with the webinar', async () => {
  const { store, canvas, picture, keepFirstCamera } = await openStage();
  patch(store, { cameraSources: [] });
  // Empties the undo history, so that the title is the first step that can be taken back.
  canvas.forgetSteps();
  canvas.actions.addTextSource({ content: 'Welcome' });
  await pass(1000);
  canvas.actions.addCameraSource({ deviceId: 'desk', deviceLabel: 'Desk' });
  // Takes the camera out of the undo history. Otherwise the first undo would remove it and leave
  // the title.
  keepFirstCamera();
  await pass(1000);
  const shown = picture();
  expect(shown).toHaveLength(1);
  canvas.actions.undoCanvas();
  expect([picture(), store.getState().textSources]).toEqual([shown, []]);
  // The array is filled from left to right, so undoCanvas runs before the picture is read. False
  // means that no step was left.
  expect([canvas.actions.undoCanvas(), picture()]).toEqual([false, shown]);
});

test('another screen in the place of the last one does not get its crop or name from Ctrl+Z', async () => {
  const { store, canvas } = await openStage();
  const crop = { x: 0.2, y: 0, w: 0.5, h: 1 };
  patch(store, { screenShares: [{ ...share('slides'), desktopSourceId: 'window:1', crop }] });
  await pass(1000);
  const [slides] = store.getState().screenShares;
  if (!slides) throw new Error('The screen is gone.');
  const other = { captureKind: 'screenShare', desktopSourceId: 'window:2' } as const;
  // The new screen keeps the id of the old one, so an undo step that goes by the id alone would
  // put the old crop on "Budget".
  store.update(withCapture([slides.id], other, { id: slides.id, name: 'Budget' }));
  await pass(1000);
  canvas.actions.undoCanvas();
  expect(store.getState().screenShares).toMatchObject([{ name: 'Budget', crop: undefined }]);
});

test('a weak network moves nobody, but after ten seconds without a picture a person loses their tile', async () => {
  const { come, change, pictures, picture, world } = await openStage();
  await come('ana');
  const before = pictures.length;
  // The video has to flow once before it stops, which makes this a lost picture and not one that
  // has yet to come.
  for (const videoFlowing of [true, false]) change('ana', { videoFlowing });
  await pass(9000);
  expect(pictures).toHaveLength(before);
  // 9000 and 1100 ms make 10.1 seconds, just past the limit.
  await pass(1100);
  expect(picture()).toEqual(['desk 960x540 0,0']);
  change('ana', { videoFlowing: true });
  expect(names(picture())).toEqual(['desk', 'ana']);
  // The picture is back before the connection reports it.
  change('ana', { videoFlowing: false });
  await pass(9000);
  // Eighteen seconds pass without a report of flowing video, but the last picture is only nine
  // seconds old at the end, so the tile stays.
  world.lastPictureAtMs = performance.now();
  await pass(9000);
  expect(names(picture())).toEqual(['desk', 'ana']);
  // Turning the camera off is a decision and not a weak network, so the tile goes at once.
  change('ana', { contributorVideoMuted: true, webClient: true, videoFlowing: false });
  expect(names(picture())).toEqual(['desk']);
});

test('a person whom a new page cannot reach loses their tile', async () => {
  const { arrive, change, picture } = await openStage();
  arrive('ben', { ...onStage, preview: { authorization: { scheme: 'Bearer', token: 'ben' } } });
  await pass();
  change('ben', CAMERA);
  // The size is taken away again, as for a relay that is known but delivers nothing. The same ten
  // seconds apply: the tile is there after 5 and gone after 10.1.
  change('ben', { videoWidth: undefined, videoHeight: undefined });
  await pass(5000);
  expect(names(picture())).toEqual(['desk', 'ben']);
  await pass(5100);
  expect(names(picture())).toEqual(['desk']);
});

test('after a restart everybody has their old place, in whatever order they come back', async () => {
  const storage = createStorage();
  const first = await openStage({ storage });
  await first.come('ana', 'ben');
  first.choose('speaker');
  first.setTalking('production:ben');
  first.canvas.actions.updateRemoteSourceBox('remote:production:ana', { x: 3, y: 4 });
  const page = storage as unknown as Storage;
  const user = { id: 'ines' } as StudioState['user'];
  saveWebinarStage(page, first.store.getState(), user);
  // The saved text must not carry the production along, because the guests come from the live list
  // after a restart.
  expect([...storage.kept.values()].join()).not.toContain('remoteProduction');

  // The guests are listed in the opposite order, so places that went by arrival would be swapped.
  // Nobody talks on this stage either, so ben's large tile has to come from what was saved.
  const next = await openStage({ storage, setAside: loadWebinarStage(page, user), guests: ['ben', 'ana'] });
  next.store.update((state) => ({
    ...state,
    cameraSources: state.cameraSources.map((one) => ({ ...one, enabled: true })),
  }));
  // Five seconds without video are below the limit of ten, so ana's tile is kept for her
  // meanwhile.
  next.change('ana', { subscribeStatus: 'connected', videoFlowing: false });
  await pass(5000);
  next.change('ana', { ...CAMERA, videoFlowing: true });
  await pass(60_000);
  // Looks at every picture since the opening and not just the last one, so a short wrong
  // arrangement on the way would fail too.
  expect(next.pictures.filter((picture) => picture.join() !== first.picture().join())).toEqual([]);
  expect(next.picture()).toEqual(first.picture());
});

test('shared screens are directly below the people, and the layers below them stay there', async () => {
  const { store, come } = await openStage();
  const image = { ...share('wall'), url: 'wall.png' };
  patch(store, { imageLayers: [image, { ...image, id: 'logo' }], layerOrder: ['wall', 'desk', 'logo'] });
  await come('ana');
  patch(store, { screenShares: [share('slides')] });
  const stack = () => orderedLayerIds(store.getState()).map((id) => id.replace('remote:production:', ''));
  // Ana is left out because her exact position is not fixed here. The next check asks only that
  // she is in front of the slides.
  expect(stack().filter((id) => id !== 'ana')).toEqual(['wall', 'slides', 'desk', 'logo']);
  expect(stack().indexOf('ana')).toBeGreaterThan(stack().indexOf('slides'));
});

test.each([
  {
    name: 'a screen while the camera is off',
    layers: { cameraSources: [camera('desk', false)], screenShares: [share('slides')], layerOrder: ['wall', 'desk'] },
    stack: ['wall', 'slides', 'desk'],
  },
  {
    name: 'a screen where there is only a picture',
    layers: { cameraSources: [], screenShares: [share('slides')] },
    stack: ['wall', 'slides'],
  },
  {
    name: 'a guest where there is only a picture',
    layers: { cameraSources: [] },
    guest: 'ana',
    stack: ['wall', 'ana'],
  },
  { name: 'a guest behind the break picture', layers: {}, guest: 'ana', stack: ['desk', 'ana', 'wall'] },
  {
    name: 'a guest behind a film that plays once',
    layers: { cameraSources: [], imageLayers: [], mediaSources: [film] },
    guest: 'ana',
    stack: ['ana', 'film'],
  },
])('$name is placed above the background', async ({ layers, guest, stack }) => {
  const { store, come } = await openStage();
  const wall = { ...share('wall'), x: 0, y: 0, w: 960, h: 540, url: 'wall.png' };
  // The layers of a row come last and can replace the wall, as the row with the film does by
  // emptying imageLayers.
  patch(store, { imageLayers: [wall], ...layers });
  if (guest) await come(guest);
  await pass();
  expect(orderedLayerIds(store.getState()).map((id) => id.replace('remote:production:', ''))).toEqual(stack);
});

test('the host stays behind the break picture when the camera is turned off and on', async () => {
  const { store, canvas } = await openStage();
  patch(store, { imageLayers: [{ ...share('break'), x: 0, y: 0, w: 960, h: 540, url: 'break.png' }] });
  // Off and on again must not count as a new camera, which could be placed in front of the
  // picture.
  for (const _press of ['off', 'on']) canvas.actions.toggleCamera('desk');
  expect(orderedLayerIds(store.getState())).toEqual(['desk', 'break']);
});

test("guests of the Studio are not on a webinar's stage until the host brings them there, and keep their place in the Studio", async () => {
  const { store, arrive, change, relay, guests, picture, take } = await openStage();
  store.update((state) => withSystem(state, 'studio'));
  arrive('dan');
  await pass();
  await guests.actions.setGuestAdmission('production:dan', 'approved');
  // Gives dan a place in the Studio that no layout would choose, so the last check can tell
  // whether the webinar has changed it.
  store.update((state) => ({
    ...state,
    remoteSources: state.remoteSources.map((layer) => ({ ...layer, x: 5, y: 6, visible: true })),
  }));
  take();
  await pass();
  expect(relay('dan')?.stage).toBe('program');
  change('dan', CAMERA);
  const atHome = () => store.getState().remoteSources.map(({ name, x, y }) => [name, Math.round(x), y]);

  store.update((state) => withSystem(state, 'varbinar'));
  take();
  await pass();
  // Being on program in the Studio does not carry over: without a role in the webinar, dan is
  // hidden even after a take.
  expect([names(picture()), relay('dan')?.stage]).toEqual([['desk'], 'hidden']);
  for (const [role, seen] of [
    ['speaker', ['desk', 'dan']],
    ['attendee', ['desk']],
  ] as const) {
    await guests.actions.setParticipantWebinar('production:dan', { role });
    await pass();
    expect(names(picture())).toEqual(seen);
  }
  store.update((state) => withSystem(state, 'studio'));
  await pass();
  expect(atHome()).toEqual([['dan', 5, 6]]);
});

test('a person in the audience is visible only while in the spotlight', async () => {
  const { arrive, come, leave, picture, toggleSpotlight, clearSpotlight, choices, store } = await openStage();
  await come('ben');
  for (const id of ['eva', 'ana']) arrive(id, { admissionStatus: 'approved', webinarRole: 'attendee' });
  await pass();
  expect(names(picture())).toEqual(['desk', 'ben']);
  toggleSpotlight('production:eva');
  await pass();
  expect(names(picture())).toEqual(['eva']);
  clearSpotlight();
  await pass();
  // The count shows that the layer of a person in the audience is removed and not just hidden.
  // Only ben's is left.
  expect([names(picture()), store.getState().remoteSources.length]).toEqual([['desk', 'ben'], 1]);
  toggleSpotlight('production:ana');
  await pass();
  await leave('ana');
  // Somebody who leaves is also taken out of the spotlight. Otherwise it would stay on with nobody
  // in it, and desk and ben would not come back.
  expect([names(picture()), choices.getState().spotlight]).toEqual([['desk', 'ben'], []]);
});

test('spotlight, "All cameras" and slides that were put aside end with their webinar', async () => {
  const { store, come, picture, toggleSpotlight, toggleGallery, choose } = await openStage();
  // Opens or closes the webinar in the store. If there is no production, the value is passed on as
  // it is.
  const room = (state: 'open' | 'closed') => {
    const production = store.getState().remoteProduction;
    patch(store, { remoteProduction: production && { ...production, webinar: { enabled: true, state } } });
  };
  room('open');
  toggleSpotlight('host');
  room('closed');
  // Ana comes after the end, and has a tile beside the host only if the spotlight is really off.
  await come('ana');
  expect(names(picture())).toEqual(['desk', 'ana']);

  patch(store, { screenShares: [share('slides')] });
  for (const press of [() => choose('gallery'), toggleGallery]) {
    room('open');
    press();
    room('closed');
    expect(names(picture())).toEqual(['slides', 'desk']);
  }

  // A broadcast goes on, and its viewers do not get to see what was put aside.
  room('open');
  choose('gallery');
  // While isVero is true, closing the room keeps the slides aside. They return when it becomes
  // false.
  patch(store, { isVero: true });
  room('closed');
  expect(names(picture())).toEqual(['desk', 'ana']);
  patch(store, { isVero: false });
  expect(names(picture())).toEqual(['slides', 'desk']);

  // A test recording changes nothing of what is prepared for the next webinar.
  choose('gallery');
  patch(store, { isRecordingLocal: true });
  patch(store, { isRecordingLocal: false });
  expect(names(picture())).toEqual(['desk', 'ana']);
});

test("the host's own phone is always on stage", async () => {
  const { arrive, change, picture } = await openStage();
  arrive('phone', { admissionStatus: 'approved', webinarRole: 'attendee', ownerDevice: true });
  await pass();
  change('phone', CAMERA);
  // The role is "attendee", which gives others no tile. The ownerDevice field outweighs it.
  expect(names(picture())).toEqual(['desk', 'phone']);
});

test('the gallery shows sixteen cameras per page, and an empty last page disappears', async () => {
  const { come, leave, picture, toggleGallery, setGalleryPage, choices, onStage: summary } = await openStage();
  // The padded numbers make the alphabetical order equal to the order of arrival. Unpadded,
  // "guest10" would sort before "guest2".
  await come(...Array.from({ length: 16 }, (_, index) => `guest${String(index).padStart(2, '0')}`));
  toggleGallery();
  // Sixteen guests and the host's desk make 17 cameras, so the second page holds one.
  expect([picture().length, summary.getState()]).toMatchObject([16, { openCameras: 17, galleryPages: 2 }]);
  // Pages count from 0, so this is the second one. When guest15 leaves, 16 cameras fit on one page
  // and the choice falls back to 0.
  setGalleryPage(1);
  expect(picture()).toEqual(['guest15 960x540 0,0']);
  await leave('guest15');
  expect([picture().length, choices.getState().gallery.page]).toEqual([16, 0]);
});
