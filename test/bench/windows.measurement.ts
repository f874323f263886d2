import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { addRtmpServer, endVero, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { pageMegabytes, runtimeOf, type StudioInPage, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { addText } from '../harness/sources';
import { test } from '../harness/twoDisplays';
import { openStudioWindow } from '../harness/windows';
import { percentile } from './figures';
import { countLostFrames } from './lostFrames';

const SECONDS = 15;
const FPS = 30;
const SETTLED_AFTER_MS = 4000;
const OPENINGS = 50;

/** Runs in the page, where the operator presses. */
const openAndClose = async ({ actions, studioWindows }: StudioInPage, times: number) => {
  const took: number[] = [];
  for (let time = 0; time < times; time += 1) {
    const pressedAt = performance.now();
    await actions.openStudioWindow(time % 2 ? 'program' : 'audio-mixer');
    took.push(performance.now() - pressedAt);
    for (const { windowId } of studioWindows.registry.getState().windows)
      await window.varnelo?.windows?.close?.(windowId);
    await new Promise((later) => setTimeout(later, 200));
  }
  return took;
};

/** What is left when all garbage has gone. */
const whatIsHeld = async (page: Page) => {
  const session = await page.context().newCDPSession(page);
  for (let time = 0; time < 3; time += 1) await session.send('HeapProfiler.collectGarbage');
  await session.send('Performance.enable');
  const { metrics } = await session.send('Performance.getMetrics');
  const metric = (name: string) => metrics.find((each) => each.name === name)?.value ?? Number.NaN;
  await session.detach();
  return { documents: metric('Documents'), heap: metric('JSHeapUsedSize') / 1e6, workers: page.workers().length };
};

test('windows beside the main one', async ({ computer }) => {
  const [load] = loadavg();
  const { page } = await startSignedIn(computer, fakeCameras(2));
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, fps) => actions.updateQuality({ resolution: '1920x1080', fps }), FPS);
  await addCamera(page, 0);
  await addCamera(page, 1);
  await addText(page, 'Harbour Nights');
  await take(page);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  await sleep(SETTLED_AFTER_MS);
  const measure = { fps: FPS, seconds: SECONDS };
  const alone = await runtime.evaluate(countLostFrames, measure);
  await openStudioWindow(page, 'program', { displayId: 'DUMMY1', mode: 'fullscreen' });
  await openStudioWindow(page, 'audio-mixer');
  await sleep(SETTLED_AFTER_MS);
  const beside = await runtime.evaluate(countLostFrames, measure);
  await endVero(page);

  await runtime.evaluate(openAndClose, 4);
  const before = { ...(await whatIsHeld(page)), process: pageMegabytes(computer) };
  const took = await runtime.evaluate(openAndClose, OPENINGS);
  await sleep(SETTLED_AFTER_MS);
  const after = { ...(await whatIsHeld(page)), process: pageMegabytes(computer) };

  console.table({
    [`frames lost in ${SECONDS} s on air`]: alone,
    'the same, with a full-screen monitor and the mixer': beside,
    'until a window shows its content, median, ms': Math.round(percentile(took, 0.5)),
    'the same, 95th percentile, ms': Math.round(percentile(took, 0.95)),
    'load of the computer before': load,
  });
  console.table({ before, [`after ${OPENINGS} windows`]: after });
});
