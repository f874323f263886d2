/*
 * Checks how a show survives the death of its page, using a fake clock and in-memory stores. One
 * group of tests turns a state and its on-air program into a show, passes it through JSON and
 * merges it into the state that the next page has saved. Another lets `rememberVero` watch the
 * stores and compares what it tells the host, and what it leaves in storage, with the steps of the
 * operator. The last ones check the wording for a show that ended and a takeover that waits for
 * its sources. The fixtures at the top are shared, so tests spread them into new objects and do
 * not change them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VeroMemory } from '../../../../bridge/broadcast/stream';
import { createStore, patch } from '../../../store';
import { type CameraSource, cloneComposition, type ScreenSource } from '../../composition';
import type { OnAir } from '../../program';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { withSystem } from '../../systems';
import { createTestBroadcast } from '../broadcast.fixture';
import { createGoVeroStore } from '../goVeroMachine';
import { awaitSources } from './awaitSources';
import { createLastShow } from './lastShow';
import { endedText } from './longGap';
import { rememberVero } from './rememberVero';
import { askForInterrupted, showOnAir, withShowOnAir } from './showOnAir';

// The fake clock also drives `Date.now()`, so ages and gaps below are exact sums of the time that
// a test lets pass.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const blank = createDefaultStudioState(null);
const place = { x: 0, y: 0, w: 960, h: 540 };
const share = { id: 'slides', desktopSourceId: 'screen:1', visible: true, ...place } as ScreenSource;
/**
 * Without arguments nothing is shared on air. The composition is a clone, so `blank` keeps its own
 * screen shares for comparison.
 */
const onAirWith = (...screenShares: ScreenSource[]): OnAir => ({
  composition: { ...cloneComposition(blank), screenShares },
  sceneId: 'scene-main',
  outgoing: [],
  transition: { number: 3, kind: 'cut', startedAtMs: 0, durationMs: 0 },
});
const moment = {
  clock: { sceneMs: 4000, isRunning: true, showMs: 9000 },
  reading: { place: 3.5, isPlaying: true, isOpen: true, isPresented: false },
  clips: {},
};
/**
 * The round trip through JSON stands for the way to another page: fields that are undefined get
 * lost, and no object is shared with the old state.
 */
const handedOver = (state: StudioState, onAir: OnAir) =>
  JSON.parse(JSON.stringify(showOnAir(state, onAir, { broadcast: 'running', moment })));

test('the next page has the same destinations with their keys, the same devices and the same volumes', () => {
  const devices = { selectedMicrophoneId: 'headset', selectedSpeakerId: 'phones' };
  const { store } = createTestBroadcast({
    ...devices,
    veroDestinationIds: ['hall'],
    channels: {
      Mic: { gain: 80, muted: false },
      'Computer Sound': { gain: 40, muted: true, sourceId: 'loop', connected: true },
    },
  });
  const next = withShowOnAir(blank, handedOver(store.getState(), onAirWith(share)));
  expect(next.destinations).toEqual(store.getState().destinations);
  expect(next).toMatchObject(devices);
  // The gain, the mute and the source of a channel are kept, but `connected` turns false, because
  // a capture ends with the page that held it.
  expect(next.channels).toEqual({
    Mic: { gain: 80, muted: false },
    'Computer Sound': { gain: 40, muted: true, sourceId: 'loop', connected: false },
  });
  // The share was on air, yet the canvas keeps its own shares here. The next test sets `single`,
  // and there the shares on air replace those of the canvas.
  expect(next.screenShares).toEqual(blank.screenShares);
});

test('on one screen, the canvas is what viewers saw last, and its screen shares can be restored', () => {
  const single = { ...blank, studioScreenMode: 'single' as const };
  // The saved canvas still has a share that viewers no longer saw. The expected list has exactly
  // one entry, so this one has to go and not merely be joined by `slides`.
  const saved = { ...single, screenShares: [{ ...share, id: 'removed a moment ago' }] };
  const next = withShowOnAir(saved, handedOver(single, onAirWith(share)));
  expect(next.screenShares).toMatchObject([{ id: 'slides', unresolved: true, desktopSourceIdHint: 'screen:1' }]);
});

