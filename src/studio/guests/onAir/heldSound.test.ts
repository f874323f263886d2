/*
 * Drives `letGuestsHear` with a bare store, a sound whose running state the test controls, and
 * notices that only record their title. `after` applies a change, lets two seconds of fake time
 * pass and returns the title still open, or an empty string.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch, type StudioState } from '../../runtime';
import { letGuestsHear } from './heldSound';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the operator is asked to click while guests hear nothing, unless a broadcast asks already', async () => {
  const store = createStore({
    audiencePicture: null,
    relays: [],
    contributorSession: { phase: 'idle' },
    isVero: false,
    isStartingVero: false,
    recoveryBanner: null,
  } as unknown as StudioState);
  // An empty object is enough to count as an audience that receives the show.
  const audiencePicture = {} as StudioState['audiencePicture'];
  let isRunning = false;
  let shown = '';
  const stop = letGuestsHear({
    store,
    tapMaster: () => ({ track: {} as MediaStreamTrack, isRunning: () => isRunning, dispose: () => {} }),
    notices: {
      showNoticeModal: ({ title }) => {
        shown = title;
      },
      closeNoticeModal: () => {
        shown = '';
      },
    },
  });
  const after = async (change: Partial<StudioState>) => {
    patch(store, change);
    await vi.advanceTimersByTimeAsync(2000);
    return shown;
  };
  expect(await after({})).toBe('');
  expect(await after({ audiencePicture })).toBe('Click anywhere to be heard again');
  expect(await after({ isStartingVero: true })).toBe('');
  expect(await after({ isStartingVero: false })).toBe('Click anywhere to be heard again');
  // Nothing in the store changes here, so the notice closes only if the waiting itself asks
  // `isRunning` again.
  isRunning = true;
  expect(await after({})).toBe('');
  stop();
});
