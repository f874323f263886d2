import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import { emptyComposition } from '../../composition';
import type { Media } from '../../media';
import type { OnAir } from '../../program';
import type { StudioState } from '../../runtime';
import { createCanvas, createCanvasPreviews } from '../../scenes';
import { createDefaultStudioState } from '../../studioState';
import { createSceneClock } from './sceneClock';

// The fake time has to be in place before a production is built, since the clock measures from it.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Scenes "a" to "c" of 5 s each with two screens. "a" is on the canvas and nothing on Vero. */
const productionWith = (fields: Partial<StudioState> = {}, hasBegun = false) => {
  const store = createStore(createDefaultStudioState(null));
  const page = new EventTarget() as Window;
  const previews = createCanvasPreviews(page);
  const captures = { share: () => true, streamOf: () => null };
  const { actions } = createCanvas({ store, previews, addLog: () => {}, captures });
  for (const name of ['a', 'b', 'c']) actions.createScene(name);
  const screenShares = [{ id: 'screen', name: 'Screen', x: 0, y: 0, w: 960, h: 540, visible: true }];
  // Each id is made equal to the name, so that tests can write "a" for a scene. The screen share
  // gives each scene something to show, which matters because an empty scene is not started
  // automatically.
  const scenes = store.getState().scenes.map(({ composition, ...scene }) => ({
    ...scene,
    id: scene.name,
    durationSec: 5,
    composition: { ...composition, screenShares },
  }));
  // The given fields come last, so a test can override any of these defaults.
  patch(store, { scenes, screenShares, activeScene: 'a', ...fields });
  const onAir = createStore({ sceneId: '', composition: emptyComposition(store.getState()) } as OnAir);
  const taken: string[] = [];
  // Without an argument this stands for the operator's own TAKE, which is why such entries read
  // "cut" in the log.
  const takeProgram = (kind = 'cut') => {
    const state = store.getState();
    taken.push(`${kind} ${state.activeScene}`);
    patch(onAir, { sceneId: state.activeScene, composition: state });
  };
  const takeScene = (id: string, kind: string) => {
    taken.push(`${kind} ${id}`);
    const composition = store.getState().scenes.find((one) => one.id === id)?.composition;
    patch(onAir, { sceneId: id, ...(composition && { composition }) });
  };
  const { setActiveScene } = actions;
  // Gives the same answer for each key and drops what is written, so a setting changed in one test
  // cannot reach another.
  const storage = { getItem: () => '1', setItem: () => {} };
  const runAfter = (ms: number, run: () => void) => {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  };
  // The clock gets functions that read these variables, so a test can change the answer after the
  // clock was made. The list of films works the same way: a test pushes into the array that the
  // clock is given.
  let isEditingText = false;
  let isRoomClosed = false;
  const films: ReturnType<Media['filmsOnVero']> = [];
  const given = {
    setActiveScene,
    takeProgram,
    takeScene,
    filmsOnVero: () => films,
    hasBegun,
    runAfter,
    isEditingText: () => isEditingText,
    isRoomClosed: () => isRoomClosed,
  };
  const clock = createSceneClock({ store, onAir, previews, page, storage, ...given });
  return {
    store,
    previews,
    openText: (isOpen: boolean) => {
      isEditingText = isOpen;
    },
    closeRoom: (isClosed: boolean) => {
      isRoomClosed = isClosed;
    },
    typeLetter: () => page.dispatchEvent(new Event('keydown')),
    createScene: actions.createScene,
    duplicateScene: actions.duplicateScene,
    setActiveScene,
    takeProgram,
    taken,
    films,
    clock,
    ...clock.actions,
    seconds: () => clock.elapsedMs() / 1000,
    // The async variant also lets promises settle between the timers.
    pass: (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000),
  };
};

const recovering = { phase: 'recovering', message: '' } as const;
const SENT = { isStartingVero: false, isVero: true, receivedDestinationIds: ['hall'] };
/**
 * Shared by the three ways a show ends and by a new start. Each event patches just the fields it
 * names and the others keep their values, so the order of the steps matters.
 */
const OVER = { isVero: false, recoveryBanner: null, veroFailure: null };