test('a scene that was opened just before the page died, and is not saved as the open one, keeps its own places in 9:16', () => {
  // The scenes differ in `x` alone, so 10 or 20 in the result tells whose places were used.
  const layoutsOf = (x: number) => ({ landscape: {}, portrait: { screens: { slides: { ...place, x } } } });
  const composition = cloneComposition(blank);
  const sceneOf = (id: string, x: number) => ({
    id,
    name: id,
    composition,
    createdAt: 0,
    updatedAt: 0,
    aspectLayouts: layoutsOf(x),
  });
  const single = { ...blank, studioScreenMode: 'single' as const };
  const scenes = [sceneOf('talk', 10), sceneOf('slides', 20)];
  const saved = { ...single, scenes, activeScene: 'talk', aspectLayouts: layoutsOf(10) };
  // The saved state has `talk` open with x = 10, while `slides` was on air. The result has to
  // switch to `slides` and take x = 20 from that scene; keeping the open layout would move the
  // share to the place it has in the other scene.
  const next = withShowOnAir(saved, handedOver(single, { ...onAirWith(share), sceneId: 'slides' }));
  expect(next).toMatchObject({ activeScene: 'slides', aspectLayouts: layoutsOf(20), screenShares: [{ id: 'slides' }] });
});

test("a webinar that was on air resumes as a webinar, and the Studio's own canvas stays as it was", () => {
  const saved = { ...blank, screenShares: [{ ...share, id: 'own' }] };
  const next = withShowOnAir(saved, handedOver(withSystem(blank, 'varbinar'), onAirWith(share)));
  expect([next.system, next.screenShares.map(({ id }) => id)]).toEqual(['varbinar', ['slides']]);
  expect(withSystem(next, 'studio').screenShares).toEqual(saved.screenShares);
});

test('a webinar whose page was gone for two minutes comes back with the host unseen in all scenes, and unheard', async () => {
  const webinar = withSystem({ ...blank, channels: { Mic: { gain: 80, muted: false } } }, 'varbinar');
  const cameraSources = [{ id: 'desk', visible: true, ...place } as CameraSource];
  const composition = { ...cloneComposition(webinar), cameraSources };
  const scenes = ['talk', 'slides'].map((id) => ({ id, name: id, composition, createdAt: 0, updatedAt: 0 }));
  const show = handedOver(webinar, { ...onAirWith(), composition, sceneId: 'talk' });
  // `withShowOnAir` gets no duration. The two minutes can affect the result only through the show
  // that is returned here, so the fallback to the plain `show` below would fail the expectations.
  const left = await askForInterrupted({
    interruptedVero: async () => ({ show, goneForMs: 120_000 }),
  } as unknown as Parameters<typeof askForInterrupted>[0]);
  const next = withShowOnAir({ ...webinar, cameraSources, scenes, activeScene: 'talk' }, left?.show ?? show);
  // The open canvas and the two stored scenes hold separate copies of the camera layer, hence
  // three lists to check. A copy left visible would show the host at the next change of scene.
  const canvases = [next, ...next.scenes.map((scene) => scene.composition)];
  expect(canvases.map((canvas) => canvas.cameraSources.map(({ visible }) => visible))).toEqual([
    [false],
    [false],
    [false],
  ]);
  expect(next.channels.Mic?.muted).toBe(true);
});

test('a recording ends with its page, and the choice for the next broadcast stays', () => {
  for (const recordLocally of [true, false]) {
    // The two flags are opposites in both rounds, so a mix-up of them shows. With both values
    // tried, the default in `blank` cannot pass for the one handed over.
    const recorded = { ...blank, recordLocally, isRecordingLocal: !recordLocally };
    expect(withShowOnAir(blank, handedOver(recorded, onAirWith()))).toMatchObject({
      recordLocally,
      isRecordingLocal: false,
    });
  }
});

