/*
 * Plays the intake's part against one source input: it takes orders, delivers frames and moves a
 * clock by hand. A fake bitmap has its sequence number as its width, so a test can tell which
 * frame is shown, and it leaves the `open` set when it is closed, so a leak can be seen.
 * Deliveries answer the latest edition ordered unless a test names another, since the input judges
 * by edition and key whether a frame serves a want.
 */
import { expect, test } from 'vitest';
import { type PicturePlacement, stageFor, type VideoLayer } from '../../drawing';
import type { Want } from '../../feeds';
import { addSourceFilter, filterChainSignature } from '../../filters';
import { createSourceInput } from './sourceInput';

/**
 * A waiting frame is passed over for a later one once it is older than 1.5 of these, 49.5 ms.
 */
const FRAME_MS = 33;
const SIZE = { width: 1280, height: 720 };
const layer = { type: 'camera', box: { x: 0, y: 0, w: 480, h: 270 }, rotation: 0 } as VideoLayer;

const inputWanting = (...first: string[]) => {
  const open = new Set<number>();
  let edition = 0;
  let now = 0;
  const input = createSourceInput(() => now);
  const connect = () => input.connect((order) => (edition = order.edition));
  const want = (...keys: string[]) =>
    input.order(keys.map((key): Want => ({ key, layer, stage: stageFor('landscape', SIZE) })));
  // Connected before the first order, so that the order reaches the callback and `edition` becomes
  // 1.
  connect();
  want(...first);
  return {
    ...input,
    open,
    connect,
    want,
    pass: (ms: number) => {
      now += ms;
    },
    // A delivery with no size and no bitmap, though it does name the key, with `null` for its
    // placement.
    answerWithoutFrame: () => input.receive({ edition, sequence: 0, bitmaps: [], placed: { small: null } }),
    // Sets the clock to `atMs` rather than adding to it. `keys` are the sizes that this frame
    // holds, all from the same bitmap.
    arrive: (sequence: number, atMs: number, keys = first, answers = edition) => {
      open.add(sequence);
      const bitmap = { width: sequence, close: () => open.delete(sequence) } as unknown as ImageBitmap;
      const placement = { crop: { x: 0, y: 0, w: 1, h: 1 }, isBackdrop: false } as PicturePlacement;
      const placed = Object.fromEntries(keys.map((key) => [key, { placement, bitmap: 0, filters: '' }]));
      now = atMs;
      input.receive({ edition: answers, sequence, size: SIZE, bitmaps: [bitmap], placed });
    },
    shownAt: (atMs: number, key = 'small') => {
      input.advance(atMs, FRAME_MS, [key]);
      return input.pictureOf(key)?.bitmap.width;
    },
  };
};

// Frames 1 and 2 both come before the tick at 33. That tick takes 1 and leaves 2 queued; at 66
// frame 2 is 34 ms old, still under 49.5, and is shown. Frame 3 then arrives in time for 99.
test('a camera with unevenly timed frames loses none', () => {
  const input = inputWanting('small');
  input.arrive(1, 1);
  input.arrive(2, 32);
  const shown = [input.shownAt(33), input.shownAt(66)];
  input.arrive(3, 67);
  expect([...shown, input.shownAt(99)]).toEqual([1, 2, 3]);
});

// The queue holds two, so frames 1 and 2 are closed on arrival of 3 and 4. At 170 frame 3 is 71 ms
// old and is passed over, while 4 is 38 ms old and stays.
test('after a pause the newest frame is shown, and all earlier ones are closed', () => {
  const input = inputWanting('small');
  for (const sequence of [1, 2, 3, 4]) input.arrive(sequence, sequence * FRAME_MS);
  expect(input.shownAt(170)).toBe(4);
  expect([...input.open]).toEqual([4]);
  // Wanting nothing closes the current picture, and a frame that arrives afterwards is closed at
  // once.
  input.want();
  input.arrive(5, 180);
  expect([...input.open]).toEqual([]);
});

