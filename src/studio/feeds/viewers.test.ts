import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HeldPicture } from './heldPicture';
import { createSurfaceViewer } from './viewers';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the page shows every second one of 60 frames, and always the last frame of a movement', async () => {
  const canvas = { width: 0, height: 0, getContext: () => ({}) } as unknown as OffscreenCanvas;
  const size = { width: 640, height: 360 };
  const drawn: number[] = [];
  let frame = 0;
  const picture = {
    size: () => size,
    shown: async () => ({ drawInto: () => drawn.push(frame) }),
  } as unknown as HeldPicture;
  const surface = createSurfaceViewer({ canvas, hasAlpha: false, onBehind: () => surface.show(picture) });
  surface.reshape({ room: size, fit: 'contain' });
  for (frame = 1; frame < 8; frame += 1) {
    await surface.show(picture);
    await vi.advanceTimersByTimeAsync(17);
  }
  // Frame 8 comes at 119 ms, inside the pause that frame 7 began at 102, so it is drawn by the
  // timer that runs out at 144.
  frame = 8;
  await surface.show(picture);
  expect(drawn).toEqual([1, 3, 5, 7]);
  await vi.advanceTimersByTimeAsync(100);
  expect(drawn).toEqual([1, 3, 5, 7, 8]);
});
