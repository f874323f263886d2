/*
 * Runs `keepDisplaysOn` against imitated windows and counts the wake locks they hold as hours of
 * fake time go by. The windows share one store, one window registry and one press counter, while
 * each has its own document and its own lock, as in the running Studio.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StudioWindowRegistry } from '../../../bridge/app/studioWindows';
import { createStore, patch } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { keepDisplaysOn } from './keepDisplaysOn';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const openStudio = () => {
  const locks = new Set<{ document: EventTarget }>();
  const store = createStore(createDefaultStudioState(null));
  const registry = createStore<StudioWindowRegistry>({ windows: [], displays: [] });
  const presses = createStore(0);
  const notePress = () => presses.update((count) => count + 1);
  const openWindow = () => {
    const document = Object.assign(new EventTarget(), { visibilityState: 'visible' });
    // Like a browser, this refuses a lock to a hidden page, so a window that asks at the wrong
    // moment ends up with none.
    const request = async () => {
      if (document.visibilityState === 'hidden') throw new Error('The page is not visible.');
      const lock = { document, release: async () => void locks.delete(lock) };
      locks.add(lock);
      return lock;
    };
    const page = { document, navigator: { wakeLock: { request } } } as unknown as Window;
    /** As the browser does, it also releases the page's lock. */
    const setVisible = (isVisible: boolean) => {
      document.visibilityState = isVisible ? 'visible' : 'hidden';
      // The lock goes before the event is sent, so the window has to ask for a new one when it is
      // shown again.
      for (const lock of locks) if (!isVisible && lock.document === document) locks.delete(lock);
      document.dispatchEvent(new Event('visibilitychange'));
    };
    return { document, setVisible, stop: keepDisplaysOn(store, { registry, presses, notePress }, page) };
  };
  // Even `after(0)` is useful: it moves no clock, but lets pending requests and releases settle
  // before the locks are counted.
  const after = async (hours: number) => {
    await vi.advanceTimersByTimeAsync(hours * 3_600_000);
    return locks.size;
  };
  const show = (mode: string) => registry.update((now) => ({ ...now, windows: [{ mode }] as typeof now.windows }));
  // The first window's members are spread into the result; `openWindow` adds further windows to
  // the same Studio.
  return { store, show, after, openWindow, ...openWindow() };
};

test('displays stay on while something is recorded, also after the page was hidden', async () => {
  const { setVisible, store, after, stop } = openStudio();
  expect(await after(0)).toBe(0);
  patch(store, { isRecordingLocal: true });
  // Five hours is well past the two-hour limit for projectors, which does not apply while the
  // Studio is at work.
  expect(await after(5)).toBe(1);
  setVisible(false);
  expect(await after(0)).toBe(0);
  setVisible(true);
  expect(await after(0)).toBe(1);
  patch(store, { isRecordingLocal: false });
  expect(await after(0)).toBe(0);

  // The window stops while a broadcast still runs, so the lock can only have gone through the
  // cleanup.
  patch(store, { isVero: true });
  stop();
  expect(await after(0)).toBe(0);
});

test('a projector stays on without a show, until two hours after the last press or change of scene', async () => {
  const { document, store, show, after } = openStudio();
  show('windowed');
  expect(await after(0)).toBe(0);
  show('fullscreen');
  expect(await after(1.9)).toBe(1);
  document.dispatchEvent(new Event('keydown'));
  expect(await after(1.9)).toBe(1);
  patch(store, { programTakeEpoch: 1 });
  // By now 5.7 hours have passed, but only 1.9 since the TAKE. Another 0.2 makes 2.1, and the lock
  // is released.
  expect(await after(1.9)).toBe(1);
  expect(await after(0.2)).toBe(0);
  document.dispatchEvent(new Event('pointerdown'));
  expect(await after(0)).toBe(1);
});

test('a projector stays on while the main window is minimized, and counts the presses in that window', async () => {
  const { document, setVisible, show, after, openWindow } = openStudio();
  openWindow();
  show('fullscreen');
  expect(await after(1.9)).toBe(2);
  document.dispatchEvent(new Event('pointerdown'));
  setVisible(false);
  // The hidden window has lost its lock. The visible one was opened 3.8 hours ago and never
  // pressed itself, yet holds on because the shared counter restarted its two hours at the press.
  expect(await after(1.9)).toBe(1);
  expect(await after(0.2)).toBe(0);
});
