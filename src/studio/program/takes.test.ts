/*
 * Runs TAKEs against a real state store, take model and trace; only the page, the feeds and the
 * master level are simple substitutes. Each test builds its own studio, edits the state as Preview
 * would, then takes by hand or lets the automatic takes react, and compares the compositions on
 * air and held back with the log. Compositions are reduced to the ids of their screens, so an
 * empty string means one without screens. Time is faked, so waits pass only when a test advances
 * the timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../store';
import type { SourceFeed } from '../feeds';
import type { StudioState } from '../runtime';
import { createCanvas, createCanvasPreviews, openedScene } from '../scenes';
import { createDefaultStudioState } from '../studioState';
import { startAutomaticTakes } from './automaticTakes';
import { createTakes } from './takes';
import { createTakeTrace } from './takeTrace';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const screen = (id: string) => ({ id, name: id, x: 0, y: 0, w: 960, h: 540, visible: true });

/**
 * Wires the pieces together as one studio. `fields` replace defaults before anything subscribes,
 * so a test can start in a given mode without causing a change.
 */
const studioWith = (fields: Partial<StudioState> = {}) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  // A bare EventTarget is enough, because the tests only dispatch pointer events on it.
  const page = new EventTarget() as Window;
  const previews = createCanvasPreviews(page);
  const logged: string[] = [];
  const addLog = (line: string) => logged.push(line);
  const sources = createStore<Record<string, SourceFeed>>({});
  // A source has a held frame exactly when it has a feed. One call of giveFrame therefore
  // satisfies both checks of the trace.
  const heldFrame = (id: string) =>
    sources.getState()[id] && { generation: 1, sequence: 1, timestampUs: 5, arrivedAtMs: 0 };
  const { trace } = createTakeTrace({ feeds: { sources, heldFrame }, masterLevel: () => 0, addLog });
  // An object rather than a plain boolean, so that a test can change it later and the closure
  // given to createTakes sees the new value.
  const view = { isSeen: false };
  const takes = createTakes({ store, isSeen: () => view.isSeen, trace, addLog });
  startAutomaticTakes({ store, previews, page, take: takes.takeSilently });
  const idsOf = ({ screenShares }: Pick<StudioState, 'screenShares'>) => screenShares.map(({ id }) => id).join();
  return {
    ...takes.actions,
    view,
    store,
    page,
    previews,
    logged,
    settle: takes.settle,
    takeOffAir: takes.takeOffAir,
    // Replaces the whole list instead of adding to it; without arguments it empties the scene.
    show: (...ids: string[]) => patch(store, { screenShares: ids.map(screen) }),
    giveFrame: (id: string) =>
      sources.update((feeds) => ({ ...feeds, [id]: { generation: 1, track: { readyState: 'live' } } as SourceFeed })),
    onAir: () => idsOf(takes.onAir.getState().composition),
    // One string for each replaced composition, oldest first.
    held: () => takes.onAir.getState().outgoing.map(idsOf),
    record: takes.onAir.getState,
  };
};

test('an edit stays on Preview until it is taken', () => {
  const studio = studioWith();
  studio.show('a');
  expect(studio.onAir()).toBe('');
  studio.takeProgram();
  studio.show('b');
  expect(studio.onAir()).toBe('a');
  // Without arguments takeProgram cuts. Its own line comes after those of the trace, so it is the
  // last one.
  expect(studio.logged.at(-1)).toBe('[live] TAKE (cut) - Preview composition committed to Vero.');
});

test('only a TAKE by its own key, during a show and within a scene, teaches how to take something off Vero', () => {
  const studio = studioWith();
  const learned = () => studio.store.getState().takesLearned.removals;
  const showAndTake = (id: string, isOwnKey: boolean) => {
    studio.show(id);
    studio.takeProgram('cut', isOwnKey);
  };
  showAndTake('a', true);
  showAndTake('b', true);
  patch(studio.store, { isVero: true });
  // Each step breaks one condition: a and b are taken outside a show, c without the own key, and e
  // in another scene. Only d meets them all, and it replaces c, so the count is 1.
  showAndTake('c', false);
  expect(learned()).toBe(0);
  showAndTake('d', true);
  expect(learned()).toBe(1);
  patch(studio.store, { activeScene: 'another' });
  showAndTake('e', true);
  expect(learned()).toBe(1);
});

