/*
 * Saves both productions to a storage in memory and opens them again, to check what survives a
 * restart and what happens to broken records. Most of these tests lay some fields over a fresh
 * state from `production` and pass it through saving and openWorkspace. Further down, the storage
 * refuses long values to show how pictures are given up first. The last tests run
 * createWorkspaceSaving, mostly on fake timers, to check when it writes and what the operator is
 * told.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { normalizeVarNeloUser } from '../../features/auth/session/studioSession';
import { createStore } from '../../store';
import {
  cloneComposition,
  defaultTextStyle,
  emptyAspectLayouts,
  type MediaSource,
  type ScreenSource,
  turnComposition,
} from '../composition';
import type { StudioState } from '../runtime';
import { createDefaultStudioState, stateParts } from '../studioState';
import { withSystem } from '../systems';
import { encodeLayoutWithinBudget, storeLayout } from './layoutStorage';
import { openWorkspace } from './openWorkspace';
import { saveWorkspaceState, workspaceStorageKey } from './savedWorkspace';
import { saveWebinarStage } from './webinarStage';
import { createWorkspaceSaving } from './workspaceSaving';

const user = normalizeVarNeloUser({ _id: 'ada' });
/**
 * The webinar's record has this key with ":varbinar" behind it, so the tests can damage either
 * record directly.
 */
const key = workspaceStorageKey(user);
const box = { x: 10, y: 20, w: 300, h: 200 };
/**
 * The first x has more decimals than are saved, so that the rounding shows.
 */
const stroke = {
  id: 's',
  tool: 'draw' as const,
  color: '#fff',
  size: 4,
  points: [
    { x: 0.123456, y: 0.5 },
    { x: 1, y: 0 },
  ],
};

/**
 * `room` limits the length of a single value in characters, not the sum of all entries. By default
 * nothing is refused.
 */
const storageWith = (entries: Record<string, string> = {}, room = Infinity): Storage => {
  const kept = new Map(Object.entries(entries));
  return {
    // A Map gives undefined for a missing name, but keysAside compares with null and would take
    // undefined for a record.
    getItem: (name: string) => kept.get(name) ?? null,
    removeItem: (name: string) => kept.delete(name),
    setItem: (name: string, value: string) => {
      // Thrown before anything is kept, so the earlier value stays when a write is refused.
      if (value.length > room) throw new Error('The quota has been exceeded.');
      kept.set(name, value);
    },
  } as unknown as Storage;
};
/**
 * By default a record that was set aside is not moved on, and stays in this storage under its
 * other key.
 */
const open = (storage: Storage, setItemAside: (key: string) => void = () => {}) =>
  openWorkspace({ parts: stateParts, storage, user, offersDeviceSetup: false, setItemAside });

/**
 * Opens an empty storage and lays the fields over the result. They are not checked or normalized
 * until the state is saved and opened again.
 */
const production = (fields: Partial<StudioState> = {}): StudioState => {
  const { state } = open(storageWith());
  return { ...state, user, ...fields };
};
/**
 * Uses a storage of its own, so nothing from an earlier save can fill a gap. It also fails when
 * saving is refused or skipped.
 */
const afterRestart = (state: StudioState): StudioState => {
  const storage = storageWith();
  expect(saveWorkspaceState(storage, stateParts, state)?.ok).toBe(true);
  return open(storage).state;
};

test('a new account starts with one scene', () => {
  const { state, unreadable } = open(storageWith());
  expect(state.scenes.map(({ id, name }) => `${id} ${name}`)).toEqual(['scene-main Main']);
  expect([state.activeScene, unreadable, state.deviceSetupOpen]).toEqual(['scene-main', {}, false]);
});

test('what TAKE is for stays learned, but for what it takes away', () => {
  const { takesLearned } = afterRestart(production({ takesLearned: { sources: 2, guests: 1, removals: 2 } }));
  expect(takesLearned).toEqual({ sources: 2, guests: 1, removals: 0 });
});