/** What a show goes through, as the broadcast reports it. */
const EVENTS = {
  'go vero': { ...OVER, isStartingVero: true, veroEndReason: '', receivedDestinationIds: [] },
  cancel: { isStartingVero: false, veroEndReason: 'USER_STOPPED' },
  received: SENT,
  'line lost': { isVero: false, recoveryBanner: recovering },
  back: { ...SENT, recoveryBanner: null },
  'given up': { ...OVER, veroEndReason: 'INGEST_CONNECTION_LOST', veroFailure: { message: 'Lost.' } },
  asleep: { ...OVER, veroEndReason: 'COMPUTER_SLEPT', veroFailure: { message: 'Asleep.' } },
  closed: { veroFailure: null },
  restart: { veroFailure: null, isStartingVero: true },
  'end vero': { ...OVER, veroEndReason: 'USER_STOPPED' },
} satisfies Record<string, Partial<StudioState>>;

test('the clock follows Vero: what is prepared on Preview does not touch it', async () => {
  const show = productionWith();
  show.toggleSceneClock();
  // Nothing is taken yet, so the clock measures the scene on the canvas, and choosing "b" sets it
  // back to 0. After the take it stays with "b" while "c" is prepared.
  await show.pass(2);
  show.setActiveScene('b');
  expect(show.seconds()).toBe(0);
  show.takeProgram();
  await show.pass(3);
  show.setActiveScene('c');
  expect(show.clock.state.getState().sceneId).toBe('b');
  expect(show.seconds()).toBe(3);
});

test('the next scene starts after each planned time, and the last one stays', async () => {
  const show = productionWith({ veroSyncTransition: 'fade' });
  show.takeProgram();
  show.toggleSceneClock();
  await show.pass(4.9);
  expect(show.taken).toEqual(['cut a']);
  // The scene that is on Preview by then is not the next one.
  show.setActiveScene('c');
  // "b" is due at 5 s and "c" at 10 s. The rest of the 34.9 s shows that nothing follows the last
  // scene.
  await show.pass(30);
  expect(show.taken).toEqual(['cut a', 'fade b', 'fade c']);
});

test.each([
  { added: 'an empty scene', afterSec: 1, add: 'createScene' },
  { added: 'a copy, once the time is over,', afterSec: 8, add: 'duplicateScene' },
] as const)('$added behind the last one does not go on air by itself', async ({ afterSec, add }) => {
  const show = productionWith();
  show.setActiveScene('c');
  show.takeProgram();
  show.toggleSceneClock();
  await show.pass(afterSec);
  // The argument is a name for createScene and an id for duplicateScene. Both put a scene behind
  // "c", which had been the last.
  show[add]('c');
  await show.pass(10);
  expect(show.taken).toEqual(['cut c']);
});

test('a rehearsal moves on Preview only', async () => {
  const show = productionWith();
  show.toggleSceneClock();
  await show.pass(6);
  // "a" ran out at 5 s, so "b" became the active scene, yet the log of takes is empty.
  expect([show.store.getState().activeScene, show.taken]).toEqual(['b', []]);
});

test('a paused clock starts no scene, and resumes from the same time', async () => {
  const show = productionWith();
  show.takeProgram();
  show.toggleSceneClock();
  await show.pass(4);
  show.toggleSceneClock();
  await show.pass(60);
  expect(show.taken).toEqual(['cut a']);
  show.toggleSceneClock();
  // 4 s before the pause and 1 s after it make the planned 5 s. The minute in between does not
  // count.
  await show.pass(1);
  expect(show.taken).toHaveLength(2);
});

test("the computer's clock is set anew: nothing goes on air for that, and no scene gets older", async () => {
  const show = productionWith();
  show.takeProgram();
  show.toggleSceneClock();
  await show.pass(1);
  vi.setSystemTime(Date.now() + 3_600_000);
  // The same scenes in a new array: a change in the store that gives the clock a reason to reckon
  // again, right after the system time jumped by an hour.
  patch(show.store, { scenes: [...show.store.getState().scenes] });
  await show.pass(1);
  expect([show.seconds(), show.taken]).toEqual([2, ['cut a']]);
});

