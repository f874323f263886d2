/*
 * Tests the order of decoding, the replacement of tokens and the waiting times of the picture
 * library. A fake decoder and fake timers make each load take an exact time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPictureLibrary } from './pictureLibrary';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', { location: { href: 'http://studio.localhost/' } });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * `held` mirrors what the painter would have: a token given with a bitmap is added, one without is
 * removed. Reading `decoding()` empties it, so each check sees only what has started since.
 */
const libraryWith = (tookMs = 10, isBroken = false) => {
  const decoding: string[] = [];
  const held = new Set<string>();
  const library = createPictureLibrary({
    give: (token, bitmap) => void held[bitmap ? 'add' : 'delete'](token),
    onChange: () => {},
    decodePicture: async (address, longestSide) => {
      decoding.push(`${address.at(-1)} ${longestSide}`);
      await new Promise((done) => setTimeout(done, tookMs));
      if (isBroken) throw new Error('The file is gone.');
      // Without a width and height the library's size comparison is false, so a crop can still ask
      // for a larger version.
      return { close: () => {} } as ImageBitmap;
    },
  });
  return { ...library, held, decoding: () => decoding.splice(0) };
};

test('visible pictures are decoded at once, later ones one after the other', async () => {
  const library = libraryWith();
  library.loadLater(['a', 'b', 'c']);
  await vi.advanceTimersByTimeAsync(0);
  expect(library.decoding()).toEqual(['a 1920']);
  library.load([{ url: 'c' }]);
  expect(library.decoding()).toEqual(['c 1920']);
  // The queue reaches "b" when "a" ends at 10 ms, and then skips "c", which has already started.
  await vi.advanceTimersByTimeAsync(50);
  expect(library.decoding()).toEqual(['b 1920']);
  expect(['a', 'b', 'c'].every(library.tokenOf)).toBe(true);
});

test('a cropped picture gets more pixels, and the smaller version stays until they have loaded', async () => {
  const library = libraryWith();
  library.load([{ url: 'a' }]);
  await vi.advanceTimersByTimeAsync(10);
  const small = library.tokenOf('a');
  // The smaller side counts: 1 / 0.4 is 2.5, rounded up to the power of two 4, and 4 * 1920 is
  // 7680.
  const crop = { x: 0, y: 0, w: 0.4, h: 0.5 };
  library.load([{ url: 'a', crop }]);
  expect(library.decoding()).toEqual(['a 1920', 'a 7680']);
  expect(library.tokenOf('a')).toBe(small);
  await vi.advanceTimersByTimeAsync(10);
  expect([...library.held]).toEqual([small, library.tokenOf('a')]);
  library.keepOnly(['a']);
  expect([...library.held]).toEqual([library.tokenOf('a')]);
});

/**
 * The 400 ms lie between the short wait of 300 ms and the long one of 5000 ms, so the second
 * answer tells which one applied.
 */
const waitsForA = async (library: ReturnType<typeof libraryWith>) => {
  library.load([{ url: 'a' }]);
  const isWaiting = () => library.areWorthWaitingFor([{ url: 'a' }]);
  const atFirst = isWaiting();
  await vi.advanceTimersByTimeAsync(400);
  return [atFirst, isWaiting()];
};

test('a TAKE waits briefly for a picture, however long that has been loading on Preview', async () => {
  const library = libraryWith(1000);
  library.load([{ url: 'a' }]);
  await vi.advanceTimersByTimeAsync(500);
  expect(await waitsForA(library)).toEqual([true, false]);
});

test('a TAKE waits longer only for a picture that was lost with the painter', async () => {
  const library = libraryWith(1000);
  library.load([{ url: 'a' }]);
  await vi.advanceTimersByTimeAsync(1000);
  library.startAnew();
  expect(await waitsForA(library)).toEqual([true, true]);
  await vi.advanceTimersByTimeAsync(1000);
  // Forgets the entry and the list of lost pictures, so the next load gets the short wait again.
  library.keepOnly([]);
  expect(await waitsForA(library)).toEqual([true, false]);
});

test('a TAKE does not wait for a picture that could not be loaded before', async () => {
  const library = libraryWith(10, true);
  // The failed entry stays and counts as started, so `load` does not try it again and no wait
  // begins.
  library.loadLater(['a']);
  await vi.advanceTimersByTimeAsync(50);
  expect(await waitsForA(library)).toEqual([false, false]);
});
