/*
 * Drives a filter runner with a one-pixel picture, a file reader and a person finder that the
 * tests control. `start` builds the runner, and `pixelAfter` gives it one picture at a time, so
 * that a single grey pixel tells which filters ran. The tests cover the wait for a file, a filter
 * that is left out, and a picture that is held back because its blur is missing.
 */
import { expect, test, vi } from 'vitest';
import { createFilterRunner } from './createFilterRunner';
import type { FilterFile } from './files/filterFile';
import type { PersonMask } from './pixels/passes';
import { addSourceFilter, type SourceFilter, updateFilterSettings } from './sourceFilters';

class Pixels {
  constructor(
    readonly data: Uint8ClampedArray,
    readonly width: number,
    readonly height: number,
  ) {}
}
vi.stubGlobal('ImageData', Pixels);

const picture = new Pixels(Uint8ClampedArray.of(100, 100, 100, 255), 1, 1) as ImageData;
/**
 * Red is 1 and the other channels are 0 in all eight entries, so this table turns the grey pixel
 * into 255, 0, 0.
 */
const red = {
  kind: 'lut' as const,
  table: { size: 2, colours: Float32Array.from({ length: 24 }, (_, at) => +(at % 3 === 0)) },
};

const chainOf = (kind: string, settings = {}): SourceFilter[] => {
  const chain = addSourceFilter([], kind);
  return updateFilterSettings(chain, chain[0]?.id ?? '', settings);
};

const start = (given: { file?: () => Promise<FilterFile>; person?: PersonMask }) => {
  const told: string[] = [];
  const onReady = vi.fn();
  const runner = createFilterRunner({
    readFile: given.file ?? (async () => red),
    person: { find: async () => given.person },
    onReady,
    onFailure: (message) => told.push(message),
  });
  // `nextPicture` must come first: it ages the caches and makes `run` load the pixels again. The
  // three values are copied, because a result is valid only until the next run.
  const pixelAfter = async (chain: SourceFilter[]) => {
    runner.nextPicture();
    const result = await runner.run(picture, chain);
    return result && [...result.data.slice(0, 3)];
  };
  return { told, onReady, pixelAfter };
};

test('a picture waits for the file of its filter, which is read once', async () => {
  const readFile = vi.fn(async () => red);
  const { onReady, pixelAfter } = start({ file: readFile });
  const chain = chainOf('lut', { lut: 'red.cube' });
  expect(await pixelAfter(chain)).toBeUndefined();
  await vi.waitFor(() => expect(onReady).toHaveBeenCalled());
  expect(await pixelAfter(chain)).toEqual([255, 0, 0]);
  // The source was not shown for a second.
  for (let missed = 0; missed < 30; missed += 1) await pixelAfter([]);
  // Thirty pictures are more than the 10 that a pass survives, but fewer than the 300 of a file.
  // So the pass is made again from the file that is still held.
  expect(await pixelAfter(chain)).toEqual([255, 0, 0]);
  expect(readFile).toHaveBeenCalledTimes(1);
});

test('a filter without its file is left out and reported once, and the others keep running', async () => {
  const { told, pixelAfter } = start({ file: () => Promise.reject(new Error('It is gone.')) });
  const chain = [...chainOf('lut', { lut: 'gone.cube' }), ...chainOf('colorCorrection', { brightness: 20 })];
  await pixelAfter(chain);
  // The run before only started the reading. Now the table is left out, and 151 instead of 100
  // shows that the brightness is still applied.
  for (let frame = 0; frame < 3; frame += 1) expect(await pixelAfter(chain)).toEqual([151, 151, 151]);
  expect(told).toEqual(['"Apply LUT" is skipped: It is gone.']);
});

test('the room is never shown before the person is found, or if it cannot be blurred', async () => {
  const chain = [...chainOf('backgroundBlur'), ...chainOf('colorCorrection', { brightness: 20 })];
  expect(await start({}).pixelAfter(chain)).toBeUndefined();
  const { told, pixelAfter } = start({ person: { width: 1, height: 1, data: Uint8Array.of(255) } });
  const memory = vi.spyOn(WebAssembly, 'Memory').mockImplementation(function fail() {
    throw new RangeError('no memory is left');
  });
  // The blur is tried again for each picture although it has failed, while the colour correction
  // is left out after its first failure. That is why the blur works once memory is back.
  for (let frame = 0; frame < 3; frame += 1) expect(await pixelAfter(chain)).toBeUndefined();
  memory.mockRestore();
  expect(await pixelAfter(chain)).toBeDefined();
  // Both filters were prepared when the memory failed, so each is reported, but only the first
  // time.
  expect(told).toHaveLength(2);
});
