/*
 * Runs the switch between the Studio's production and the webinar against a real store, canvas
 * actions and takes, and checks what is exchanged, what is shared and when the switch is refused.
 * `openStudio` prepares the state; each test then switches, changes something and usually switches
 * back. Stage, scenes and mixer have to come back as they were, while guests and mutes follow the
 * people from one production to the other. Time is faked, so a test has to advance the clock
 * itself wherever timers have to run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { patch } from '../store';
import type { ScreenSource } from './composition';
import { createTakes } from './program/takes';
import type { StudioState } from './runtime';
import { changeEveryCanvas, changeLayer, createAutomaticChanges } from './scenes';
import { canvasWith } from './scenes/canvas.fixture';
import { guestChannelId, type StudioAudioChannel } from './sound';
import { createSystems } from './systems';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const screen = (id: string): ScreenSource => ({ id, name: id, x: 0, y: 0, w: 960, h: 540, visible: true });
const GUEST = guestChannelId('ana');
const guest: StudioAudioChannel = { gain: 80, muted: false, type: 'guest', ownership: 'external', removable: false };

/**
 * A Studio in two-screen mode, with different layers on Vero and on Preview. This test is not in an area, because it uses
 * the insides of several.
 */
const openStudio = () => {
  const canvas = canvasWith({ screenShares: [screen('slides')] });
  const { store, logged } = canvas;
  const addLog = (line: string) => logged.push(line);
  const takes = createTakes({ store, isSeen: () => false, trace: () => {}, addLog });
  canvas.actions.createScene('Opening');
  takes.actions.takeProgram();
  vi.advanceTimersByTime(3000);
  // Added after the TAKE, so this text is on the canvas but not on Vero. That difference shows
  // whether a switch mixes up the two pictures.
  canvas.actions.addTextSource();
  vi.advanceTimersByTime(400);
  const { switchSystem } = createSystems({ store, program: takes, addLog }).actions;
  return { ...canvas, takes, switchSystem, vero: () => takes.onAir.getState().composition };
};
/**
 * After a round trip `setAside` holds the webinar, which was not there before, so it cannot take
 * part in the comparison. The epoch is left out as well.
 */
const left = ({ setAside: _waiting, programTakeEpoch: _epoch, ...state }: StudioState) => state;

test('after a visit to the webinar, the canvas, Vero, faders, scenes and undo are unchanged', () => {
  const { store, actions, switchSystem, vero, takes } = openStudio();
  const before = store.getState();
  const veroBefore = vero();
  expect(switchSystem('varbinar')).toBe(true);
  // These are the values of `firstWebinar`: nothing has been set aside yet, so the first visit
  // starts from an empty production.
  expect(store.getState()).toMatchObject({ screenShares: [], textSources: [], scenes: [], studioScreenMode: 'single' });
  expect(vero().screenShares).toEqual([]);

  // Changes there affect only the webinar.
  patch(store, { screenShares: [screen('poll')] });
  vi.advanceTimersByTime(400);
  takes.actions.setStudioScreenMode('studio');
  // The new screen reaches Vero without a TAKE, and asking for two-screen mode changes nothing
  // here: the webinar stays in single mode.
  expect([vero().screenShares.length, store.getState().studioScreenMode]).toEqual([1, 'single']);
  // The last step in the history belongs to the Studio. Undo must not bring its text onto the
  // webinar's canvas.
  actions.undoCanvas();
  expect(store.getState().textSources).toEqual([]);

  switchSystem('studio');
  expect(left(store.getState())).toEqual(left(before));
  expect(vero()).toEqual(veroBefore);
  // The undo takes back the text from `openStudio`, which proves that the history from before the
  // visit still works.
  expect([actions.undoCanvas(), store.getState().textSources]).toEqual([true, []]);
  // On the second visit the webinar comes from `setAside` and not from `firstWebinar`, so the poll
  // is still there.
  switchSystem('varbinar');
  expect(store.getState().screenShares.map(({ id }) => id)).toEqual(['poll']);
});

test('a guest who is taken off the stage of the webinar stays in the other picture, also after an undo there', () => {
  const { store, actions, changeHistory, switchSystem } = openStudio();
  const ana = { ...screen('ana'), relayId: 'ana' };
  const isSeen = () => store.getState().remoteSources.map(({ visible }) => visible);
  patch(store, { remoteSources: [ana] });
  actions.addTextSource();
  vi.advanceTimersByTime(400);
  switchSystem('varbinar');
  patch(store, { remoteSources: [ana] });
  const { inProduction } = createAutomaticChanges({ store, changeHistory });
  // The guest is in both productions under the same id, but only the one on the canvas may hide
  // them.
  inProduction((canvas) => changeLayer(canvas, 'remoteSources', 'ana', (guest) => ({ ...guest, visible: false })));
  expect(isSeen()).toEqual([false]);
  switchSystem('studio');
  actions.undoCanvas();
  // Two texts were added, one in `openStudio` and one here. The undo removes the second, so one is
  // left, and the guest is still visible.
  expect([isSeen(), store.getState().textSources.length]).toEqual([[true], 1]);
});

