/*
 * Measures what a full webinar costs the computer of the broadcaster and how late its audience
 * sees the picture. Frames and processor use are taken on air alone, then again once everybody is
 * in. One viewer is joined by the test itself, because its recording is needed at the end; a
 * separate process brings the others. For the delay, the canvas turns from black to white, and the
 * change is looked for in what that viewer received.
 */
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { runtimeOf, showPatches } from '../harness/program';
import type { RunningService } from '../harness/service';
import { startSignedIn } from '../harness/signedIn';
import { type Computer, eventually, test } from '../harness/studio';
import { processorSeconds } from './figures';
import { countLostFrames } from './lostFrames';

const AUDIENCE = 99;
const FPS = 30;
const SECONDS = 10;
/** Until encoders and estimates of the bandwidth have settled. */
const SETTLED_AFTER_MS = 6000;
const ALL_IN_WITHIN_MS = 240_000;
/**
 * The audience comes from the built service, so a build has to exist before this test runs.
 */
const SERVICE = join(import.meta.dirname, '..', '..', 'build', 'service', 'main.js');

const coresOf = async (computer: Computer) => {
  // The processes are listed once, so both readings cover the same ones; a process that starts in
  // between is not counted.
  const ids = computer.processes().map(({ id }) => id);
  const before = processorSeconds(ids);
  await sleep(SECONDS * 1000);
  return (processorSeconds(ids) - before) / SECONDS;
};

/** The longest time for which a press would have waited since the last reading. */
const watchPresses = async (page: Page) => {
  await page.evaluate(() => {
    let last = performance.now();
    // Kept on the window, so that a later call into the page can read what this timer has found.
    const watched = Object.assign(window, { longestWaitMs: 0 });
    setInterval(() => {
      const now = performance.now();
      watched.longestWaitMs = Math.max(watched.longestWaitMs, now - last - 10);
      last = now;
    }, 10);
  });
  return () => page.evaluate(() => (window as typeof window & { longestWaitMs: number }).longestWaitMs);
};

const bringAudience = (service: RunningService, link: string, count: number) => {
  const env = { ...process.env, VARNELO_SERVICE_DATA: service.dataFolder };
  // Runs as a process of its own, on the data folder of the running service. The caller has to end
  // it with the returned function.
  const child = spawn(process.execPath, [SERVICE, 'audience', link, String(count)], { env, stdio: 'inherit' });
  return () => child.kill('SIGTERM');
};

/** Each frame of a recording as one gray value. */
const graysOf = async (recording: Buffer): Promise<Buffer> => {
  // A picture of one gray pixel is one byte, so the index of a byte is the number of its frame,
  // and 30 bytes are one second.
  const raw = ['-an', '-vf', `fps=${FPS},scale=1:1`, '-pix_fmt', 'gray', '-f', 'rawvideo', '-'];
  const decoder = spawn('ffmpeg', ['-loglevel', 'error', '-i', '-', ...raw], { stdio: ['pipe', 'pipe', 'ignore'] });
  decoder.stdin.end(recording);
  return buffer(decoder.stdout);
};

test(`webinar: ${AUDIENCE} people beside a broadcast`, async ({ computer }) => {
  const { page, service } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, fps) => actions.updateQuality({ resolution: '1920x1080', fps }), FPS);
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await page.getByRole('button', { name: 'Got it' }).click();
  await showPatches(page, ['#000000', 0, 0, 960, 540]);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  await sleep(SETTLED_AFTER_MS);
  const lost = () => runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
  // The two figures are taken one after the other, 10 s each.
  const alone = { lost: await lost(), cores: await coresOf(computer) };

  await page.getByRole('button', { name: 'Copy invite link' }).click();
  await page.getByRole('button', { name: 'No, create now' }).click();
  // Empty until the invitation exists, which keeps the wait below going.
  const linkNow = () =>
    runtime.evaluate(({ store }) => store.getState().relays.find((one) => one.inviteWebinarRole)?.inviteUrl ?? '');
  const link = await eventually(linkNow, Boolean);
  // Without a waiting room, nobody has to be let in by hand.
  await runtime.evaluate(({ actions }) => actions.configureWebinar({ waitingRoom: false }));
  const longestWaitMs = await watchPresses(page);
  const viewer = await service.joinGuest(link, { name: 'Viewer' });
  // One fewer, since the viewer above is already part of the 99.
  const sendHome = bringAudience(service, link, AUDIENCE - 1);
  const inside = () =>
    runtime.evaluate(({ store }) => store.getState().relays.filter((one) => one.contributionId).length);
  await eventually(inside, (count) => count === AUDIENCE, ALL_IN_WITHIN_MS);
  // Read before the pause, so that the figure covers the joining alone.
  const waited = await longestWaitMs();
  await sleep(SETTLED_AFTER_MS);
  const together = { lost: await lost(), cores: await coresOf(computer) };

  // Taken before the patch changes, so the delay includes the time that the change itself needs.
  const shownAt = Date.now();
  await showPatches(page, ['#ffffff', 0, 0, 960, 540]);
  await sleep(3000);
  // Stands for the moment of the last recorded frame, from which the change is counted back.
  const recordedAt = Date.now();
  const grays = await graysOf(await viewer.recording());
  // Counts the frames after the last dark one. With 300 frames and the last dark one at index 219,
  // that is 80 frames or 2667 ms. If the recording was fetched 3100 ms after the change, the
  // audience is 433 ms late.
  const sinceChange = grays.length - grays.findLastIndex((gray) => gray < 128) - 1;
  sendHome();

  console.table({
    [`frames lost in ${SECONDS} s without an audience`]: alone.lost,
    [`frames lost in ${SECONDS} s with ${AUDIENCE} people`]: together.lost,
    'cores of the broadcast alone': Number(alone.cores.toFixed(2)),
    'cores with the audience': Number(together.cores.toFixed(2)),
    'longest wait of a press while all join, ms': Math.round(waited),
    'the audience sees Vero later by, ms': Math.round(recordedAt - (sinceChange * 1000) / FPS - shownAt),
  });
});
