import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchFiles } from './fileWatch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  { name: 'is written anew is news once it has come to rest', looks: ['old', 'old', 'a', 'b', 'b', 'b'], news: [0, 4] },
  {
    name: 'has gone is news at once, and back with the next look',
    looks: ['old', undefined, 'old', 'old'],
    news: [0, 1, 3],
  },
  { name: 'is never there is news once', looks: [undefined, undefined], news: [0] },
])('a file that $name', async ({ looks, news }) => {
  let look = -1;
  const told: number[] = [];
  const watcher = watchFiles({
    files: () => ['/film.mp4'],
    versionOf: async () => looks[++look],
    onFound: () => told.push(look),
  });
  await vi.advanceTimersByTimeAsync((looks.length - 1) * 1500);
  watcher.dispose();
  expect(told).toEqual(news);
});

test('a file whose drive does not answer holds up no other', async () => {
  const found: string[] = [];
  const watcher = watchFiles({
    files: () => ['/nas/film.mp4', '/film.mp4'],
    versionOf: (file) => (file.startsWith('/nas') ? new Promise(() => {}) : Promise.resolve(String(Date.now()))),
    onFound: (file) => found.push(file),
  });
  await vi.advanceTimersByTimeAsync(1500);
  watcher.dispose();
  expect(found).toEqual(['/film.mp4']);
});
