import { expect, test } from 'vitest';
import type { PicturePlacement } from '../../drawing';
import type { Want } from '../../feeds';
import { createSourceInput } from './sourceInput';

const FRAME_MS = 33;

const inputWanting = (...first: string[]) => {
  const open = new Set<number>();
  let edition = 0;
  const input = createSourceInput({ send: (order) => (edition = order.edition) });
  const want = (...keys: string[]) => input.order(keys.map((key) => ({ key }) as Want));
  want(...first);
  return {
    open,
    want,
    isReady: input.isReady,
    arrive: (sequence: number, atMs: number, keys = first, answers = edition) => {
      open.add(sequence);
      const bitmap = { width: sequence, close: () => open.delete(sequence) } as unknown as ImageBitmap;
      const placed = Object.fromEntries(keys.map((key) => [key, { placement: {} as PicturePlacement, bitmap: 0 }]));
      input.receive({ edition: answers, sequence, bitmaps: [bitmap], placed }, atMs);
    },
    shownAt: (atMs: number, key = 'small') => {
      input.advance(atMs, FRAME_MS, [key]);
      return input.pictureOf(key)?.bitmap.width;
    },
  };
};

test('a camera whose frames tremble around the tick loses none', () => {
  const input = inputWanting('small');
  input.arrive(1, 1);
  input.arrive(2, 32);
  const shown = [input.shownAt(33), input.shownAt(66)];
  input.arrive(3, 67);
  expect([...shown, input.shownAt(99)]).toEqual([1, 2, 3]);
});

test('after a pause the newest frame shows, and all before it are given back', () => {
  const input = inputWanting('small');
  for (const sequence of [1, 2, 3, 4]) input.arrive(sequence, sequence * FRAME_MS);
  expect(input.shownAt(170)).toBe(4);
  expect([...input.open]).toEqual([4]);
  input.want();
  input.arrive(5, 180);
  expect([...input.open]).toEqual([]);
});

test('a cut does not show a waiting frame that lacks its size', () => {
  const input = inputWanting('small');
  input.arrive(1, 0);
  input.want('small', 'large');
  expect(input.isReady('large')).toBe(false);
  input.arrive(2, 10, ['small', 'large']);
  expect([input.isReady('large'), input.shownAt(20, 'large')]).toEqual([true, 2]);
});

test('a size that is wanted again is not served from the time when it was last wanted', () => {
  const input = inputWanting('small', 'large');
  input.arrive(1, 0);
  input.want('small');
  input.want('small', 'large');
  expect([input.isReady('small'), input.isReady('large')]).toEqual([true, false]);
});