test('the production comes back with its scenes, its layers and their order', () => {
  const title = {
    id: 't',
    name: 'Title',
    content: 'Hi',
    style: defaultTextStyle(),
    ...box,
    visible: true,
    enabled: true,
  };
  const camera = { id: 'c', name: 'Desk', deviceId: 'd', ...box, visible: true, enabled: true, locked: true };
  const screen: ScreenSource = {
    id: 's',
    name: 'Slides',
    ...box,
    desktopSourceId: 'screen:1',
    fillFrame: true,
    hasAudio: true,
  };
  const media: MediaSource = {
    id: 'm',
    name: 'Clip',
    kind: 'video',
    filePath: '/clip.mp4',
    ...box,
    positionSec: 7,
  };
  // The picture has both embedded data and a path, to show which of them the address is made from
  // after a restart.
  const before = production({
    textSources: [title],
    cameraSources: [camera],
    screenShares: [screen],
    mediaSources: [media],
    imageLayers: [{ id: 'i', name: 'Logo', ...box, url: `data:${'A'.repeat(9000)}`, assetPath: '/logo.png' }],
    layerOrder: ['t', 'c'],
    drawingStrokes: [stroke],
    streamTitle: 'Evening show',
    aspectLayouts: { landscape: {}, portrait: { texts: { t: box } } },
  });
  // The same layers are saved twice, on the canvas and in scene "b", because the two are restored
  // by different code and must come out alike.
  const scenes = [
    ...before.scenes,
    { id: 'b', name: 'Two', composition: before, createdAt: 1, updatedAt: 2, durationSec: 9 },
  ];
  const after = afterRestart({ ...before, scenes, activeScene: 'b' });

  for (const canvas of [after, after.scenes[1]?.composition]) {
    // The title was saved without a rotation or a lock, and restoring fills in 0 and false.
    expect(canvas?.textSources).toEqual([{ ...title, rotation: 0, locked: false }]);
    // The camera was saved as enabled but comes back off and unresolved. Its lock is kept.
    expect(canvas?.cameraSources[0]).toMatchObject({ ...camera, enabled: false, unresolved: true });
    expect(canvas?.screenShares[0]).toMatchObject({ ...box, fillFrame: true, hasAudio: false, unresolved: true });
    // Saving moves the id "screen:1" into the hint, and restoring leaves the id itself empty.
    expect(canvas?.screenShares[0]).toMatchObject({ desktopSourceId: undefined, desktopSourceIdHint: 'screen:1' });
    expect(canvas?.mediaSources[0]).toMatchObject({ filePath: '/clip.mp4', positionSec: 7 });
    // The address now comes from assetPath, with its slash encoded as %2F. The embedded data is
    // gone.
    expect(canvas?.imageLayers[0]?.url).toBe('vn-media://local/%2Flogo.png');
    expect(canvas?.drawingStrokes[0]?.points[0]).toEqual({ x: 0.1235, y: 0.5 });
  }
  // The screen was in no order: it stood behind the others by its kind.
  expect(after.layerOrder).toEqual(['s', 't', 'i', 'm', 'c']);
  expect(after).toMatchObject({ activeScene: 'b', streamTitle: 'Evening show', aspectLayouts: before.aspectLayouts });
  expect(after.scenes[1]).toMatchObject({ id: 'b', name: 'Two', createdAt: 1, updatedAt: 2, durationSec: 9 });
});

// `before` is laid over a fresh production, and `after` names just the members to compare. The
// cast to 'mp4' lets a format that the type no longer allows into the saved record.
test.each<{ name: string; before: Partial<StudioState>; after: Partial<StudioState> }>([
  {
    name: 'the quality, always as MP4',
    before: { quality: { ...production().quality, fps: 60, recordingFormat: 'webm' as 'mp4' } },
    after: { quality: { ...production().quality, fps: 60 } },
  },
  {
    name: 'no scene, when all were deleted',
    before: { scenes: [], activeScene: '' },
    after: { scenes: [], activeScene: '' },
  },
  {
    name: 'a scene on the canvas, when the active one is gone',
    before: { activeScene: 'gone' },
    after: { activeScene: 'scene-main' },
  },
  { name: 'no advertising as the title', before: { streamTitle: ' Live with VarNelo ' }, after: { streamTitle: '' } },
  {
    name: 'only names that were given',
    before: { sourceCustomNames: { screenShare: 'Game-play Screaan' } },
    after: { sourceCustomNames: {} },
  },
  {
    name: 'a name that is spelled well',
    before: { sourceCustomNames: { screenShare: 'Gameplay Screen' } },
    after: { sourceCustomNames: { screenShare: 'Gameplay Screen' } },
  },
])('a restart brings back $name', ({ before, after }) => {
  expect(afterRestart(production(before))).toMatchObject(after);
});

