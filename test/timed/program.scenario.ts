/*
 * Breaks workers behind the picture while it is recorded or broadcast, and checks from the
 * resulting files that it did not stand still for long; a last test compares memory before and
 * after many layers have come and gone. The files are measured by ffmpeg, which yields a time and
 * a motion flag for each frame. From these come two figures: how long no frame arrived, and how
 * long the picture did not change although frames may have arrived.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { addRtmpServer, endVero, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { breakWorker, comeAndGo, pageMegabytes, runtimeOf, showPatches, take, watchProgram } from '../harness/program';
import { readFileNotice, startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';

/** For each frame of a file its time in seconds, and whether it differs from the one before. */
const motionOf = (file: string) => {
  // YDIF is the mean brightness difference from the previous frame. Scaling down first keeps the
  // work small, and file=- prints the values to standard output.
  const filter = 'scale=160:90,signalstats,metadata=print:key=lavfi.signalstats.YDIF:file=-';
  const lines = execFileSync('ffmpeg', ['-v', 'fatal', '-i', file, '-vf', filter, '-f', 'null', '-'], {
    encoding: 'utf8',
  });
  // The time and the value stand on successive lines, which \s+ spans: pts_time:1.5 followed by
  // lavfi.signalstats.YDIF=0.42 gives { at: 1.5, moves: true }.
  return [...lines.matchAll(/pts_time:(\S+)\s+\S+YDIF=(\S+)/g)].map(([, at, change]) => ({
    at: Number(at),
    moves: Number(change) > 0.1,
  }));
};
/** The longest time for which the picture of a file stood still. */
const longestStand = (file: string): number => {
  const frames = motionOf(file);
  // The last frame's time closes the list, so a picture that freezes until the end counts:
  // movement at 1 and 2 with a last frame at 5 gives 3.
  return longestGap([...frames.filter(({ moves }) => moves).map(({ at }) => at), frames.at(-1)?.at ?? 0]);
};
const longestGap = (times: number[]) => Math.max(...times.slice(1).map((at, index) => at - (times[index] ?? 0)));

test('a recording continues when the compositor dies, and when the next one hangs', async ({ computer }) => {
  const { page } = await startSignedIn(computer, fakeCameras());
  await addCamera(page);
  await take(page);
  const recording = await (await runtimeOf(page)).evaluateHandle(({ program }) => {
    const { track } = program.createProgramRenderer({ width: 1280, height: 720, fps: 30 });
    const recorder = new MediaRecorder(new MediaStream([track]), { mimeType: 'video/mp4;codecs=avc1.42E01E' });
    recorder.start();
    return recorder;
  });
  await sleep(1500);
  // The first failure ends the worker; the second leaves it alive in an endless loop, where it
  // answers nothing.
  for (const failure of ['close()', 'while (true);']) {
    await breakWorker(page, 'compositorWorker', failure);
    await sleep(1500);
  }
  const bytes = await recording.evaluate(async (recorder) => {
    // The data arrives in a later task, so a listener added right after stop() does not miss it.
    recorder.stop();
    const { data } = await new Promise<BlobEvent>((done) => recorder.addEventListener('dataavailable', done));
    return [...new Uint8Array(await data.arrayBuffer())];
  });
  const file = join(computer.home, 'program.mp4');
  writeFileSync(file, Buffer.from(bytes));

  const times = motionOf(file).map(({ at }) => at);
  const stoodFor = longestStand(file);
  console.info(`The picture stood for ${stoodFor.toFixed(2)} s; no frame came for ${longestGap(times).toFixed(2)} s.`);
  expect(times.at(-1)).toBeGreaterThan(4);
  expect(stoodFor).toBeLessThan(2);
  // Frames have to go on arriving while the picture stands, so the longest gap between frames must
  // be shorter than the stand.
  expect(longestGap(times)).toBeLessThan(stoodFor);
});

test('a broadcast and its TAKEs continue when any other worker of the picture dies', async ({ computer }) => {
  const { page } = await startSignedIn(computer, fakeCameras());
  await addCamera(page);
  await take(page);
  const reception = await (await addRtmpServer(page, computer, 'Server')).listen();
  await goVero(page);
  await startRecording(page);
  await reception.arrives();
  await sleep(2000);

  const program = await watchProgram(page, { corner: [20, 20] });
  await breakWorker(page, 'painterWorker');
  await showPatches(page, ['red', 0, 0, 100, 100]);
  await take(page);
  // Red at the corner shows that a TAKE made after the painter's failure still reaches the
  // program.
  await program.until(({ corner: [red] }) => red > 200);
  await breakWorker(page, 'outletWorker');
  await sleep(2000);
  await breakWorker(page, 'pacerWorker');
  // No recorder can continue with another track. Its recording is kept, and another one follows.
  await page.locator('.notice').filter({ hasText: '.mp4' }).waitFor();
  const { file } = await readFileNotice(page, 'Recording goes on in a new file');
  await sleep(2000);
  await endVero(page);
  await reception.closes();
  const stands = [reception.file, file].map(longestStand);
  console.info(
    `The picture that was sent stood for ${stands[0]?.toFixed(2)} s, the recorded one for ${stands[1]?.toFixed(2)}.`,
  );
  expect(Math.max(...stands)).toBeLessThan(2);
});

/** `npm run bench -- layers` does this for an hour. */
test('memory ends where it began while layers come and go on air', async ({ computer }) => {
  const { page } = await startSignedIn(computer, fakeCameras());
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ program }) => void program.createProgramRenderer({ width: 1920, height: 1080, fps: 30 }));
  const afterRounds = async (from: number, to: number) => {
    await runtime.evaluate(comeAndGo, { from, to });
    await sleep(3000);
    await page.requestGC();
    return { megabytes: pageMegabytes(computer), workers: page.workers().length };
  };

  // The first rounds set the baseline, so memory and workers needed once are not taken for growth.
  const before = await afterRounds(0, 8);
  const after = await afterRounds(8, 40);
  expect(after.workers).toBe(before.workers);
  // One leaked picture in each round would add up to 250 MB.
  expect(after.megabytes - before.megabytes).toBeLessThan(100);
});
