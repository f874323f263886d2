/*
 * Measures whether rapid presses disturb a broadcast that is also being recorded, even when the
 * service stops answering. The same measurement runs twice, first without presses and then with
 * them, and each run counts lost frames and the page's longest delay over the same minute. The
 * service is made to hang halfway through the second run, so that run covers both states.
 */
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { addCamera, fakeCameras } from '../harness/cameras';
import type { StudioInPage } from '../harness/program';
import { startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';
import { countLostFrames } from './lostFrames';
import { putOnAir } from './onAir';

const FPS = 30;
const SECONDS = 60;
const PRESSES_A_SECOND = 20;
const SETTLED_AFTER_MS = 4000;

/** Runs in the page: its longest delay while somebody presses without a pause, or not at all. */
const press = async ({ actions }: StudioInPage, given: { timesASecond: number; seconds: number }) => {
  let last = performance.now();
  let worst = 0;
  let isMuted = false;
  const clock = setInterval(() => {
    const now = performance.now();
    // Only the time beyond the 10 ms of the timer is a delay: 35 ms between two ticks count as 25.
    worst = Math.max(worst, now - last - 10);
    last = now;
  }, 10);
  const hand =
    given.timesASecond > 0
      ? setInterval(() => {
          isMuted = !isMuted;
          actions.updateChannel('Mic', { muted: isMuted });
        }, 1000 / given.timesASecond)
      : undefined;
  await new Promise((later) => setTimeout(later, given.seconds * 1000));
  clearInterval(clock);
  // Without presses there is no such timer, and clearing undefined does nothing.
  clearInterval(hand);
  return worst;
};

test(`usage: ${PRESSES_A_SECOND} presses a second are told on air, to a service that falls silent`, async ({
  computer,
}) => {
  const [load] = loadavg();
  await computer.startSound();
  const { page, service } = await startSignedIn(computer, fakeCameras(1));
  const runtime = await putOnAir(page, computer, FPS, addCamera);
  await startRecording(page);
  await sleep(SETTLED_AFTER_MS);

  const measure = async (timesASecond: number) => {
    // Started but not awaited, so that counting and pressing overlap.
    const counting = runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
    const worst = await runtime.evaluate(press, { timesASecond, seconds: SECONDS });
    return { 'frames lost': await counting, 'page late at worst, ms': Math.round(worst) };
  };
  const before = await measure(0);
  // Set off before the second run and left to wait 30 s, half of that run. Awaiting it here would
  // silence the service before the first press.
  const falling = sleep((SECONDS / 2) * 1000).then(() => service.hang({ path: 'analytics', times: 1000 }));
  console.table({ before, meanwhile: await measure(PRESSES_A_SECOND) });
  await falling;
  console.log(`Load of the computer before: ${load}`);
});
