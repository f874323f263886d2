/*
 * Plays named steps into a real store and compares the calls that `watchShowStart` makes, in their
 * order, with the words each row expects. Time is faked, so `wait` lets the ten seconds after
 * which an unconfirmed show begins pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { watchShowStart } from './broadcasting';
import type { StudioState } from './state';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const NOTHING: Partial<StudioState> = { isVero: false, isStartingVero: false, recoveryBanner: null, veroFailure: null };
/**
 * Only `press` empties the receivers; `sent` leaves them as they were.
 */
const STEPS: Record<string, Partial<StudioState>> = {
  press: { ...NOTHING, isStartingVero: true, receivedDestinationIds: [] },
  sent: { ...NOTHING, isVero: true },
  received: { ...NOTHING, isVero: true, receivedDestinationIds: ['hall'] },
  lost: { ...NOTHING, recoveryBanner: { phase: 'recovering' } as StudioState['recoveryBanner'] },
  failed: { ...NOTHING, veroFailure: {} as StudioState['veroFailure'] },
  end: NOTHING,
};

// In `press sent lost wait sent received` the loss cancels the running timer, so the wait starts
// nothing and `received` gives the one `started`.
test.each([
  ['press sent received', 'pressed started'],
  ['press sent', 'pressed'],
  ['press sent wait', 'pressed started'],
  ['press sent wait received', 'pressed started'],
  ['press end', 'pressed'],
  ['press sent received lost sent received', 'pressed started'],
  ['press sent received failed press sent received', 'pressed started'],
  ['press sent lost wait sent received', 'pressed started'],
  ['press sent received end press sent received', 'pressed started pressed started'],
  ['takeover press sent received', ''],
  ['takeover press sent received end press sent received', 'pressed started'],
  ['takeover end press sent received', 'pressed started'],
  ['press sent stop received wait', 'pressed'],
])('%s: %s', async (steps, expected) => {
  const store = createStore<StudioState>(createDefaultStudioState(null));
  const heard: string[] = [];
  // The watcher first looks in a microtask, after the first step is patched in. A takeover
  // therefore meets a running show, not the idle default that would reset `hasBegun`.
  const stop = watchShowStart(
    store,
    { onPress: () => heard.push('pressed'), onStart: () => heard.push('started') },
    steps.startsWith('takeover'),
  );
  for (const step of steps.split(' ').filter((one) => one !== 'takeover')) {
    if (step === 'stop') stop();
    else if (step === 'wait') vi.advanceTimersByTime(10_000);
    // An attempt that ends leaves no broadcast for a moment.
    else for (const fields of [NOTHING, STEPS[step] as Partial<StudioState>]) patch(store, fields);
    // Lets the queued look run between steps. Without it `press end` would merge into one look at
    // an idle Studio and report nothing.
    await Promise.resolve();
  }
  expect(heard.join(' ')).toBe(expected);
});