test.each<[string, (show: ReturnType<typeof productionWith>) => void]>([
  [
    '"Auto" comes on',
    (show) => {
      show.setRundownAuto(false);
      show.setRundownAuto(true);
    },
  ],
  [
    'it gets another',
    ({ store }) => patch(store, { scenes: store.getState().scenes.map((one) => ({ ...one, durationSec: 6 })) }),
  ],
  [
    'its clock goes on',
    (show) => {
      show.toggleSceneClock();
      show.toggleSceneClock();
    },
  ],
])('a scene that is over its time stays when %s', async (_name, act) => {
  const show = productionWith();
  show.setRundownAuto(false);
  show.takeProgram();
  show.toggleSceneClock();
  // "Auto" is off, so the scene can pass its 5 s unhindered. At 8 s it is also beyond the 6 s that
  // one of the cases gives it, so it is over its time in each case.
  await show.pass(8);
  show.setRundownAuto(true);
  act(show);
  await show.pass(20);
  expect(show.taken).toEqual(['cut a']);
});

/** A second passes after each event. */
test.each<[steps: string, seconds: number, isRunning: boolean]>([
  ['go vero', 7, true],
  ['go vero, cancel', 8, true],
  ['go vero, received', 1, true],
  ['go vero, received, line lost, back', 3, true],
  ['go vero, received, line lost, given up, closed', 4, true],
  ['go vero, received, given up, restart, received', 4, true],
  ['go vero, received, given up, closed, go vero', 3, false],
  ['go vero, received, given up, closed, go vero, received', 1, true],
  ['go vero, received, given up, closed, asleep', 3, false],
  ['go vero, received, asleep', 1, false],
  ['go vero, received, asleep, restart, received', 2, true],
  ['go vero, received, end vero', 1, false],
  ['go vero, received, end vero, go vero, received', 1, true],
])('after "%s" the scene clock shows %i s', async (steps, seconds, isRunning) => {
  const show = productionWith();
  show.takeProgram();
  // With "Auto" on, the rehearsal of 6 s would leave the scene of 5 s and the count would start
  // again.
  show.setRundownAuto(false);
  // A rehearsal.
  show.toggleSceneClock();
  await show.pass(6);
  // In "go vero, received, line lost, back" the rehearsal reaches 7 s, the clock goes back to 0
  // when the picture is received, and three seconds follow. Sleep stops the clock instead: in "go
  // vero, received, asleep, restart, received" it stands at 1 s for two steps and then goes on to
  // 2 s.
  for (const step of steps.split(', ')) {
    patch(show.store, EVENTS[step as keyof typeof EVENTS]);
    await show.pass(1);
  }
  expect(Math.round(show.seconds())).toBe(seconds);
  // One more second tells a running clock from a stopped one that happens to show the same figure.
  await show.pass(1);
  expect(Math.round(show.seconds())).toBe(seconds + Number(isRunning));
});

// The last number is how long the scene still runs once the show is received. A film of 5.1 s is
// close enough to the scene's 5 s to count as its countdown, so 2 s played leave 3 s. Films of 60
// s and 3 s do not match, and the full 5 s remain.
test.each([
  ['its countdown has played for 2 s', { playedSec: 2, lengthSec: 5.1 }, 3],
  ['a long film runs behind it', { playedSec: 2, lengthSec: 60 }, 5],
  ['a short film opens it', { playedSec: 2, lengthSec: 3 }, 5],
])('if %s when the show begins, a scene of 5 s ends in time with it', async (_what, film, seconds) => {
  const show = productionWith();
  show.takeProgram();
  show.films.push(film);
  patch(show.store, EVENTS['go vero']);
  await show.pass(1);
  patch(show.store, EVENTS.received);
  // The take is pinned between 0.1 s before and 0.1 s after the expected moment, so for the
  // countdown between 2.9 s and 3.1 s.
  await show.pass(seconds - 0.1);
  expect(show.taken).toEqual(['cut a']);
  await show.pass(0.2);
  expect(show.taken).toEqual(['cut a', 'fade b']);
});

test('while the operator prepares another scene, the next one starts on Vero only', async () => {
  const show = productionWith();
  show.takeProgram();
  show.toggleSceneClock();
  show.setActiveScene('c');
  await show.pass(6);
  expect([show.taken, show.store.getState().activeScene]).toEqual([['cut a', 'fade b'], 'c']);
});

test('a scene without a time says that "Auto" has none, unless nothing follows', async () => {
  const show = productionWith();
  // Takes durationSec out of each scene, so that the field is missing rather than undefined.
  const noTimes = show.store.getState().scenes.map(({ durationSec: _time, ...scene }) => scene);
  patch(show.store, { scenes: noTimes });
  show.takeProgram();
  expect(show.clock.waitingWords()).toBe('No time set for “Auto”');
  // "c" is the last scene, so there is nothing that "Auto" could start and no reason to mention a
  // time.
  show.setActiveScene('c');
  show.takeProgram();
  expect(show.clock.waitingWords()).toBeUndefined();
});