test('the host knows what is on air or recorded, and forgets it when the operator ends it', async () => {
  const store = createStore(blank);
  const told: (VeroMemory | null)[] = [];
  let isWanted = false;
  const stored = new Map<string, string>();
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  };
  // Builds a new reader at each call, as the next start of the page would, so it sees what was
  // really written to the storage.
  const cutOff = () => createLastShow(storage).cutOff;
  const reading = createStore({ place: 1 });
  const stop = rememberVero({
    moments: {
      read: () => ({ ...moment, reading: { ...moment.reading, ...reading.getState() } }),
      subscribe: reading.subscribe,
    },
    lastShow: createLastShow(storage),
    store,
    machine: createGoVeroStore(),
    host: { rememberVero: (memory) => told.push(memory) },
    userId: 'ines',
    onAir: createStore(onAirWith()),
    isWanted: () => isWanted,
    isWebinarOpen: () => false,
  });
  // Advancing by 0 ms lets pending promises and due timers run without moving the clock. An idle
  // Studio must tell the host nothing, not even null.
  await vi.advanceTimersByTimeAsync(0);
  expect(told).toEqual([]);
  patch(store, { isRecordingLocal: true });
  await vi.advanceTimersByTimeAsync(0);
  patch(store, { isRecordingLocal: false });
  await vi.advanceTimersByTimeAsync(0);
  // `splice(0)` also empties the list, so each check covers just the messages since the previous
  // one. A recording without a broadcast is remembered too, and its end sends null.
  expect(told.splice(0)).toMatchObject([{ show: { broadcast: 'none', isRecordingLocal: true } }, null]);
  patch(store, { isStartingVero: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(told.splice(0)).toMatchObject([{ show: { broadcast: 'undecided' } }]);
  isWanted = true;
  const veroSetup = { quality: blank.quality, streamTitle: 'Harbour Nights' };
  patch(store, { isStartingVero: false, isVero: true, veroSetup, streamTitle: 'Harbour' });
  // Both patches run before anything asynchronous can, so one message is expected, with the later
  // title.
  patch(store, { streamTitle: 'Harbour Nights' });
  await vi.advanceTimersByTimeAsync(0);
  expect(told.splice(0)).toMatchObject([
    { userId: 'ines', show: { streamTitle: 'Harbour Nights', broadcast: 'running' } },
  ]);
  // Sixty changes of place, from 2 to 61, have to arrive as a single message that carries the last
  // one.
  for (let place = 2; place < 62; place += 1) patch(reading, { place });
  await vi.advanceTimersByTimeAsync(1000);
  expect(told.splice(0)).toMatchObject([{ show: { moment: { reading: { place: 61 } } } }]);
  // The show begins between two changes of the state: its clips start after the host was told of the first.
  patch(store, { destinations: [] });
  // The microtask runs after the patch on the next line, once the test awaits. The last message
  // must still have place 62, or the next page would resume the clips from an outdated position.
  queueMicrotask(() => patch(reading, { place: 62 }));
  patch(store, { receivedDestinationIds: ['web'] });
  await vi.advanceTimersByTimeAsync(1000);
  expect(told.at(-1)).toMatchObject({ show: { moment: { reading: { place: 62 } } } });
  // Nothing changes for an hour, then the battery is empty. The next start has to say when that was.
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(cutOff()?.title).toBe('Harbour Nights');
  // No state changed during the hour, so the stored time has to be renewed by itself, at least
  // once a minute. A missing record counts as 0 and fails the check.
  expect(Date.now() - (cutOff()?.seenAt ?? 0)).toBeLessThanOrEqual(60_000);
  isWanted = false;
  stop();
  expect([told.at(-1), cutOff()]).toEqual([null, undefined]);
});

test('a weekly show that was cut off last time does not seem to have ended today', () => {
  vi.setSystemTime(new Date('2026-12-20T09:30'));
  const hours = 3_600_000;
  // It is Sunday 09:30, and 22.5 hours earlier is Saturday 11:00. In the second case, 166.5 hours
  // earlier is 11:00 on the Sunday before; the weekday alone would read as today, so the date is
  // added.
  expect(endedText('Service', 22.5 * hours)).toBe('“Service” ended on Saturday at 11:00.');
  expect(endedText('Service', (7 * 24 - 1.5) * hours)).toBe('“Service” ended on Sunday 13 December at 11:00.');
});

test('a resumed broadcast waits for its devices, keeps its destinations, and can be ended while it waits', async () => {
  const studio = createTestBroadcast({ veroDestinationIds: ['web'] });
  const feeds: Record<string, unknown> = {};
  const takeOver = () =>
    studio.takeOver({
      veroStartedAt: Date.now(),
      silentForMs: 2000,
      isReady: awaitSources({
        program: onAirWith(share).composition,
        channels: {},
        // Read again while waiting, so adding `feeds.slides` later completes the sources. The key
        // is the id of the screen share.
        captured: () => feeds,
        carriesSound: () => false,
      }),
    });
  takeOver();
  studio.endVero();
  // The sources are still missing after this minute. The ended takeover must not start anything or
  // bring its banner back.
  await studio.pass(60_000);
  expect(studio.state()).toMatchObject({ isStartingVero: false, recoveryBanner: null });

  patch(studio.store, { veroDestinationIds: ['web'] });
  takeOver();
  await studio.pass(5000);
  // Five seconds without the capture of `slides`, and still no start was made, neither by this
  // takeover nor by the one that was ended.
  expect(studio.machine.generation()).toBe(0);
  feeds.slides = {};
  await studio.pass(100);
  studio.world.activeVero = { streamId: 'stream-1', destinations: [{ destinationId: 'web', publishing: false }] };
  await studio.confirm();
  expect(studio.world.requested?.destinations).toMatchObject([{ id: 'web' }]);
  // The service has the picture, and viewers still see nothing.
  await studio.pass(3000);
  expect(studio.state().veroGapSeconds).toBeNull();
  studio.world.activeVero.destinations = [{ destinationId: 'web' }];
  await studio.pass(1000);
  // The gap counts from the silence before the takeover: 2 s, then 5 s and 0.1 s of waiting, 3 s
  // without a publishing destination and 1 s more make 11.1 s, shown as 11.
  expect(studio.state().veroGapSeconds).toBe(11);
});
