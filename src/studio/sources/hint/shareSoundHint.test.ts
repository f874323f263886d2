/*
 * Runs createShareSoundHint against a real store, with fake time, invented sound levels and a Map
 * as storage. A test adds or changes channels through share, moves the clock with shownAfter and
 * reads which hint is up. The cases cover the eight seconds of listening, the immediate question
 * in a webinar, and what is remembered for a channel or across a restart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createShareSoundHint } from './shareSoundHint';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const studioWith = (kept = new Map<string, string>()) => {
  const store = createStore(createDefaultStudioState(null));
  const levels: Record<string, number> = {};
  const hint = createShareSoundHint({
    store,
    // A channel without an entry in levels reads 0, so a share is silent unless a test says
    // otherwise.
    levelOf: (name) => levels[name] ?? 0,
    storage: { getItem: (key) => kept.get(key) ?? null, setItem: (key, value) => kept.set(key, value) },
  });
  // The defaults come first and the channel is replaced whole, so a later share('One') also undoes
  // an earlier mute or gain.
  const share = (name: string, fields: Partial<StudioState['channels'][string]> = {}) =>
    store.update((state) => ({
      ...state,
      channels: { ...state.channels, [name]: { type: 'screen-audio', gain: 75, muted: false, ...fields } },
    }));
  const shownAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return hint.shown.getState();
  };
  return { ...hint, store, levels, share, shownAfter };
};

test('a silent share gives one hint after eight seconds; a second share restarts the wait, a fader does not', () => {
  const { share, shownAfter, close } = studioWith();
  share('One');
  expect(shownAfter(6000)).toBeNull();
  share('Two');
  // The second share began a new wait: 7500 ms are 15 samples of 500 ms, one short of 8000,
  // although 13500 ms have passed since the first share.
  expect(shownAfter(7500)).toBeNull();
  share('One', { gain: 40 });
  expect(shownAfter(500)).toBe('silence');
  close({ forGood: false });
  // Muting and unmuting makes the channel a candidate again unless it is remembered as handled.
  share('One', { muted: true });
  share('One');
  expect(shownAfter(9000)).toBeNull();
});

test('a share that was heard briefly, is muted or is not connected gives no hint', () => {
  const { share, shownAfter, levels } = studioWith();
  share('Muted', { muted: true });
  share('Gone', { connected: false });
  share('Heard');
  levels.Heard = 0.1;
  // One sample at 0.1, above the limit of 0.002, takes the channel off the silent list for the
  // rest of the wait.
  shownAfter(500);
  levels.Heard = 0;
  expect(shownAfter(9000)).toBeNull();
});

test('silence is expected if the share leaves out a DAW that has its own channel', () => {
  const { share, shownAfter } = studioWith();
  // A DAW channel counts only if connected is truthy, whereas a share also counts when the field
  // is left out.
  share('Reaper', { type: 'daw-audio', connected: true });
  share('Screen');
  expect(shownAfter(9000)).toBeNull();
});

test('in a webinar the operator chooses at once what the room hears, also of a share that the Studio knows', () => {
  const { store, share, shownAfter, close, levels } = studioWith();
  share('One');
  levels.One = 0.1;
  // The wait ends without a hint, but One is now handled for the Studio. The webinar keeps its own
  // set, so it still asks about One.
  shownAfter(9000);
  store.update((state) => ({ ...state, system: 'varbinar' }));
  expect(shownAfter(0)).toBe('question');
  close({ forGood: false });
  share('One', { muted: true });
  share('One');
  expect(shownAfter(9000)).toBeNull();
});

test('a hint that was hidden for good does not return after a restart, but the other one still appears', () => {
  const kept = new Map<string, string>();
  const before = studioWith(kept);
  before.share('One');
  before.shownAfter(9000);
  before.close({ forGood: true });
  // The same Map stands for storage that outlives a restart, while the handled channels start
  // empty.
  const { store, share, shownAfter } = studioWith(kept);
  share('One');
  expect(shownAfter(9000)).toBeNull();
  store.update((state) => ({ ...state, system: 'varbinar' }));
  expect(shownAfter(0)).toBe('question');
});
