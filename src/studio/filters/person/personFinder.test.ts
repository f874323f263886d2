/*
 * Runs the finder against a fake model and a fake clock. Each answer of the model has its own
 * value, so the first byte of a mask tells which search it comes from and whether it was averaged.
 * The tests follow a mask from the first search through pauses, a hanging model and a new
 * connection, then check the interval and the averaging alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PersonAnswer, PersonQuestion } from './messages';
import { createPersonFinder, segmentationInterval, smoothPersonMask } from './personFinder';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const picture = { width: 16, height: 9, data: new Uint8ClampedArray(16 * 9 * 4) } as ImageData;

/** A model that takes 10 ms, until it hangs. */
const modelThat = () => {
  const port = { onmessage: (_answer: { data: PersonAnswer }) => {}, asked: 0, hangs: false };
  // The transfer detaches the finder's buffers as a real port would, so the finder can use them
  // again only after an answer. The first answer is filled with 0.1, the second with 0.2.
  const postMessage = (question: PersonQuestion, transfer: Transferable[]) => {
    const { colours, shares } = structuredClone(question, { transfer });
    port.asked += 1;
    shares.fill(port.asked / 10);
    if (!port.hangs) setTimeout(() => port.onmessage({ data: { colours, shares, isFailed: false } }), 10);
  };
  return Object.assign(port, { postMessage });
};

const start = () => {
  const askForModel = vi.fn();
  const onFound = vi.fn();
  const finder = createPersonFinder({ askForModel, onFound });
  // The clock moves before the result is awaited, because a search without a mask waits for timers
  // that would otherwise never fire.
  const find = async (withinMs = 33) => {
    const found = finder.find(picture);
    await vi.advanceTimersByTimeAsync(withinMs);
    return found;
  };
  return { ...finder, find, askForModel, onFound };
};
const firstValue = (found: unknown) => (found as { data: Uint8Array } | undefined)?.data[0];

test('there is no mask before the first search, and a new search after a pause', async () => {
  const finder = start();
  expect(await finder.find()).toBeUndefined();
  expect(await finder.find()).toBeUndefined();
  expect(finder.askForModel).toHaveBeenCalledTimes(1);
  const model = modelThat();
  finder.connect(model as unknown as MessagePort);
  // 0.1 * 255 is 25.5, which is rounded to 26.
  expect(firstValue(await finder.find())).toBe(26);
  for (let frame = 0; frame < 3; frame += 1) await finder.find();
  // An answer after 10 ms gives the shortest interval, 66 ms. Of the pictures at 33, 66 and 99 ms,
  // only the second starts a search.
  expect(model.asked).toBe(2);
  await vi.advanceTimersByTimeAsync(10_000);
  // The third answer, 0.3 * 255, is rounded to 77. The pause has dropped the old mask; an average
  // with it would be lower.
  expect(firstValue(await finder.find())).toBe(77);
});

test('a model that hangs delays a picture by half a second, and its last mask soon expires', async () => {
  const finder = start();
  const model = modelThat();
  finder.connect(model as unknown as MessagePort);
  await finder.find();
  model.hangs = true;
  for (let atMs = 0; atMs < 4900; atMs += 33) expect(firstValue(await finder.find())).toBe(26);
  await vi.advanceTimersByTimeAsync(200);
  // The mask is now older than 5 seconds. The search that hangs is still under way, so the picture
  // waits the full 500 ms and gets nothing.
  expect(await finder.find(500)).toBeUndefined();

  const next = modelThat();
  finder.connect(next as unknown as MessagePort);
  // Connecting forgets the search that hangs. Otherwise the new model would not be asked.
  expect(firstValue(await finder.find())).toBe(26);

  finder.connect(undefined);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await finder.find()).toBeUndefined();
  expect(finder.onFound).toHaveBeenCalled();
});

// Three times the duration, kept between 66 and 500: 30 is raised, 120 stays and 900 is lowered.
test.each([
  [10, 66],
  [40, 120],
  [300, 500],
])('a model that takes %d ms looks again after %d', (took, interval) =>
  expect(segmentationInterval(took)).toBe(interval),
);

test('a mask is averaged with the one before', () => {
  // A share that is not a number counts as 0, and one above 1 as 1.
  const first = smoothPersonMask(Float32Array.of(1, 0, Number.NaN, 2), undefined);
  expect([...first]).toEqual([255, 0, 0, 255]);
  // The average of 255 and 0 is 127.5, which is rounded up to 128.
  expect([...smoothPersonMask(Float32Array.of(0, 0, 1, 1), first)]).toEqual([128, 0, 128, 255]);
});
