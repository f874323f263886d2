/*
 * Measures what further windows cost the main one. On air, lost frames are counted without other
 * windows and then beside a full-screen monitor and the mixer. After the broadcast, windows are
 * opened and closed in turn, which gives the time until each is open and shows whether memory
 * grows with their number.
 */
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { endVero } from '../harness/broadcast';
import { test } from '../harness/onTwoDisplays';
import { pageMegabytes, type StudioInPage } from '../harness/program';
import { openStudioWindow } from '../harness/windows';
import { percentile } from './figures';
import { countLostFrames } from './lostFrames';
import { startOnAir } from './onAir';
import { whatIsHeld } from './pageMemory';

const SECONDS = 15;
const FPS = 30;
const SETTLED_AFTER_MS = 4000;
const OPENINGS = 50;

/** Runs in the page, where the operator presses. */
const openAndClose = async ({ actions, studioWindows }: StudioInPage, times: number) => {
  const took: number[] = [];
  for (let time = 0; time < times; time += 1) {
    const pressedAt = performance.now();
    // Alternates between the two kinds, beginning with the mixer, so 50 rounds open each of them
    // 25 times.
    await actions.openStudioWindow(time % 2 ? 'program' : 'audio-mixer');
    took.push(performance.now() - pressedAt);
    // Closes whatever is registered, not just the window opened above, so that the next round
    // starts with none.
    for (const { windowId } of studioWindows.registry.getState().windows)
      await window.varnelo?.windows?.close?.(windowId);
    await new Promise((later) => setTimeout(later, 200));
  }
  return took;
};

test('windows beside the main one', async ({ computer }) => {
  const [load] = loadavg();
  const { page, runtime } = await startOnAir(computer, FPS);
  await sleep(SETTLED_AFTER_MS);
  const measure = { fps: FPS, seconds: SECONDS };
  const alone = await runtime.evaluate(countLostFrames, measure);
  await openStudioWindow(page, 'program', { displayId: 'DUMMY1', mode: 'fullscreen' });
  await openStudioWindow(page, 'audio-mixer');
  await sleep(SETTLED_AFTER_MS);
  const beside = await runtime.evaluate(countLostFrames, measure);
  await endVero(page);

  // These rounds are not timed. They close the two windows left from the measurement on air and
  // let both kinds be loaded twice before memory is first read.
  await runtime.evaluate(openAndClose, 4);
  const before = { ...(await whatIsHeld(page)), process: pageMegabytes(computer) };
  const took = await runtime.evaluate(openAndClose, OPENINGS);
  // Lets the last window go before memory is read again.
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
