import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addCamera, fakeCameras } from '../harness/cameras';
import { runtimeOf, showPatches, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { type Computer, eventually, test } from '../harness/studio';

/** `SOAK_MINUTES=60 npm run scenarios timed/program` stays on air for that long, and prints the figures. */
const soakMinutes = Number(process.env.SOAK_MINUTES ?? 0);

const compositorOf = (page: Page) => page.workers().find((worker) => worker.url().includes('compositor'));

/** For each frame of a file its time in seconds, and whether it differs from the one before. */
const motionOf = (file: string) => {
  const filter = 'scale=160:90,signalstats,metadata=print:key=lavfi.signalstats.YDIF:file=-';
  const lines = execFileSync('ffmpeg', ['-v', 'fatal', '-i', file, '-vf', filter, '-f', 'null', '-'], {
    encoding: 'utf8',
  });
  return [...lines.matchAll(/pts_time:(\S+)\s+\S+YDIF=(\S+)/g)].map(([, at, change]) => ({
    at: Number(at),
    moves: Number(change) > 0.1,
  }));
};
const longestGap = (times: number[]) => Math.max(...times.slice(1).map((at, index) => at - (times[index] ?? 0)));

test('a recording goes on when the compositor dies, and when the next one hangs', async ({ computer }) => {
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
  for (const failure of ['close()', 'while (true);']) {
    const compositor = compositorOf(page);
    await compositor?.evaluate(`setTimeout(() => { ${failure} })`);
    await eventually(
      () => page.workers().filter((worker) => worker.url().includes('compositor')),
      (workers) => workers.length === 1 && workers[0] !== compositor,
    );
    await sleep(1500);
  }
  const bytes = await recording.evaluate(async (recorder) => {
    recorder.stop();
    const { data } = await new Promise<BlobEvent>((done) => recorder.addEventListener('dataavailable', done));
    return [...new Uint8Array(await data.arrayBuffer())];
  });
  const file = join(computer.home, 'program.mp4');
  writeFileSync(file, Buffer.from(bytes));

  const frames = motionOf(file);
  const times = frames.map(({ at }) => at);
  const stoodFor = longestGap([...frames.filter(({ moves }) => moves).map(({ at }) => at), times.at(-1) ?? 0]);
  console.info(`The picture stood for ${stoodFor.toFixed(2)} s; no frame came for ${longestGap(times).toFixed(2)} s.`);
  expect(times.at(-1)).toBeGreaterThan(4);
  expect(stoodFor).toBeLessThan(2);
  expect(longestGap(times)).toBeLessThan(stoodFor);
});

const pageMegabytes = async (computer: Computer, page: Page): Promise<number> => {
  await page.requestGC();
  const sizes = computer
    .processes()
    .filter(({ command }) => command.includes('--type=renderer'))
    .map(({ id }) => Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]) / 1024);
  return Math.round(Math.max(...sizes));
};

test('memory ends where it began while layers come and go on air', { timeout: (soakMinutes + 2) * 60_000 }, async ({
  computer,
}) => {
  const { page } = await startSignedIn(computer, fakeCameras());
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ program }) => void program.createProgramRenderer({ width: 1920, height: 1080, fps: 30 }));

  let rounds = 0;
  const comeAndGo = async () => {
    rounds += 1;
    await showPatches(page, [`hsl(${rounds}, 80%, 50%)`, 0, 0, 960 - (rounds % 50), 540]);
    await runtime.evaluate(async ({ store, actions }, round) => {
      const before = store.getState().cameraSources;
      await actions.addCamera();
      for (const { id } of before) actions.removeCamera(id);
      for (const { id } of store.getState().cameraSources)
        actions.updateCameraBoxById(id, { x: 0, y: 0, w: 900 - (round % 40) * 8, h: 500 });
      actions.takeProgram(round % 3 === 0 ? 'cut' : 'fade');
    }, rounds);
    await sleep(600);
  };
  const settled = async () => {
    await sleep(3000);
    return { megabytes: await pageMegabytes(computer, page), workers: page.workers().length };
  };

  while (rounds < 8) await comeAndGo();
  const before = await settled();
  const until = Date.now() + soakMinutes * 60_000;
  while (rounds < 40 || Date.now() < until) await comeAndGo();
  const after = await settled();
  console.info(`${rounds} rounds: ${before.megabytes} MB before, ${after.megabytes} MB after.`);
  expect(after.workers).toBe(before.workers);
  // One picture that stayed behind in each round would be 250 MB.
  expect(after.megabytes - before.megabytes).toBeLessThan(100);
});