test.each(['on Preview, too', 'no longer on Preview'])(
  'another format turns the scene on Vero, which is %s, so that the next recording is filled',
  (where) => {
    const studio = studioWith();
    const captures = { share: () => true, streamOf: () => null };
    const { createScene, updateQuality } = createCanvas({ ...studio, addLog: () => {}, captures }).actions;
    createScene('Slides');
    studio.show('slides');
    studio.takeProgram();
    // Must be read before another scene is created, since afterwards the active scene is no longer
    // the one that was taken.
    const taken = studio.record().sceneId;
    if (where === 'no longer on Preview') createScene('Next');
    updateQuality({ orientation: 'portrait' });
    const { orientation, screenShares } = studio.record().composition;
    expect([orientation, screenShares]).toEqual(['portrait', openedScene(studio.store.getState(), taken).screenShares]);
    // Equality alone would also hold if neither copy had been turned. The width shows that they
    // were: 960 became 540.
    expect(screenShares[0]).toMatchObject({ w: 540 });
  },
);

test('a replaced scene is kept until the last of several fades has ended', () => {
  const studio = studioWith({ fadeSeconds: 30 });
  for (const id of ['a', 'b', 'c']) {
    studio.show(id);
    studio.takeProgram('fade');
  }
  // Number 2 is outdated, since three TAKEs have been made, so the model ignores it. Settling an
  // older fade must not release scenes that the newest one still draws.
  studio.settle(2);
  vi.advanceTimersByTime(29_000);
  // The first entry is the empty composition that was on air before a. After 29 of 30 seconds
  // nothing may be released yet.
  expect(studio.held()).toEqual(['', 'a', 'b']);
  studio.settle(3);
  expect(studio.held()).toEqual([]);
  expect(studio.logged).toContain('[live] TAKE (fade) - Preview composition committed to Vero over 30000ms.');
});

test('a replaced scene is kept while somebody watches and the picture waits for the next scene', () => {
  const studio = studioWith({ screenShares: [screen('a')] });
  studio.takeProgram();
  // Clears what the first TAKE replaced, so that later only a can be held.
  studio.settle(1);
  studio.view.isSeen = true;
  studio.show('b');
  studio.takeProgram();
  // No settle call reports the second TAKE as finished, and time alone must not release a while
  // somebody is watching.
  vi.advanceTimersByTime(6000);
  expect(studio.held()).toEqual(['a']);
  studio.view.isSeen = false;
  vi.runAllTimers();
  expect(studio.held()).toEqual([]);
});

test('a layer that is taken off air also leaves the scene that is fading out, and stays on Preview', () => {
  const studio = studioWith();
  studio.show('a', 'b');
  studio.takeProgram();
  studio.show('b', 'c');
  studio.takeProgram('fade');
  studio.takeOffAir('b');
  // The fading scene held a and b and keeps only a; the one on air held b and c and keeps only c.
  expect([studio.onAir(), studio.held().at(-1)]).toEqual(['c', 'a']);
  expect(studio.store.getState().screenShares.map(({ id }) => id)).toEqual(['b', 'c']);
  // The removal changes the compositions in place. A new number would make the switcher treat it
  // as another TAKE.
  expect(studio.record().transition.number).toBe(2);
});

test('a replaced scene is released even if no compositor runs', () => {
  const studio = studioWith({ screenShares: [screen('a')] });
  studio.takeProgram('fade');
  // Nothing calls settle here, so the release has to come from a timer.
  vi.runAllTimers();
  expect(studio.held()).toEqual([]);
});

test('on one screen the edit is on air, and TAKE does nothing', () => {
  const studio = studioWith({ screenShares: [screen('a')] });
  studio.setStudioScreenMode('single');
  expect(studio.onAir()).toBe('a');
  studio.show('b');
  studio.takeProgram('fade');
  expect([studio.onAir(), studio.store.getState().programTakeEpoch]).toEqual(['b', 1]);
  // A TAKE that did something would have added a line; the only one comes from the change of mode.
  expect(studio.logged).toEqual(['[live] mode → one-screen (live edits)']);
  studio.setStudioScreenMode('studio');
  studio.show('c');
  expect(studio.onAir()).toBe('b');
});