test('the microphone starts muted, with its level as it was', () => {
  // Mic is saved unmuted and must come back muted, while Master stays as it was. Master has a
  // taper and Mic has none, and neither level may shift.
  const { channels } = afterRestart(
    production({ channels: { Mic: { gain: 50, muted: false }, Master: { gain: 60, muted: false, taper: 2 } } }),
  );
  expect(channels).toMatchObject({ Mic: { gain: 50, muted: true }, Master: { gain: 60, muted: false } });
});

// The first text ends too early and fails in JSON.parse. The other two are valid JSON, but no
// records, and are refused after parsing.
test.each(['{"scenes": [', '[]', '"text"'])('a workspace that reads %s is kept aside', (text) => {
  const storage = storageWith({ [key]: text });
  const { state, unreadable } = open(storage);
  expect([state.scenes.length, unreadable]).toEqual([1, { production: expect.any(String) }]);
  // The text is moved unchanged, so the next save cannot overwrite it.
  expect([storage.getItem(key), storage.getItem('varnelo-desktop-studio-unreadable:ada')]).toEqual([null, text]);
});

test('an unreadable production does not affect the webinar, and an unreadable webinar is kept aside and reported', () => {
  const storage = storageWith();
  const scene = { id: 'break', name: 'Break', composition: cloneComposition(production()), createdAt: 1, updatedAt: 1 };
  const webinar = { ...withSystem(production(), 'varbinar'), scenes: [scene] };
  saveWebinarStage(storage, webinar, user);
  storage.setItem(key, '{"scenes": [');
  const { state, unreadable } = open(storage);
  // The webinar is read on its own and is also laid into the blank state that stands in for the
  // broken production.
  expect([state.setAside?.scenes.map(({ id }) => id), Object.keys(unreadable)]).toEqual([['break'], ['production']]);

  // The first opening has already moved the broken production away, so this time the webinar alone
  // is reported.
  storage.setItem(`${key}:varbinar`, '{"composition"');
  const asides: string[] = [];
  const again = open(storage, (aside) => asides.push(aside));
  expect([again.state.setAside, Object.keys(again.unreadable)]).toEqual([null, ['webinar']]);
  // Both records are handed over, the production first. They can still be read here because this
  // callback notes the keys and moves nothing.
  expect(asides.map((aside) => storage.getItem(aside))).toEqual(['{"scenes": [', '{"composition"']);
});

test('broken members are dropped, and the others stay', () => {
  const broken = [null, 7, 'text', {}, [null, 3, {}, { id: 5 }, { id: 'x' }]];
  const fields = Object.keys(createDefaultStudioState(user));
  // In each round one broken value fills the fields of the state and of scene "a", and also stands
  // as a second scene. The title is set last and stays good, to prove that the rest of the record
  // was read.
  for (const value of broken) {
    const scenes = [{ id: 'a', composition: Object.fromEntries(fields.map((field) => [field, value])) }, value];
    const saved = { ...Object.fromEntries(fields.map((field) => [field, value])), scenes, streamTitle: 'Kept' };
    const { state, unreadable } = open(storageWith({ [key]: JSON.stringify(saved) }));
    expect([state.streamTitle, state.scenes[0]?.id, unreadable]).toEqual(['Kept', 'a', {}]);
    // Of the broken entries only { id: 'x' } has a text as its id, so no other picture may appear.
    // Its missing address and width become '' and 0.
    for (const { id, url, w } of state.imageLayers) expect([id, url, w]).toEqual(['x', '', 0]);
    // Opening without an error is not enough: a canvas must also survive the turn to portrait,
    // which works with its layers.
    for (const canvas of [state, ...state.scenes.map(({ composition }) => composition)])
      expect(() => turnComposition(cloneComposition(canvas), emptyAspectLayouts(), 'portrait')).not.toThrow();
  }
});

const picture = `data:${'A'.repeat(5000)}`;

