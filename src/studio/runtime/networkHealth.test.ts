/*
 * Checks how soon the stored network state follows the service, and which answer counts when two
 * checks overlap. Fake timers drive both the repeated checks and the delayed answers. Each test
 * gets its own store and reads the result back from it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore, patch } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { createNetworkHealth } from './networkHealth';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const watching = (answers: () => Promise<object>) => {
  const store = createStore(createDefaultStudioState(null));
  // `onLine` stays true, so a stored "offline" can only come from the service's answer.
  const page = Object.assign(new EventTarget(), { navigator: { onLine: true } }) as unknown as Window;
  const bridge = { network: { health: answers } } as unknown as VarNeloBridge;
  const { refreshNetworkHealth } = createNetworkHealth({ store, bridge, page });
  return { store, refreshNetworkHealth, isOnline: () => store.getState().networkHealth.online };
};

// Off air a check is due after 15 seconds, so 20 are enough. During a show the next 5-second tick
// already asks. Once offline, both cases recover within 5 seconds.
test.each([
  { when: 'off air', isRecordingLocal: false, withinMs: 20_000 },
  { when: 'during a show', isRecordingLocal: true, withinMs: 5000 },
])('$when, a service that has died does not stay "online"', async ({ isRecordingLocal, withinMs }) => {
  let isUp = true;
  const { store, refreshNetworkHealth, isOnline } = watching(async () => ({
    online: isUp,
    latencyMs: isUp ? 32 : null,
  }));
  patch(store, { isRecordingLocal });
  await refreshNetworkHealth();
  isUp = false;
  await vi.advanceTimersByTimeAsync(withinMs);
  expect(isOnline()).toBe(false);
  isUp = true;
  await vi.advanceTimersByTimeAsync(5000);
  expect(isOnline()).toBe(true);
});

test('a late answer does not change the state', async () => {
  const waits = [3000, 10];
  const { refreshNetworkHealth, isOnline } = watching(async () => {
    const [wait = 0] = waits.splice(0, 1);
    await new Promise((later) => setTimeout(later, wait));
    return { online: wait < 1000 };
  });
  // Not awaited, because its answer needs the clock to move. It would say "offline" at 3000 ms,
  // but the check begun at 100 ms has replaced it.
  refreshNetworkHealth();
  await vi.advanceTimersByTimeAsync(100);
  refreshNetworkHealth();
  await vi.advanceTimersByTimeAsync(3000);
  expect(isOnline()).toBe(true);
});