test('on one screen a scene keeps running until the next one is in the picture', () => {
  // The cast lets an incomplete scene through, as the test needs little more than the ids.
  const scene = (id: string) => ({ id, name: id, composition: {}, createdAt: 0, updatedAt: 0 }) as never;
  const studio = studioWith({ studioScreenMode: 'single', scenes: [scene('first'), scene('second')] });
  patch(studio.store, { activeScene: 'first', screenShares: [screen('a')] });
  // Releases whatever the first patch left behind, so that the next check finds a alone.
  vi.runAllTimers();
  // Scene and layers change in one patch, so no state in between, such as the second scene with
  // the layers of the first, can go on air.
  patch(studio.store, { activeScene: 'second', screenShares: [screen('b')] });
  expect([studio.onAir(), studio.held()]).toEqual(['b', ['a']]);
  studio.settle(studio.record().transition.number);
  expect(studio.held()).toEqual([]);
});

test.each<[string, Partial<StudioState>]>([
  ['one screen', { studioScreenMode: 'single' }],
  ['Vero Mode', { veroSync: true }],
])('on %s a new scene goes on air with its first layer, and an emptied scene at once', async (_where, mode) => {
  const studio = studioWith(mode);
  const captures = { share: () => true, streamOf: () => null };
  const { createScene, setActiveScene } = createCanvas({ ...studio, addLog: () => {}, captures }).actions;
  // Advancing by zero lets pending promises and timers that are already due run, without letting
  // time pass.
  const follow = () => vi.advanceTimersByTimeAsync(0);
  createScene('Main');
  studio.show('a');
  await follow();
  createScene('Next');
  await follow();
  // The new scene is still empty, so the old one stays on air instead of a blank picture.
  expect(studio.onAir()).toBe('a');
  studio.show('b');
  await follow();
  expect(studio.onAir()).toBe('b');
  studio.show();
  await follow();
  expect(studio.onAir()).toBe('');
  setActiveScene(studio.store.getState().scenes[0]?.id ?? '');
  await follow();
  setActiveScene(studio.store.getState().scenes[1]?.id ?? '');
  await follow();
  // The scene was emptied after it had been on air, so opening it again shows it at once, and a
  // does not stay.
  expect(studio.onAir()).toBe('');
});

test('on one screen a new scene with nothing but music goes on air, too', () => {
  const studio = studioWith({ studioScreenMode: 'single' });
  const captures = { share: () => true, streamOf: () => null };
  const { createScene } = createCanvas({ ...studio, addLog: () => {}, captures }).actions;
  createScene('Main');
  studio.show('a');
  createScene('Song');
  patch(studio.store, { mediaSources: [{ ...screen('song'), kind: 'audio' }] });
  // The scene id is compared because onAir lists screens only and would be empty for a scene with
  // just music.
  expect(studio.record().sceneId).toBe(studio.store.getState().activeScene);
});

test.each(['single', 'studio'] as const)('an empty new scene does not go on air when the mode "%s" is left', (mode) => {
  const studio = studioWith({ studioScreenMode: mode });
  const captures = { share: () => true, streamOf: () => null };
  const { createScene } = createCanvas({ ...studio, addLog: () => {}, captures }).actions;
  createScene('Main');
  studio.show('a');
  // Needed for the start in "studio", where a would otherwise stay on Preview. On one screen it
  // does nothing.
  studio.takeProgram();
  createScene('Next');
  studio.setStudioScreenMode(mode === 'single' ? 'studio' : 'single');
  expect(studio.onAir()).toBe('a');
  studio.show('b');
  // After leaving "single", b is only on Preview and a stays on air. After leaving "studio", the
  // edit itself is on air, so b appears.
  expect(studio.onAir()).toBe(mode === 'single' ? 'a' : 'b');
});

