/*
 * Runs createSilentShareHint with fake time, adjustable levels and a Map as storage. Shares are
 * put into a real store, the clock is moved on, and isShown tells whether the notice would be
 * open. The cases cover the length of the wait, the channels that are left out and the choice to
 * hide the notice for good.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createSilentShareHint } from './silentShareHint';

// The fake clock must be in place before a share is added, since that starts the sampling
// interval.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const studioWith = (kept = new Map<string, string>()) => {
  const store = createStore(createDefaultStudioState(null));
  const levels: Record<string, number> = {};
  const hint = createSilentShareHint({
    store,
    levelOf: (name) => levels[name] ?? 0,
    storage: { getItem: (key) => kept.get(key) ?? null, setItem: (key, value) => kept.set(key, value) },
  });
  const share = (name: string, fields: Partial<StudioState['channels'][string]> = {}) =>
    store.update((state) => ({
      ...state,
      channels: { ...state.channels, [name]: { type: 'screen-audio', gain: 75, muted: false, ...fields } },
    }));
  const isShownAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return hint.isShown.getState();
  };
  return { ...hint, levels, share, isShownAfter };
};

test('a silent share is told after eight seconds, once; a second share begins them again, a fader does not', () => {
  const { share, isShownAfter, close } = studioWith();
  share('One');
  expect(isShownAfter(6000)).toBe(false);
  share('Two');
  // 7500 ms after the second share only 15 of the 16 samples are done. The gain change below does
  // not restart the count, so 500 ms more complete it.
  expect(isShownAfter(7500)).toBe(false);
  share('One', { gain: 40 });
  expect(isShownAfter(500)).toBe(true);
  close({ forGood: false });
  share('One', { muted: true });
  share('One');
  expect(isShownAfter(9000)).toBe(false);
});

test('a share that was heard for a moment, is muted or is not connected is not told', () => {
  const { share, isShownAfter, levels } = studioWith();
  share('Muted', { muted: true });
  share('Gone', { connected: false });
  share('Heard');
  levels.Heard = 0.1;
  // The level is read at 500 ms, so this step is needed for the sound to be noticed before it
  // drops to 0.
  isShownAfter(500);
  levels.Heard = 0;
  expect(isShownAfter(9000)).toBe(false);
});

test('an operator who has had enough is not told at the next start', () => {
  const kept = new Map<string, string>();
  // close stores the choice even though no notice is open, so no share is needed here.
  studioWith(kept).close({ forGood: true });
  const { share, isShownAfter } = studioWith(kept);
  share('One');
  expect(isShownAfter(9000)).toBe(false);
});
