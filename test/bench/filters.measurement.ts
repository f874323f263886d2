/*
 * Measures a 1080p30 broadcast with three filtered cameras while it is also being recorded, then
 * times five kinds of filter one by one in the test's own process. The page measures its frames by
 * itself, because the driver disconnects before the measured seconds begin; the test meanwhile
 * reads processor time from outside and collects the page's results at the end. Both sides wait
 * the same warm-up, so their windows cover about the same seconds. The single filters come last,
 * so that their work stays out of the broadcast's processor time.
 */
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { addSourceFilter, type SourceFilter } from '../../src/studio/filters';
import { passOf } from '../../src/studio/filters/pixels/passes';
import { openPixelMemory } from '../../src/studio/filters/pixels/pixelMemory';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { runtimeOf, take } from '../harness/program';
import { startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';
import { percentile, processorSeconds } from './figures';
import { figuresOf, measureInPage, namedFigures, notePeers } from './programFigures';

const seconds = Number(process.env.BENCH_SECONDS ?? 20);
const WARM_UP_MS = 9000;
const FRAME = { width: 1920, height: 1080 };
const KEYED = ['chromaKey', 'colorCorrection'];
const CAMERAS = [
  { kinds: KEYED, box: { x: 0, y: 0, w: 960, h: 540 } },
  { kinds: KEYED, box: { x: 480, y: 270, w: 480, h: 270 } },
  { kinds: ['backgroundBlur'], box: { x: 0, y: 270, w: 480, h: 270 } },
];

/** Measures each filter one step from its neutral setting, on a picture like a camera's: smooth, with some noise. */
const measureFilters = async () => {
  // Node has no ImageData. This class supplies a global of that name that keeps the array it is
  // given and nothing else, and it is in place before the pixel memory opens.
  class Pixels {
    constructor(readonly data: Uint8ClampedArray) {}
  }
  Object.assign(globalThis, { ImageData: Pixels });
  // `at` counts bytes, four to a pixel. At column 80 and row 40 the sum is 10 + 10 = 20, so red,
  // green and blue get 20, 40 and 60 plus noise below 6. Higher sums stop at 255, because the
  // clamped array does not wrap round.
  const picture = Uint8ClampedArray.from({ length: FRAME.width * FRAME.height * 4 }, (_, at) => {
    const column = (at >> 2) % FRAME.width;
    const row = Math.floor((at >> 2) / FRAME.width);
    return at % 4 === 3 ? 255 : ((column >> 3) + (row >> 2)) * ((at % 4) + 1) + Math.random() * 6;
  });
  const mask = { width: 256, height: 144, data: new Uint8Array(256 * 144).fill(128) };
  const table = { size: 33, colours: Float32Array.from({ length: 33 ** 3 * 3 }, () => Math.random()) };
  const memory = openPixelMemory(FRAME.width, FRAME.height);
  memory.load(picture);

  const onFailed = (error: unknown) => {
    throw error;
  };
  const figures: Record<string, number> = {};
  for (const kind of ['chromaKey', 'colorCorrection', 'sharpen', 'lut', 'backgroundBlur']) {
    const [filter] = addSourceFilter([], kind) as [SourceFilter];
    // Each kind gets the same context, with a table, a mask and a size, so the loop needs no
    // special case for a filter that reads one of them.
    const pass = passOf(filter, { size: FRAME, file: { kind: 'lut', table }, person: () => mask });
    if (!pass) throw new Error(`There is no filter ${kind}.`);
    const times: number[] = [];
    for (let frame = 0; frame < 60; frame += 1) {
      const startedAtMs = performance.now();
      memory.run([{ pass, onFailed }]);
      times.push(performance.now() - startedAtMs);
      await sleep(10);
    }
    // The median of 60 runs, the 31st in order, so a few slow first runs hardly change the figure.
    figures[`${filter.name}, ms a frame`] = percentile(times, 0.5);
  }
  return figures;
};

test('filters', async ({ computer }) => {
  const [othersLoad] = loadavg();
  const { page, studio } = await startSignedIn(computer, fakeCameras(CAMERAS.length));
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }) => actions.updateQuality({ resolution: '1920x1080', fps: 30 }));
  for (const index of CAMERAS.keys()) await addCamera(page, index);
  // The chains are built here, where the filter module is imported, and go into the page as plain
  // data.
  const chains = CAMERAS.map(({ kinds }) => kinds.reduce<SourceFilter[]>(addSourceFilter, []));
  await runtime.evaluate(
    ({ store, actions }, given) => {
      // Boxes and chains are matched to cameras by position, so the store must list the cameras in
      // the order in which they were added.
      for (const [index, { id }] of store.getState().cameraSources.entries()) {
        actions.updateCameraBoxById(id, given.boxes[index] ?? {});
        actions.setSourceFilters({ kind: 'camera', id }, given.chains[index] ?? []);
      }
    },
    { boxes: CAMERAS.map(({ box }) => box), chains },
  );
  await take(page);

  await page.evaluate(notePeers);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  await startRecording(page);
  // This has to start while the driver is still attached, since nothing can be evaluated through
  // `page` once the browser connection is closed.
  await runtime.evaluate(measureInPage, { fps: 30, seconds, afterMs: WARM_UP_MS });
  // A driver that is attached gets a copy of every message on the page's sockets.
  await page.context().browser()?.close();
  await sleep(WARM_UP_MS);
  // The same ids serve both readings, so the difference covers one fixed set of processes.
  const ids = computer.processes().map(({ id }) => id);
  const usedBefore = processorSeconds(ids);
  await sleep(seconds * 1000);
  const cores = (processorSeconds(ids) - usedBefore) / seconds;
  // Gives the page's own window time to finish before its figures are read.
  await sleep(1000);
  const figures = {
    ...namedFigures(await figuresOf(studio)),
    'processor time, cores': cores,
    // Measured while the broadcast continues.
    ...(await measureFilters()),
  };
  console.info(
    [
      `1080p30, three cameras with filters, ${seconds} s, load before: ${othersLoad?.toFixed(1)}`,
      ...Object.entries(figures).map(([name, value]) => `${name.padEnd(40)}${value.toFixed(1).padStart(9)}`),
    ].join('\n'),
  );
});