// The results agree with clampFadeMs, which rounds to whole milliseconds and keeps 100 to 30,000:
// 0.04 s is 40 ms and becomes 100. Zero, negative values and NaN give the default of 400 ms, not
// the lower limit.
test.each([
  [45, 30],
  [0.04, 0.1],
  [1.2344, 1.234],
  [0, 0.4],
  [-1, 0.4],
  [Number.NaN, 0.4],
])('a fade of %s seconds lasts %s', (asked, expected) => {
  const studio = studioWith();
  studio.setFadeSeconds(asked);
  expect(studio.store.getState().fadeSeconds).toBe(expected);
});

test('Vero Mode takes every edit at once without a log line, and an operation of several steps only once', async () => {
  const studio = studioWith({ screenShares: [screen('a')], veroSyncTransition: 'fade' });
  // The trace logs how a wait for a picture ends, so the screen gets its frame first and the log
  // can stay empty.
  studio.giveFrame('a');
  studio.setVeroSync(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(studio.onAir()).toBe('a');
  // This and the next patch follow each other without an await, so they count as one operation and
  // cause one TAKE.
  studio.show();
  patch(studio.store, { textSources: [] });
  await vi.advanceTimersByTimeAsync(0);
  // Open settings are not part of the picture, so the number stays at 2: one TAKE for a, one for
  // the emptied scene.
  patch(studio.store, { settingsOpen: true });
  await vi.advanceTimersByTimeAsync(5000);
  expect(studio.record().transition).toMatchObject({ number: 2, kind: 'fade', durationMs: 400 });
  expect(studio.logged).toEqual([]);
});

test('Vero Mode waits for the end of a drag, however long it takes', async () => {
  const studio = studioWith({ veroSync: true });
  // The pointer goes down before the preview begins; this is what sets the drag apart from a
  // preview without a pointer.
  studio.page.dispatchEvent(new Event('pointerdown'));
  studio.previews.show('screen:a', { x: 5 });
  studio.show('a');
  await vi.advanceTimersByTimeAsync(5000);
  expect(studio.onAir()).toBe('');
  studio.page.dispatchEvent(new Event('pointerup'));
  await vi.advanceTimersByTimeAsync(5000);
  // The number 1 shows that the whole drag led to a single TAKE.
  expect([studio.onAir(), studio.record().transition.number]).toEqual(['a', 1]);
});

test('a preview without a pointer does not hold back edits', async () => {
  const studio = studioWith({ veroSync: true });
  studio.previews.show('screen:a', { x: 5 });
  studio.show('a');
  // The same 500 ms as UNHELD_WAITS_MS in restingHand.ts, after which an interaction without a
  // pointer counts as over.
  await vi.advanceTimersByTimeAsync(500);
  expect(studio.onAir()).toBe('a');
});

test('every edit of a contributor goes on air with a cut', async () => {
  const studio = studioWith({ screenShares: [screen('a')], veroSyncTransition: 'fade' });
  // Vero Mode stays off here; the session's phase alone makes edits go on air, and the cut
  // overrides the fade chosen in the state.
  studio.store.update((state) => ({ ...state, contributorSession: { ...state.contributorSession, phase: 'joining' } }));
  await vi.advanceTimersByTimeAsync(0);
  expect([studio.onAir(), studio.record().transition.kind]).toEqual(['a', 'cut']);
});

test.each([
  { arrives: true, last: /mode-promoted/ },
  { arrives: false, last: /static-prep-timeout/ },
])('a TAKE of a screen without a picture is logged; it arrives: $arrives', ({ arrives, last }) => {
  const studio = studioWith({ screenShares: [screen('a')] });
  studio.takeProgram();
  expect(studio.logged[0]).toBe('[av-transition] held-frame-unavailable sourceId=a reason=no-holder');
  // The change of the sources wakes the trace, which finds nothing lacking and clears its timer.
  // Running all timers then adds no timeout line; without a frame the 3000 ms bound logs one.
  if (arrives) studio.giveFrame('a');
  vi.runAllTimers();
  expect(studio.logged.at(-1)).toMatch(last);
});
