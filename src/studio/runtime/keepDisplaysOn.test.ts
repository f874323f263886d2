import { expect, test } from 'vitest';
import { createStore, patch } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { keepDisplaysOn } from './keepDisplaysOn';

test('displays stay on while something is recorded, also after the page was hidden', async () => {
  const locks = new Set<object>();
  const request = async () => {
    const lock = { release: async () => void locks.delete(lock) };
    locks.add(lock);
    return lock;
  };
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  const page = { document, navigator: { wakeLock: { request } } } as unknown as Window;
  const store = createStore(createDefaultStudioState(null));
  const settled = () => new Promise((goOn) => setTimeout(goOn));
  const stop = keepDisplaysOn(store, page);
  expect(locks.size).toBe(0);

  patch(store, { isRecordingLocal: true });
  await settled();
  expect(locks.size).toBe(1);
  locks.clear();
  document.dispatchEvent(new Event('visibilitychange'));
  await settled();
  expect(locks.size).toBe(1);
  patch(store, { isRecordingLocal: false });
  await settled();
  expect(locks.size).toBe(0);

  patch(store, { isVero: true });
  stop();
  await settled();
  expect(locks.size).toBe(0);
});
