/*
 * Measures how media clips play in the program: beside a full scene, over many starts and a long
 * loop, and when the screen mode changes while ten other scenes hold clips. The clips carry frame
 * numbers, flashes and beeps, so the program's pictures tell which clip frame is showing, and a
 * recording tells how far sound and picture are apart. The tests control the Studio through its
 * store and actions and read the pictures through a watcher that hands over those gathered since
 * it was last asked.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { beepDelays, flashesAndBeeps, makeClip, watchClip } from '../harness/clips';
import { pageMegabytes, runtimeOf, take } from '../harness/program';
import { readFileNotice, startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';
import { percentile } from './figures';
import { measureWholeScene } from './wholeScene';

const loopMinutes = Number(process.env.CLIP_MINUTES ?? 10);
const STARTS = 100;
const IN_POINT_SEC = 2;
const FRAME_MS = 1000 / 30;

const addClip = async (page: Page, filePath: string, settings: object, box?: object) =>
  (await runtimeOf(page)).evaluate(
    async ({ store, actions }, given) => {
      await actions.addMediaSource(given as Parameters<typeof actions.addMediaSource>[0]);
      // Relies on the new clip being the last in the list.
      return store.getState().mediaSources.at(-1)?.id ?? '';
    },
    { filePath, settings, box },
  );

const recordFor = async (page: Page, seconds: number) => {
  await startRecording(page);
  await sleep(seconds * 1000);
  await page.getByRole('button', { name: 'Stop local recording' }).click();
  return beepDelays(flashesAndBeeps((await readFileNotice(page, 'Recording saved')).file));
};
/**
 * Sound may lead or lag, so the sign is dropped: -40 and 25 give 40. An empty list gives NaN, as
 * Math.max would return -Infinity.
 */
const worst = (delays: readonly number[]) => (delays.length > 0 ? Math.max(...delays.map(Math.abs)) : Number.NaN);

test('two clips beside everything else', async ({ computer }) => {
  const film = makeClip(computer, 'film.mp4', { size: '1920x1080' });
  await measureWholeScene(computer, {
    fps: 30,
    addMore: async ({ page }) => {
      // Each is 300 wide, so the first ends at 320 and the second begins 20 further on, without
      // overlapping.
      for (const x of [20, 340]) await addClip(page, film, { loop: true }, { x, y: 340, w: 300, h: 169 });
    },
  });
});

test('clips that start and loop', { timeout: 40 * 60_000 }, async ({ computer }) => {
  const film = makeClip(computer, 'film.mp4', { size: '1920x1080' });
  const { page } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  const id = await addClip(page, film, { startSec: IN_POINT_SEC, loop: true });
  const program = await watchClip(page);
  const start = async () => {
    await runtime.evaluate(({ actions }, clip) => {
      actions.sendMediaCommand(clip, { type: 'pause' });
      // Parks the clip far from its in point, so that a start has to bring it back from 12 seconds
      // to 2.
      actions.sendMediaCommand(clip, { type: 'seek', positionSec: 12 });
    }, id);
    await sleep(300);
    await take(page);
    // At 30 frames a second the in point is frame 60 and the parked position frame 360. A number
    // between 63 and 360 therefore shows that the clip has started at its in point and is moving.
    return program.until((frame) => frame > IN_POINT_SEC * 30 + 3 && frame < 12 * 30);
  };
  const leave = async () => {
    const toggle = () => runtime.evaluate(({ actions }, clip) => actions.toggleMediaSource(clip), id);
    await toggle();
    await toggle();
    await take(page);
    // Waits for the clip to be gone from the program, which also uses up the pictures of this run
    // before the next start collects its own.
    await program.until((frame) => frame < 0);
    await toggle();
  };

  const stands: number[] = [];
  const megabytes: number[] = [];
  for (let count = 0; count < STARTS; count += 1) {
    const frames = await start();
    // Counts the pictures that show frame 60. One is the least that can be seen, 33 ms; three
    // would mean that the clip stood for 100 ms.
    stands.push(frames.filter(({ clipFrame }) => clipFrame === IN_POINT_SEC * 30).length * FRAME_MS);
    // The first reading comes after some starts, when what is loaded once is in place, and the
    // last after all 100. Collecting garbage first makes the two comparable.
    if (count === 10 || count === STARTS - 1) {
      await page.requestGC();
      megabytes.push(pageMegabytes(computer));
    }
    // The last run stays on air, because the recordings below need the clip's flashes and beeps.
    if (count < STARTS - 1) await leave();
  }
  const atFirst = await recordFor(page, 20);
  await sleep(loopMinutes * 60_000);
  const later = await recordFor(page, 20);

  const line = (name: string, value: number | undefined) =>
    `${name.padEnd(48)}${(value?.toFixed(0) ?? '').padStart(6)}`;
  console.info(
    [
      line('the first frame stands, median, ms', percentile(stands, 0.5)),
      line('the first frame stands, at worst, ms', percentile(stands, 1)),
      line('flash and beep apart, at worst, ms', worst(atFirst)),
      line(`the same after ${loopMinutes} minutes of looping, ms`, worst(later)),
      line('memory after 10 starts, MB', megabytes[0]),
      line(`memory after ${STARTS} starts, MB`, megabytes[1]),
    ].join('\n'),
  );
});

test('clips in ten waiting scenes, when two screens become one', { timeout: 10 * 60_000 }, async ({ computer }) => {
  const film = makeClip(computer, 'film.mp4', { size: '1920x1080' });
  // Copies under different paths, so that the scenes do not share one file.
  const copies = Array.from({ length: 10 }, (_, index) => join(computer.home, `copy ${index}.mp4`));
  for (const copy of copies) copyFileSync(film, copy);
  const { page } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  await addClip(page, film, { loop: true });
  await take(page);
  for (const copy of copies) {
    await runtime.evaluate(({ actions }) => actions.createScene(''));
    await addClip(page, copy, {});
  }
  await runtime.evaluate(({ store, actions }) => actions.setActiveScene(store.getState().scenes[0]?.id ?? ''));
  const program = await watchClip(page);
  const standsLongest = async (seconds: number) => {
    // Empties the watcher, so that the second call returns the pictures from the seconds in
    // between.
    await program.until(() => true);
    await sleep(seconds * 1000);
    const frames = await program.until(() => true);
    const changes = frames.filter(({ clipFrame }, index) => clipFrame !== frames[index - 1]?.clipFrame);
    // Leaving out the first change shifts the indexes by one, so changes[index] is the change
    // before. Changes at 0, 33 and 133 ms give 33 and 100, and the result is 100.
    return Math.max(...changes.slice(1).map(({ atMs }, index) => atMs - (changes[index]?.atMs ?? atMs)));
  };
  await sleep(5000);
  const before = await standsLongest(10);
  // Not awaited yet, so that the switch to one screen happens about a second into these 20.
  const meanwhile = standsLongest(20);
  await sleep(1000);
  await runtime.evaluate(({ actions }) => actions.setStudioScreenMode('single'));
  console.info(
    `The picture stands for ${before.toFixed(0)} ms at worst, and ${(await meanwhile).toFixed(0)} ms after the change.`,
  );
});
