import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createOnAirMemory } from './onAirMemory';
import { watchSleep } from './sleepWatch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a page that dies at the wake-up was away for as long as the computer slept, until it has ended its show', () => {
  let sleptMs = 5000;
  const memory = createOnAirMemory({ signedInId: () => 'ines' });
  watchSleep(() => sleptMs, memory.slept);
  const goneForMs = () => memory.interrupted()?.goneForMs;
  memory.remember({ userId: 'ines', show: {} });
  for (const [sleep, gone] of [
    [59_000, 0],
    [120_000, 120_000],
  ] as const) {
    sleptMs += sleep;
    vi.advanceTimersByTime(1000);
    // The page reports its show once a second, perhaps before it has heard of the sleep.
    memory.remember({ userId: 'ines', show: {} });
    expect(goneForMs()).toBe(gone);
  }
  memory.sleepHandled();
  expect(goneForMs()).toBe(0);
});

test('a sleep counts for one show only, also if the page has died at the wake-up', () => {
  const memory = createOnAirMemory({ signedInId: () => 'ines' });
  const show = { userId: 'ines', show: {} };
  memory.remember(show);
  memory.slept(120_000);
  memory.pageGone();
  expect(memory.interrupted()?.goneForMs).toBe(120_000);
  // The next page has taken over, and later it dies, too.
  memory.remember(show);
  memory.pageGone();
  expect(memory.interrupted()?.goneForMs).toBe(0);
});