test('a picture that was held back in a closed part still waits afterwards, for TAKE only once it is on Preview', async () => {
  const show = productionWith();
  const imageLayers = [{ id: 'x', name: 'X', x: 0, y: 0, w: 960, h: 540, visible: true }] as StudioState['imageLayers'];
  patch(show.store, {
    scenes: show.store.getState().scenes.map((scene) => ({
      ...scene,
      composition: { ...scene.composition, screenShares: [], imageLayers },
    })),
  });
  // "b" is due at 5 s, while the room is still closed, so its picture is held back.
  show.closeRoom(true);
  show.takeProgram();
  show.toggleSceneClock();
  await show.pass(6);
  show.closeRoom(false);
  // Opening the room does not make up for the missed start, even after a minute. The words change
  // once "b" is on Preview, because from there TAKE can put it on air.
  await show.pass(60);
  expect([show.taken, show.clock.waitingWords()]).toEqual([['cut a'], '“b” waits for you to open it']);
  show.setActiveScene('b');
  expect(show.clock.waitingWords()).toBe('“b” waits for TAKE');
  show.takeProgram();
  expect(show.clock.waitingWords()).toBeUndefined();
});

test('no scene starts by itself while the operator drags a layer', async () => {
  const show = productionWith();
  show.takeProgram();
  show.toggleSceneClock();
  show.previews.show('text:title', { x: 1 });
  await show.pass(5.4);
  expect(show.taken).toEqual(['cut a']);
  show.previews.end('text:title');
  // Passing no time still runs the timers that are due now, so the held scene has to start as soon
  // as the drag ends.
  await show.pass(0);
  expect(show.taken).toHaveLength(2);
});

test.each([
  { name: 'ten seconds after the last letter', isFinished: false, waitsForSeconds: 10 },
  { name: 'as soon as the text is finished', isFinished: true, waitsForSeconds: 0.5 },
])('the next scene does not put half a word on air: it starts $name', async ({ isFinished, waitsForSeconds }) => {
  const show = productionWith();
  show.takeProgram();
  show.toggleSceneClock();
  show.openText(true);
  await show.pass(4.9);
  show.typeLetter();
  await show.pass(0.2);
  if (isFinished) show.openText(false);
  // The letter comes at 4.9 s, and the clock is at 5.1 s here. With the text still open, nothing
  // may happen by 14.8 s, and "b" must have started by 15.3 s, since ten seconds after the letter
  // is 14.9 s. With the text finished, the two checks fall at 5.3 s and 5.8 s.
  await show.pass(waitsForSeconds - 0.3);
  expect(show.taken).toHaveLength(1);
  await show.pass(0.5);
  expect(show.taken).toHaveLength(2);
});

test('another page goes on with the time that the scene and the show have left, and cuts off nobody', async () => {
  const first = productionWith();
  first.takeProgram();
  patch(first.store, EVENTS.received);
  await first.pass(2);
  const moment = first.clock.moment();
  first.clock.dispose();

  const takeOver = (sceneMs: number) => {
    const next = productionWith({ recoveryBanner: recovering }, true);
    // Set directly instead of by a take, so that the log of the new page stays empty until its
    // clock starts a scene.
    patch(next.clock.state, { sceneId: 'a', isTaken: true });
    next.clock.goOn({ ...moment, sceneMs }, 1000);
    patch(next.store, EVENTS.back);
    return next;
  };
  const next = takeOver(moment.sceneMs);
  // The scene had run for 2 s and the handover counts as 1 s, so 1.9 s more make 4.9 s. The next
  // 0.2 s pass the planned 5 s. The show has then lasted 2 + 1 + 1.9 + 0.2 s, the 5100 ms expected
  // below.
  await next.pass(1.9);
  expect([next.seconds(), next.taken]).toEqual([4.9, []]);
  await next.pass(0.2);
  expect(next.taken).toEqual(['fade b']);
  expect(performance.now() - (next.clock.state.getState().showSince ?? 0)).toBe(5100);

  // Here the scene is already past its 5 s when the new page takes over, so it stays on air
  // instead of being cut off at once.
  const overdue = takeOver(5100);
  await overdue.pass(60);
  expect(overdue.taken).toEqual([]);
});