test('over the budget, the pictures are left out and the rest is saved', () => {
  const value = { name: 'Show', small: 'data:A', layers: [{ url: picture }, { url: picture }] };
  // The record takes 10,075 bytes, which is under 20,000, so it is written as it is. Against 8,192
  // it is too large and loses both pictures, but the short "data:A" is not taken for one.
  expect(encodeLayoutWithinBudget(value, 20_000)).toMatchObject({ json: JSON.stringify(value), strippedAssets: 0 });
  const { json, note } = encodeLayoutWithinBudget(value, 8192);
  expect(JSON.parse(json)).toEqual({ ...value, layers: [{ url: '' }, { url: '' }] });
  expect(note).toBe(
    'the saved layout was 10KB, over the 8KB storage budget; 2 embedded image(s) were dropped so the rest of the production could be saved',
  );
});

test('if the storage is full, the pictures are left out; if that is not enough, saving fails with a reason', () => {
  // The whole record is far below the budget, so it is the storage that refuses its 5,019
  // characters. Without the picture 14 are left, which fit into 100.
  expect(storeLayout(storageWith({}, 100), key, { picture })).toMatchObject({ ok: true, strippedAssets: 1 });
  // Even those 14 characters do not fit into 5. Nothing was stored, so no picture counts as
  // dropped.
  const refused = storeLayout(storageWith({}, 5), key, { picture });
  expect(refused).toMatchObject({ ok: false, strippedAssets: 0, error: 'The quota has been exceeded.' });
});

const savingOf = (state: StudioState, storage = storageWith()) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const store = createStore(state);
  const storageTrouble = createStore<string | undefined>(undefined);
  /** The titles of the open ones. */
  let notices: string[] = [];
  // Saving hands its listener to onQuit, and the test calls it later to end the Studio.
  let quit: (payload: undefined) => void = () => {};
  const saving = createWorkspaceSaving({
    parts: stateParts,
    store,
    storage,
    host: {
      onQuit: (listener) => {
        quit = listener;
        return () => {};
      },
    },
    storageTrouble,
    page: new EventTarget() as Window,
    addLog: () => {},
    notices: {
      showNoticeModal: ({ title }) => notices.push(title),
      closeNoticeModal: (title) => {
        notices = notices.filter((open) => open !== title);
      },
    },
  });
  const title = (streamTitle: string) => store.update((now) => ({ ...now, streamTitle }));
  // Reads the storage and not the store, so it tells what was really written. It is undefined
  // before the first save.
  const saved = () => JSON.parse(storage.getItem(key) ?? '{}').streamTitle;
  // `notices` is a function because closing one replaces the list, and a plain member would keep
  // showing the old one.
  return { ...saving, store, storageTrouble, notices: () => notices, title, saved, quit: () => quit(undefined) };
};

test('changes are saved soon, several at once, and the newest when the Studio ends', () => {
  const storage = storageWith();
  const writes = vi.spyOn(storage, 'setItem');
  const { title, saved, quit, dispose } = savingOf(production(), storage);
  title('One');
  vi.advanceTimersByTime(800);
  title('Two');
  vi.advanceTimersByTime(900);
  // 1,700 ms have passed since the first change but only 900 since the second, which started the
  // wait anew. The save comes at 1,000.
  expect(saved()).toBeUndefined();
  vi.advanceTimersByTime(100);
  expect(saved()).toBe('Two');
  // A hand that does not rest.
  for (let change = 0; change < 200; change += 1) {
    title(String(change));
    vi.advanceTimersByTime(50);
    // The wait never runs out with a change every 50 ms, so there must be a limit to it: the saved
    // title may be at most 40 changes old, which is 2 seconds.
    expect(Number(saved()) || 0).toBeGreaterThan(change - 41);
  }
  // The 200 changes take 10 seconds, and saving at every one of them would fail here.
  expect(writes.mock.calls.length).toBeLessThan(12);
  title('Three');
  // No time passes between the change and the check, so quitting has to write at once. The same
  // holds for dispose below.
  quit();
  expect(saved()).toBe('Three');
  title('Four');
  dispose();
  expect(saved()).toBe('Four');
});

test('nothing is saved during an unfinished set-up, so that it returns', () => {
  const { title, saved, dispose } = savingOf(production({ deviceSetupOpen: true }));
  title('One');
  vi.advanceTimersByTime(900);
  // Ending would normally write the newest state at once, but must not do so while the set-up is
  // open.
  dispose();
  expect(saved()).toBeUndefined();
});