test('a cut skips a waiting frame that lacks its size', () => {
  const input = inputWanting('small');
  input.arrive(1, 0);
  input.want('small', 'large');
  expect(input.isReady('large')).toBe(false);
  // Both frames are now queued. Frame 1 is young enough to be shown, but lacks `large`, so the
  // tick goes straight on to 2.
  input.arrive(2, 10, ['small', 'large']);
  expect([input.isReady('large'), input.shownAt(20, 'large')]).toEqual([true, 2]);
});

test('a size that is requested again does not show the old picture from its last request', () => {
  const input = inputWanting('small', 'large');
  input.arrive(1, 0);
  input.want('small');
  // `small` has been wanted since edition 1 and is served by the frame of that edition. `large`
  // was dropped in edition 2 and counts from 3, so the same frame no longer serves it, though it
  // holds the key.
  input.want('small', 'large');
  expect([input.isReady('small'), input.isReady('large')]).toEqual([true, false]);
});

test('the last picture stays until a source delivers a new size, or its new intake delivers anything', () => {
  const input = inputWanting('small');
  input.arrive(1, 0);
  input.want('large');
  expect([input.isReady('large'), input.isAwaited('small'), input.shownAt(20, 'large')]).toEqual([false, false, 1]);
  input.arrive(2, 40, ['large']);
  // The wants are asked for again under a new edition, so frame 2 no longer counts as ready but
  // can still stand in.
  input.connect();
  // An answer without a frame does not displace a picture that is there.
  input.answerWithoutFrame();
  expect([input.isReady('large'), input.shownAt(60, 'large')]).toEqual([false, 2]);
  // A new intake may count from 1 again: the edition tells its frames from the old ones, not the
  // sequence.
  input.arrive(1, 80, ['large']);
  expect([input.isReady('large'), input.shownAt(90, 'large')]).toEqual([true, 1]);
});

// The limit is 5000 ms from the first order: 3000 is within it, 6000 is not. An answer without a
// frame still makes the key ready, because it settles that there is nothing to wait for.
test("a source's first picture is worth waiting for, but not one that never comes", () => {
  const input = inputWanting('small');
  input.pass(3000);
  expect(input.isAwaited('small')).toBe(true);
  input.pass(3000);
  expect(input.isAwaited('small')).toBe(false);
  input.answerWithoutFrame();
  expect(input.isReady('small')).toBe(true);
});

test('while a filter’s slider moves, a layer that waits for its picture does not go back to an earlier position', () => {
  const filters = addSourceFilter([], 'chromaKey');
  const wantAt = (position: number): Want => ({
    key: `at ${position}`,
    layer: { ...layer, id: 'camera', filters } as VideoLayer,
    stage: stageFor('landscape', SIZE),
  });
  const input = createSourceInput(() => 0);
  input.connect(() => {});
  input.order([wantAt(10), wantAt(20)]);
  const placement = { crop: { x: 0, y: 0, w: 1, h: 1 }, isBackdrop: false } as PicturePlacement;
  const placedAs = (bitmap: number) => ({ placement, bitmap, filters: filterChainSignature(filters) });
  // As large as each other.
  const bitmaps = [10, 20].map((width) => ({ width, height: 200 / width }) as ImageBitmap);
  const placed = { 'at 10': placedAs(0), 'at 20': placedAs(1) };
  input.receive({ edition: 1, sequence: 1, size: SIZE, bitmaps, placed });
  input.advance(0, FRAME_MS, []);
  const shownAt = (position: number) => input.pictureOf(`at ${position}`)?.bitmap.width;
  // The order matters: reading position 20 last makes it the key that the layer `camera` was last
  // drawn with, and that one then stands in for 30.
  const shown = [shownAt(10), shownAt(20)];
  input.order([wantAt(20), wantAt(30)]);
  expect([...shown, shownAt(30)]).toEqual([10, 20, 20]);
});
