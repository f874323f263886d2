import { expect, test, vi } from 'vitest';
import type { PageJob } from './pageWorker';

test('a page that is late gets one empty picture, in its own size', async () => {
  const frames: unknown[] = [];
  let tell = (_job: { data: PageJob }) => {};
  vi.stubGlobal('addEventListener', (_kind: string, listener: typeof tell) => {
    tell = listener;
  });
  vi.stubGlobal(
    'VideoFrame',
    class {
      constructor(
        readonly pixels: Uint32Array,
        readonly shape: VideoFrameBufferInit,
      ) {}
    },
  );
  // Imported after the stubs, because the module registers its listener as it loads.
  await import('./pageWorker');
  tell({
    data: {
      frames: new WritableStream({ write: (frame) => void frames.push(frame) }),
      page: { width: 640, height: 360 },
    },
  });
  tell({ data: { isLate: true } });
  // The second message adds no frame: `hasShown` is set before the first write is awaited.
  tell({ data: { isLate: true } });
  await new Promise((written) => setTimeout(written));
  expect(frames).toMatchObject([{ shape: { displayWidth: 640, displayHeight: 360, codedWidth: 32, codedHeight: 32 } }]);
  expect((frames as { pixels: Uint32Array }[])[0]?.pixels).toEqual(new Uint32Array(32 * 32));
  vi.unstubAllGlobals();
});