test('opening the webinar does not count as a TAKE: guests keep seeing Preview until the first one', () => {
  // Built without `openStudio`, which already does a TAKE; the epoch has to start at 0 here.
  const { store } = canvasWith({ screenShares: [screen('slides')] });
  const takes = createTakes({ store, isSeen: () => false, trace: () => {}, addLog: () => {} });
  const { switchSystem } = createSystems({ store, program: takes, addLog: () => {} }).actions;
  switchSystem('varbinar');
  switchSystem('studio');
  expect(store.getState().programTakeEpoch).toBe(0);
  takes.actions.takeProgram();
  switchSystem('varbinar');
  switchSystem('studio');
  expect(store.getState().programTakeEpoch).toBeGreaterThan(0);
});

test('guests are heard in both systems, and stay muted', () => {
  const { store, switchSystem } = openStudio();
  const channels = { ...store.getState().channels, Deck: { gain: 50, muted: false }, [GUEST]: guest };
  patch(store, { channels });
  switchSystem('varbinar');
  // `Deck` is neither the microphone, the master nor a guest, so the first webinar leaves it out.
  // The guest is put after the other channels, and the order of the keys counts in this
  // comparison.
  expect(Object.keys(store.getState().channels)).toEqual(['Mic', 'Master', GUEST]);
  patch(store, { channels: { ...store.getState().channels, [GUEST]: { ...guest, muted: true } } });
  switchSystem('studio');
  // The guest's channel comes from the production that was just left, with its new mute. `Deck`
  // comes back from the one set aside, with its gain of 50.
  expect(store.getState().channels).toEqual({ ...channels, [GUEST]: { ...guest, muted: true } });
});

test('a microphone or a DAW that is muted in one system is muted in both', () => {
  const { store, switchSystem } = openStudio();
  const { Mic, Master } = store.getState().channels;
  if (!Mic || !Master) throw new Error('Both are there from the start.');
  // A channel that does not exist gives `undefined`, which keeps "missing" apart from "not muted".
  const isMuted = () => ['Mic', 'Master', 'Deck', 'Voice'].map((name) => store.getState().channels[name]?.muted);
  const deck: StudioAudioChannel = { gain: 50, muted: true, type: 'manual-external' };
  const voice: StudioAudioChannel = { gain: 50, muted: false, type: 'daw-audio' };
  const open = { Mic: { ...Mic, muted: false }, Master: { ...Master, muted: false }, Deck: { ...deck, muted: false } };
  patch(store, { channels: { ...open, Voice: voice } });
  switchSystem('varbinar');
  // The first webinar takes over only the microphone and the master, so the DAW has to be added by
  // hand.
  patch(store, { channels: { ...store.getState().channels, Voice: voice } });
  switchSystem('studio');
  expect(isMuted()).toEqual([false, false, false, false]);
  patch(store, { channels: { Mic, Master: { ...Master, muted: true }, Deck: deck, Voice: { ...voice, muted: true } } });
  switchSystem('varbinar');
  // `Voice` was set aside unmuted in the webinar and is muted now, because the mute was carried
  // over. The webinar has no `Deck`, and a carried mute must not create one.
  expect(isMuted()).toEqual([Mic.muted, true, undefined, true]);
});

test('a source that ends while the other system is open is also removed from the canvas and Vero that wait', () => {
  const { store, switchSystem, vero } = openStudio();
  switchSystem('varbinar');
  // Returns the same object if there is nothing to remove. The identity check below depends on
  // that.
  const withoutScreens = <Canvas extends { screenShares: ScreenSource[] }>(canvas: Canvas): Canvas =>
    canvas.screenShares.length > 0 ? { ...canvas, screenShares: [] } : canvas;
  store.update((state) => changeEveryCanvas(state, withoutScreens));
  const settled = store.getState();
  store.update((state) => changeEveryCanvas(state, withoutScreens));
  // `toBe` compares identity: a second pass without anything to remove must not produce a new
  // state.
  expect(store.getState()).toBe(settled);
  switchSystem('studio');
  // The slides were there before the TAKE, so they waited both on the canvas and in the picture
  // for Vero. Neither may bring them back.
  expect([store.getState().screenShares, vero().screenShares]).toEqual([[], []]);
});

// Each row holds the words for the title, the fields that block the switch, and the end of the
// expected log line. The recovery banner has to block by itself, without `isVero`.
test.each<[string, Partial<StudioState>, string]>([
  ['live', { isVero: true }, 'End the live broadcast before switching.'],
  [
    'coming back on air',
    { recoveryBanner: { phase: 'recovering', message: '' } },
    'End the live broadcast before switching.',
  ],
  ['recording', { isRecordingLocal: true }, 'Stop the recording before switching.'],
])('while %s the system cannot be changed, and the log says why', (_what, fields, reason) => {
  const { store, switchSystem, logged } = openStudio();
  patch(store, fields);
  const before = store.getState();
  // The state is compared as a whole, so a refused switch may not leave even a partial change.
  expect([switchSystem('varbinar'), store.getState()]).toEqual([false, before]);
  expect(logged.at(-1)).toBe(`[system] not switching to Webinar: ${reason}`);
});
