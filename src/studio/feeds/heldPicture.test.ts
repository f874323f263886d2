/*
 * Checks how long the last filtered picture is still given out while the filters return nothing.
 * Canvases and pixels are fakes, so the test sees only whether there is a picture, not what it
 * shows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FilterRunner, SourceFilter } from '../filters';
import { createHeldPicture } from './heldPicture';

beforeEach(() => {
  vi.useFakeTimers();
  // Every property except `canvas` reads as a function that does nothing, so any drawing call is
  // accepted.
  const context = new Proxy({}, { get: (_context, name) => (name === 'canvas' ? { width: 1, height: 1 } : () => {}) });
  vi.stubGlobal(
    'ImageData',
    class {
      data = new Uint8ClampedArray(4);
      width = 1;
      height = 1;
    },
  );
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => context;
    },
  );
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const frame = { displayWidth: 1, displayHeight: 1, format: 'I420', copyTo: async () => {} } as unknown as VideoFrame;
const blur = [{ kind: 'backgroundBlur' }] as unknown as SourceFilter[];

test('while a filter has to wait, current viewers keep the last picture, and new ones do not get it', async () => {
  let isReady = true;
  const filters = { run: async () => (isReady ? {} : undefined), nextPicture: () => {} } as unknown as FilterRunner;
  const picture = createHeldPicture(filters);
  const look = async () => {
    await picture.take(frame);
    return (await picture.shown(blur)) !== undefined;
  };
  expect(await look()).toBe(true);
  isReady = false;
  // Each look comes 33 ms after the one before, well within the limit of 500 ms, and renews it. So
  // the old picture may stay for the whole two seconds.
  for (let atMs = 0; atMs < 2000; atMs += 33) {
    vi.advanceTimersByTime(33);
    expect(await look()).toBe(true);
  }
  // A pause of 600 ms is over the limit, so the next look counts as that of a new viewer.
  vi.advanceTimersByTime(600);
  expect(await look()).toBe(false);

  isReady = true;
  expect(await look()).toBe(true);
  // No time passes here, so the viewer still counts as watching. It is `forget` alone that
  // withholds the old picture.
  picture.forget();
  isReady = false;
  expect(await look()).toBe(false);
});
