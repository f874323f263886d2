/*
 * Measures an outside encoder as a source of the program: frames lost, the delay from the server
 * to the program, and how far sound and picture drift apart. The encoder sends a flash and a beep
 * each second and runs slightly fast, so that an uncorrected difference between clocks would grow
 * visible. Flashes are timed at the server and in the program at once and then paired, and a
 * recording gives the distance between sound and picture. The same measurements are repeated after
 * a long wait.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { createFlvReader } from '../../src/studio/guests/rtmpInput/flv';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { BEEPS, beepDelays, flashesAndBeeps, numberedFrames } from '../harness/clips';
import { openRtmpInput, startEncoder } from '../harness/encoder';
import { runtimeOf, type StudioInPage, take } from '../harness/program';
import { readFileNotice, startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { eventually, test } from '../harness/studio';
import { percentile } from './figures';
import { countLostFrames } from './lostFrames';

const minutes = Number(process.env.ENCODER_MINUTES ?? 20);
const FPS = 30;
const SECONDS = 20;
const SETTLED_AFTER_MS = 6000;
/** A real quartz clock is rarely off by a tenth of this. */
const TOO_FAST = 1.0005;

/** Runs in the page: the times of the program's flashes, by the computer's clock. */
const flashesOnVero = async ({ program }: StudioInPage, seconds: number): Promise<number[]> => {
  const view = program.createProgramRenderer({ width: 480, height: 270, fps: 30 });
  // A buffer of one keeps old frames from queueing up, which would date a flash too late.
  const reader = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 1 }).readable.getReader();
  const pixels = new Uint8Array(480 * 270 * 4);
  const flashes: number[] = [];
  // A flash that is already lit when watching begins has an unknown start, so it is not counted.
  let wasLit = true;
  for (const until = Date.now() + seconds * 1000; Date.now() < until; ) {
    const { value } = await reader.read();
    if (!value) break;
    // Taken before the pixels are copied, so that the copying does not add to the delay.
    const atMs = Date.now();
    await value.copyTo(pixels, { format: 'RGBA' });
    value.close();
    // Reads the red value of one pixel, in the middle of the width and three quarters of the way
    // down.
    const isLit = (pixels[(202 * 480 + 240) * 4] ?? 0) > 170;
    if (isLit && !wasLit) flashes.push(atMs);
    wasLit = isLit;
  }
  view.stop();
  return flashes;
};

/** The times at which the server has the flashes. The encoder sends one at the start of each second. */
const flashesAtServer = async (address: string, token: string, seconds: number): Promise<number[]> => {
  const ending = new AbortController();
  const headers = { authorization: `Bearer ${token}`, 'x-app-version': '3.0.0' };
  const { body } = await fetch(address, { headers, signal: ending.signal });
  const startedMs = Date.now();
  const flashes: number[] = [];
  let second = 0;
  const read = createFlvReader(({ kind, atMs }) => {
    // The first picture of a new second is the flash. After one at 6,980 ms, a picture at 7,013 ms
    // moves the count from 6 to 7.
    if (kind !== 'picture' || Math.floor(atMs / 1000) === second) return;
    // Moves on even for the data that the server had kept, or a later picture of the same second
    // would pass for its flash.
    second = Math.floor(atMs / 1000);
    // The server first sends the data that it has kept.
    if (Date.now() - startedMs > 500) flashes.push(Date.now());
  });
  // Aborting makes the loop below throw, which is the regular way out of a stream that does not
  // end by itself.
  setTimeout(() => ending.abort(), seconds * 1000);
  try {
    for await (const part of body ?? []) read(new Uint8Array(part));
  } catch {
    // Ended above.
  }
  return flashes;
};

const measureDelay = async (page: Page) => {
  const runtime = await runtimeOf(page);
  const { previewUrl = '', authorization } = await eventually(() =>
    runtime.evaluate(({ store }) => store.getState().relays.find(({ activated }) => activated)),
  );
  // Both must watch during the same 20 seconds, or there would be nothing to pair.
  const [sent, shown] = await Promise.all([
    flashesAtServer(previewUrl, authorization?.token ?? '', SECONDS),
    runtime.evaluate(flashesOnVero, SECONDS),
  ]);
  return shown.flatMap((at) => {
    // Takes the latest flash at the server that is not after the one shown: 1,000 and 2,000 sent
    // and 2,300 shown give 300 ms. This holds for delays under a second. One shown before any was
    // sent is left out.
    const from = sent.findLast((one) => one <= at);
    return from === undefined ? [] : [at - from];
  });
};

const measureApart = async (page: Page) => {
  await startRecording(page);
  await sleep(SECONDS * 1000);
  await page.getByRole('button', { name: 'Stop local recording' }).click();
  return beepDelays(flashesAndBeeps((await readFileNotice(page, 'Recording saved')).file));
};

test('an encoder on Vero', { timeout: (minutes + 10) * 60_000 }, async ({ computer }) => {
  const { page } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, fps) => actions.updateQuality({ resolution: '1920x1080', fps }), FPS);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  await sleep(SETTLED_AFTER_MS);
  const lost = () => runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
  // Taken before the encoder starts, as the measure for what the broadcast loses without it.
  const lostBefore = await lost();

  const { dialog, address } = await openRtmpInput(page);
  const encoder = startEncoder(await address(), {
    picture: numberedFrames('1920x1080'),
    sound: BEEPS,
    speed: TOO_FAST,
  });
  await dialog.getByRole('button', { name: 'Add', exact: true }).click();
  await runtime.evaluate(({ store }) =>
    store.update((state) => ({
      ...state,
      remoteSources: state.remoteSources.map((layer) => ({ ...layer, x: 0, y: 0, w: 960, h: 540 })),
    })),
  );
  await take(page);
  await sleep(SETTLED_AFTER_MS);
  const lostWith = await lost();
  const delays = await measureDelay(page);
  const apart = await measureApart(page);
  // Gives the encoder's fast clock time to build up a difference, which then shows in the second
  // row.
  await sleep(minutes * 60_000);
  const delaysLater = await measureDelay(page);
  const apartLater = await measureApart(page);
  await encoder.stop();

  // The percentiles 0 and 1 are the smallest and the largest value, so the last two columns show
  // the spread of the sound's distance.
  const row = (delaysMs: number[], apartMs: number[]) => ({
    'from the server to Vero, median, ms': percentile(delaysMs, 0.5),
    'at worst, ms': percentile(delaysMs, 1),
    'sound behind picture, median, ms': percentile(apartMs, 0.5),
    'from, ms': percentile(apartMs, 0),
    'to, ms': percentile(apartMs, 1),
  });
  console.table({ 'frames lost without it': lostBefore, [`frames lost with it, in ${SECONDS} s`]: lostWith });
  console.table({ 'at first': row(delays, apart), [`after ${minutes} minutes`]: row(delaysLater, apartLater) });
});
