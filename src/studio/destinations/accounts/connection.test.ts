/*
 * Follows the state of a connection through its steps and checks the time limit of an attempt. The
 * step functions change the state only while the given platform is the pending one, and otherwise
 * return the same object. The time limit is checked with fake timers, which the hooks install
 * before each test and remove afterwards, so that minutes pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import {
  clearPendingConnection,
  connectionResultHasPlatform,
  markConnectionFinishing,
  markConnectionWaiting,
  runPlatformConnection,
} from './connection';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a connection goes from waiting to finishing to done; another platform changes nothing', () => {
  const opened: StudioState = {
    ...createDefaultStudioState(null),
    platformLoading: true,
    platformLoadingKey: 'twitch',
    platformConnectionPendingKey: 'twitch',
  };
  const waiting = markConnectionWaiting(opened, 'twitch', 'Continue in your browser.');
  expect(waiting).toMatchObject({ platformLoading: false, platformConnectionPendingKey: 'twitch' });
  const finishing = markConnectionFinishing(waiting, 'twitch', 'Connecting…');
  expect(finishing).toMatchObject({ platformConnectionFinishing: true, platformError: { message: 'Connecting…' } });
  expect(markConnectionWaiting(finishing, 'kick', 'x')).toBe(finishing);
  expect(clearPendingConnection(finishing, 'kick')).toBe(finishing);
  expect(clearPendingConnection(finishing, 'twitch')).toMatchObject({
    platformConnectionPendingKey: null,
    platformError: null,
  });
});

// Names are compared after normalizing, so ' YouTube ' equals youtube. An empty platform matches
// nothing, even an account whose platform is empty too.
test.each([
  [{ status: 'connected', accounts: [{ platform: ' YouTube ' }] }, 'youtube', true],
  [{ status: 'pending', accounts: [{ platform: 'youtube' }] }, 'youtube', false],
  [{ status: 'connected', accounts: [{ platform: '' }] }, '', false],
  [{ status: 'connected' }, 'youtube', false],
])('%j has %s: %s', (result, platform, expected) => {
  expect(connectionResultHasPlatform(result, platform)).toBe(expected);
});

test('a service that does not answer has a minute and a half; an operator in the browser has longer', async () => {
  const cancel = vi.fn(async () => {});
  let setBrowser = (_isThere: boolean) => {};
  const watchBrowser = (changed: typeof setBrowser) => {
    setBrowser = changed;
  };
  // This promise never settles, so only the timer can end the attempt.
  const connect = () => new Promise(() => {});
  // The call hands over its browser callback before it returns, so setBrowser is the real one
  // below. The catch is attached at once to keep the later rejection from being unhandled.
  const failed = runPlatformConnection({ connect, cancel, watchBrowser }).catch((error) => error.name);
  await vi.advanceTimersByTimeAsync(89_999);
  setBrowser(true);
  await vi.advanceTimersByTimeAsync(200_000);
  // Leaving the browser starts a full new 90,000 ms, not the 1 ms that was left. Hence 89,999 ms
  // more do not cancel, and the next one does.
  setBrowser(false);
  await vi.advanceTimersByTimeAsync(89_999);
  expect(cancel).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(await failed).toBe('PlatformConnectionTimeoutError');
  expect(cancel).toHaveBeenCalledTimes(1);
});
