/*
 * Runs `createBorderCrop` against small stores, prepared pictures and a fake clock. `shareWith`
 * builds one share with its feed and one undo step, and the tests then advance the time and
 * compare the crop with the number of pictures read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Box, sameCrop } from '../../composition';
import type { SourceFeed } from '../../feeds';
import { createStore, patch, type StudioState } from '../../runtime';
import type { RecordedCanvas } from '../../scenes';
import { createDefaultStudioState } from '../../studioState';
import { createBorderCrop } from './borderCrop';

// The fake clock has to be in place before `shareWith` runs, or the looks would be timed by the
// real one.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const SIZE = { width: 400, height: 200 };
const WINDOW = { id: 'w', name: 'Slides', x: 0, y: 0, w: 400, h: 200, desktopSourceId: 'window:7' };

/** A black picture with a light area in this place. */
const pictureWith = ({ x, y, w, h }: Box) => {
  const data = new Uint8ClampedArray(4 * SIZE.width * SIZE.height);
  // Each pixel takes four bytes, and the end of `fill` is exclusive. For `LETTERBOX`, row 20 fills
  // bytes 32000 to 33599, and the last light row is 179.
  for (let row = y; row < y + h; row += 1) data.fill(200, 4 * (row * SIZE.width + x), 4 * (row * SIZE.width + x + w));
  return { ...SIZE, data } as ImageData;
};
/**
 * Bars of 20 rows above and below in a height of 200, which makes a crop with y 0.1 and h 0.8.
 */
const LETTERBOX = pictureWith({ x: 0, y: 20, w: 400, h: 160 });

const shareWith = (share: Partial<StudioState['screenShares'][number]>, ...pictures: ImageData[]) => {
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    screenShares: [{ ...WINDOW, ...share }],
  });
  const sources = createStore<Readonly<Record<string, SourceFeed>>>({});
  // The step has another name than the live share, which shows whether a crop is written into it
  // without replacing the rest.
  let steps = [{ ...store.getState(), screenShares: [{ ...WINDOW, ...share, name: 'Mail' }] } as RecordedCanvas];
  const running = createStore<ReadonlyMap<symbol, string>>(new Map());
  // Counts the looks and also picks the picture. When the pictures run out, the last one is
  // repeated.
  let reads = 0;
  const dispose = createBorderCrop({
    store,
    feeds: { sources, readPixels: async () => pictures[Math.min(reads++, pictures.length - 1)] },
    transforms: { running },
    changeHistory: (change) => {
      steps = steps.map(change);
    },
  });
  // The key must be the id of the share, `w`. The size can be changed without changing the
  // pictures.
  const arrive = (size = SIZE) => sources.update(() => ({ w: { size } as SourceFeed }));
  arrive();
  return {
    store,
    running,
    dispose,
    arrive,
    reads: () => reads,
    share: () => store.getState().screenShares[0],
    step: () => steps[0]?.screenShares[0],
  };
};

test('steady bars are cut away after two looks, and the box stays', async () => {
  const { share, store, arrive, reads } = shareWith({}, LETTERBOX);
  await vi.advanceTimersByTimeAsync(900);
  expect(share()?.crop).toBeUndefined();
  await vi.advanceTimersByTimeAsync(200);
  expect(share()).toMatchObject({ x: 0, y: 0, w: 400, h: 200 });
  expect(sameCrop(share()?.crop, { x: 0, y: 0.1, w: 1, h: 0.8 })).toBe(true);

  // What the operator uncovers stays visible until the window changes its size.
  patch(store, { screenShares: [{ ...WINDOW, borderCut: share()?.borderCut }] });
  // `borderCut` was kept while the crop was dropped, which marks the bars as uncovered by hand.
  // The count stays at 2, so the window is not even read again.
  await vi.advanceTimersByTimeAsync(5000);
  expect([share()?.crop, reads()]).toEqual([undefined, 2]);
  arrive({ width: 800, height: 400 });
  await vi.advanceTimersByTimeAsync(1100);
  expect(share()?.crop).toBeDefined();
});

test('a film that fills the window is uncovered again, and a fade to black changes nothing', async () => {
  // With a height of 0 no row is filled, so the whole picture is black.
  const black = pictureWith({ x: 0, y: 0, w: 0, h: 0 });
  const film = pictureWith({ x: 0, y: 0, w: 400, h: 200 });
  // Two looks make the cut, the two black ones must leave it, and the film is then repeated until
  // the crop is widened to the whole picture.
  const { share, step } = shareWith({}, LETTERBOX, LETTERBOX, black, black, film);
  await vi.advanceTimersByTimeAsync(6000);
  const cut = { crop: { y: 0.1, h: 0.8 } };
  expect([share(), step()]).toMatchObject([cut, cut]);
  await vi.advanceTimersByTimeAsync(3000);
  const whole = { crop: { x: 0, y: 0, w: 1, h: 1 } };
  // Undo brings back the earlier name, not the cut.
  expect([share(), step()]).toMatchObject([whole, { ...whole, name: 'Mail' }]);
});

// The last column is the number of looks within ten seconds: 6 if the picture is examined without
// result, 0 if the share is ruled out before any reading. The bars that differ are 10 rows above
// and 40 below.
test.each([
  ['a black terminal with text at its top left', {}, [pictureWith({ x: 0, y: 0, w: 300, h: 120 })], 6],
  ['bars that differ', {}, [pictureWith({ x: 0, y: 10, w: 400, h: 150 })], 6],
  [
    'bars that move',
    {},
    [LETTERBOX, pictureWith({ x: 40, y: 0, w: 320, h: 200 }), LETTERBOX, pictureWith({ x: 0, y: 0, w: 400, h: 200 })],
    6,
  ],
  ['a whole display', { desktopSourceId: 'screen:1' }, [LETTERBOX], 0],
  ['a share that waits for its display', { desktopSourceId: '', desktopSourceIdHint: 'screen:1' }, [LETTERBOX], 0],
  ['a locked share', { locked: true }, [LETTERBOX], 0],
])('%s stays as it is', async (_name, given, pictures, looks) => {
  const { share, reads } = shareWith(given, ...pictures);
  // The whole share is compared, so a `borderCut` written without a crop would fail as well.
  const before = share();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([share(), reads()]).toEqual([before, looks]);
});

test('nothing is cropped while the operator moves a share, and their own crop stays', async () => {
  const { share, store, running, reads } = shareWith({}, LETTERBOX);
  // An entry in `running` stands for a movement in progress. The 1500 ms that follow are longer
  // than the 1100 ms after which the first test finds its crop.
  running.update(() => new Map([[Symbol('drag'), 'screen:w']]));
  await vi.advanceTimersByTimeAsync(1500);
  expect(reads()).toBe(0);
  // Set before `running` is emptied, so the share is at no time both at rest and without a crop.
  const crop = { x: 0.2, y: 0, w: 0.8, h: 1 };
  patch(store, { screenShares: [{ ...WINDOW, crop }] });
  running.update(() => new Map());
  await vi.advanceTimersByTimeAsync(5000);
  expect([share()?.crop, reads()]).toEqual([crop, 0]);
});
