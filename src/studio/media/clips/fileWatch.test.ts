/*
 * Runs watchFiles on a fake clock against scripted versions, one for each look, and compares the
 * looks at which onFound was called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchFiles } from './fileWatch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// In the first case "a" at look 2 gives way to "b" at look 3, so only look 4, which finds "b"
// again, is news.
test.each([
  { name: 'is rewritten is reported once it is complete', looks: ['old', 'old', 'a', 'b', 'b', 'b'], news: [0, 4] },
  {
    name: 'disappears is reported at once, and again when it is back',
    looks: ['old', undefined, 'old', 'old'],
    news: [0, 1, 3],
  },
  { name: 'is never there is reported once', looks: [undefined, undefined], news: [0] },
])('a file that $name', async ({ looks, news }) => {
  let look = -1;
  const told: number[] = [];
  const watcher = watchFiles({
    files: () => ['/film.mp4'],
    versionOf: async () => looks[++look],
    onFound: () => told.push(look),
  });
  // The first look comes at once, without the timer, so six versions need five intervals.
  await vi.advanceTimersByTimeAsync((looks.length - 1) * 1500);
  watcher.dispose();
  expect(told).toEqual(news);
});

test('a drive that does not answer delays no other file', async () => {
  const found: string[] = [];
  const watcher = watchFiles({
    files: () => ['/nas/film.mp4', '/film.mp4'],
    // The clock gives /film.mp4 a new version at the second look, which is still unsettled and so
    // not reported.
    versionOf: (file) => (file.startsWith('/nas') ? new Promise(() => {}) : Promise.resolve(String(Date.now()))),
    onFound: (file) => found.push(file),
  });
  await vi.advanceTimersByTimeAsync(1500);
  watcher.dispose();
  expect(found).toEqual(['/film.mp4']);
});