test('the first session is saved from the end of its set-up on', () => {
  const { store, title, saved } = savingOf(production({ deviceSetupOpen: true }));
  title('One');
  vi.advanceTimersByTime(2000);
  expect(saved()).toBeUndefined();
  // The title is not changed again. Closing the set-up has to be enough to save what was entered
  // during it.
  store.update((state) => ({ ...state, deviceSetupOpen: false }));
  vi.advanceTimersByTime(2000);
  expect(saved()).toBe('One');
  title('Two');
  vi.advanceTimersByTime(2000);
  expect(saved()).toBe('Two');
});

test('the operator is warned once about lost pictures, and if nothing can be saved, until everything is saved again', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // With 4 million characters the picture is over the default budget of 3,500,000 bytes, so it is
  // left out before the storage is asked. The rest fits into the room of 50,000.
  const layer = { id: 'i', name: 'Large', ...box, url: `data:${'A'.repeat(4_000_000)}` };
  const { store, title, saved, notices } = savingOf(production({ imageLayers: [layer] }), storageWith({}, 50_000));
  title('One');
  vi.advanceTimersByTime(2000);
  title('Two');
  vi.advanceTimersByTime(2000);
  // Both saves lost the picture, but there is one notice.
  expect([saved(), notices()]).toEqual(['Two', ['Some pictures are too large to be kept']]);
  // The title alone fills the room, and the JSON around it goes beyond, so leaving out the picture
  // no longer helps. The new notice takes the place of the first.
  title('A'.repeat(50_000));
  vi.advanceTimersByTime(2000);
  expect(notices()).toEqual(['The production cannot be saved']);
  // Without the picture and the long title the record is saved whole, which closes the notice.
  store.update((state) => ({ ...state, streamTitle: 'Three', imageLayers: [] }));
  vi.advanceTimersByTime(2000);
  expect([saved(), notices()]).toEqual(['Three', []]);
});

test.each(['studio', 'varbinar'] as const)(
  'with %s on the canvas, both productions come back with their scenes',
  (system) => {
    const title = { id: 't', name: 'Title', content: 'Hi', style: defaultTextStyle(), ...box, visible: true };
    const storage = storageWith();
    const store = createStore(withSystem(production(), 'varbinar'));
    const { Mic } = store.getState().channels;
    // What is left of the media channel after the restart: its type and source are not expected
    // back.
    const quiet = { gain: 40, muted: true };
    const scene = {
      id: 'break',
      name: 'Break',
      composition: cloneComposition(store.getState()),
      createdAt: 1,
      updatedAt: 1,
    };
    store.update((state) => ({
      ...state,
      textSources: [title],
      scenes: [scene],
      activeScene: 'break',
      sourceOrder: ['a'],
      channels: {
        ...state.channels,
        Mic: { gain: 60, monitoring: false, ...Mic, muted: false },
        'media:music': { ...quiet, type: 'media-audio', sourceId: 'media:music' },
      },
    }));
    // The webinar has been filled while on the canvas. For 'studio' it is now set aside, so the
    // two runs save it from different places.
    store.update((state) => withSystem(state, system));
    const saving = createWorkspaceSaving({
      parts: stateParts,
      store,
      page: new EventTarget() as Window,
      storage,
      host: undefined,
      storageTrouble: createStore<string | undefined>(undefined),
      addLog: () => {},
      notices: { showNoticeModal: () => {}, closeNoticeModal: () => {} },
    });
    saving.saveNow();
    const { state } = open(storage);
    expect([state.system, state.studioScreenMode]).toEqual([system, system === 'studio' ? 'studio' : 'single']);
    // Brings the webinar to the canvas in both runs, so the same expectations serve for either.
    const webinar = withSystem(state, 'varbinar');
    expect(webinar).toMatchObject({
      scenes: [{ id: 'break', name: 'Break' }],
      activeScene: 'break',
      sourceOrder: ['a'],
    });
    expect(webinar.textSources[0]).toMatchObject({ content: 'Hi' });
    expect(webinar.channels.Mic?.muted).toBe(true);
    expect(webinar.restingChannels['media:music']).toEqual(quiet);
    // The title and the scene "break" belong to the webinar and must not have leaked into the
    // Studio's own production.
    expect(withSystem(state, 'studio')).toMatchObject({ textSources: [], activeScene: 'scene-main' });

    storage.setItem(`${key}:varbinar`, '{');
    // With its record broken the webinar is lost from the state, so its title may not turn up in
    // what is set aside, whichever production is on the canvas.
    expect(open(storage).state.setAside?.textSources ?? []).toEqual([]);
  },
);
