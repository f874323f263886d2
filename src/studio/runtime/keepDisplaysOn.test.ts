import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StudioWindowRegistry } from '../../../bridge/app/studioWindows';
import { createStore, patch } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { keepDisplaysOn } from './keepDisplaysOn';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const openStudio = () => {
  const locks = new Set<object>();
  const request = async () => {
    const lock = { release: async () => void locks.delete(lock) };
    locks.add(lock);
    return lock;
  };
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  const page = { document, navigator: { wakeLock: { request } } } as unknown as Window;
  const store = createStore(createDefaultStudioState(null));
  const registry = createStore<StudioWindowRegistry>({ windows: [], displays: [] });
  const presses = createStore(0);
  const after = async (hours: number) => {
    await vi.advanceTimersByTimeAsync(hours * 3_600_000);
    return locks.size;
  };
  return { locks, document, store, registry, presses, after, stop: keepDisplaysOn(store, { registry, presses }, page) };
};

test('displays stay on while something is recorded, also after the page was hidden', async () => {
  const { locks, document, store, after, stop } = openStudio();
  expect(await after(0)).toBe(0);
  patch(store, { isRecordingLocal: true });
  expect(await after(5)).toBe(1);
  locks.clear();
  document.dispatchEvent(new Event('visibilitychange'));
  expect(await after(0)).toBe(1);
  patch(store, { isRecordingLocal: false });
  expect(await after(0)).toBe(0);

  patch(store, { isVero: true });
  stop();
  expect(await after(0)).toBe(0);
});

test('a projector stays on before the show, until two hours after the last press', async () => {
  const { document, registry, presses, after } = openStudio();
  const show = (mode: string) => registry.update((now) => ({ ...now, windows: [{ mode }] as typeof now.windows }));
  show('windowed');
  expect(await after(0)).toBe(0);
  show('fullscreen');
  expect(await after(1.9)).toBe(1);
  document.dispatchEvent(new Event('keydown'));
  expect(await after(1.9)).toBe(1);
  presses.update((count) => count + 1);
  expect(await after(1.9)).toBe(1);
  expect(await after(0.2)).toBe(0);
  document.dispatchEvent(new Event('pointerdown'));
  expect(await after(0)).toBe(1);
});
