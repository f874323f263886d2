/*
 * Checks camera and clip filters by the colors of single points in the preview and in the program,
 * and by the pixels of a finished recording. The scenarios set up sources through the runtime, add
 * filters through the panel as an operator would, and then wait until the watched points change.
 * An edit shows in the preview first and reaches the program with a TAKE. Two scenarios also
 * restart the studio, to see that filters come back with the project, even when a file they need
 * has been deleted.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { addCamera, fakeCameras, filmedCamera } from './harness/cameras';
import { makeClip, watchClip } from './harness/clips';
import { test } from './harness/enter';
import { breakWorker, type Color, runtimeOf, showPatches, take, watchProgram, workersOf } from './harness/program';
import { readFileNotice, recButton, startRecording } from './harness/recording';
import { startSignedIn } from './harness/signedIn';
import { chooseForSource } from './harness/sources';
import { type Computer, eventually } from './harness/studio';

/**
 * The name of the source is left open, so this finds the panel of whichever source was opened last
 * through its Filters entry.
 */
const panelOf = (page: Page): Locator => page.getByRole('dialog', { name: /^Filters for / });

/**
 * The panel of the source must be open already. The last click unfolds the new filter, whose
 * sliders and buttons are out of reach while it is collapsed; asking for the collapsed button
 * keeps the click from folding it up again.
 */
const addFilter = async (page: Page, kind: string) => {
  const panel = panelOf(page);
  await panel.getByRole('button', { name: 'Add filter' }).click();
  await page.getByRole('dialog', { name: 'Add filter' }).getByRole('button', { name: kind }).click();
  await panel.getByRole('button', { name: kind, expanded: false }).click();
};

/** A camera that covers the canvas from this point on. */
const fillFrom = async (page: Page, camera: number, x: number) =>
  (await runtimeOf(page)).evaluate(
    ({ store, actions }, given) => {
      // Cameras are counted from 0 in the order of the store, so a duplicate of the first one is
      // camera 1.
      const id = store.getState().cameraSources[given.camera]?.id ?? '';
      actions.updateCameraBoxById(id, { x: given.x, y: 0, w: 960, h: 540 });
    },
    { camera, x },
  );

/** The wall of a fake camera is green, in front of a blue picture. */
const nameOf = ([red, green, blue]: Color): string => {
  // Pure blue (0 0 255) is the background and (10 150 20) is the wall. A half-keyed (0 120 200) is
  // neither, and its numbers end up in the name, so that a failed comparison shows what was really
  // there.
  if (blue > 200 && green < 40) return 'background';
  return green > 80 && red < 40 && blue < 40 ? 'wall' : `something else (${red} ${green} ${blue})`;
};

test('a green wall disappears as the slider moves, on Vero with the TAKE, and only where it is keyed', async ({
  enter,
}) => {
  const { page } = await enter(fakeCameras());
  await showPatches(page, ['blue', 0, 0, 960, 540]);
  await addCamera(page);
  await fillFrom(page, 0, 0);
  // Both points lie on the first camera, which spans 0 to 960. The copy is moved to start at 480,
  // so it covers the right point at 700 but not the left one at 300. That is how the two layers
  // are told apart later.
  const points = { left: [300, 500], right: [700, 500] } as const;
  const program = await watchProgram(page, { left: [...points.left], right: [...points.right] });
  const preview = await watchProgram(page, { left: [...points.left], right: [...points.right] }, 'preview');
  await take(page);
  await program.until(({ left }) => nameOf(left) === 'wall');

  await chooseForSource(page, 'Camera 1', 'Filters');
  await addFilter(page, 'Chroma Key');
  await preview.until(({ left }) => nameOf(left) === 'background');

  const similarity = panelOf(page).getByRole('slider', { name: 'Similarity' });
  // The thumb is grabbed at 40 percent of the track, near the value 40 that the store still holds,
  // and dragged to the left end. If the slider has no box, all four numbers fall back to 0.
  const { x = 0, y = 0, width = 0, height = 0 } = (await similarity.boundingBox()) ?? {};
  await page.mouse.move(x + width * 0.4, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x, y + height / 2, { steps: 10 });
  await preview.until(({ left }) => nameOf(left) === 'wall');
  const kept = () =>
    runtimeOf(page).then((runtime) =>
      runtime.evaluate(({ store }) => store.getState().cameraSources[0]?.filters?.[0]?.settings.similarity),
    );
  // While the button is held, the preview already follows the slider but the project keeps its old
  // value. The new one is stored on release.
  expect(await kept()).toBe(40);
  await page.mouse.move(x + width * 0.4, y + height / 2, { steps: 10 });
  await preview.until(({ left }) => nameOf(left) === 'background');
  await page.mouse.up();
  // The bound is loose because a place on the track need not translate into exactly 40. It only
  // has to be clear that the release stored the last position and not the left end.
  await expect.poll(kept).toBeGreaterThan(30);

  // A second layer of the same camera, which is read only once. It is keyed from its first picture on.
  await chooseForSource(page, 'Camera 1', 'Duplicate');
  const filtersOfCopy = async () =>
    (await runtimeOf(page)).evaluate(({ store }) => store.getState().cameraSources[1]?.filters?.length);
  // The count is undefined until the copy exists, so this waits both for the second camera and for
  // the filter it takes over.
  await eventually(filtersOfCopy, (count) => count === 1);
  await fillFrom(page, 1, 480);
  const copied = await preview.until(({ right }) => nameOf(right) === 'background');
  expect(copied.map(({ right }) => nameOf(right))).not.toContain('wall');
  await (await runtimeOf(page)).evaluate(({ store, actions }) =>
    actions.setSourceFilters({ kind: 'camera', id: store.getState().cameraSources[1]?.id ?? '' }, []),
  );
  // The filters of the copy are gone and the first camera is keyed, but without a TAKE the program
  // must still show the wall on the left.
  const unkeyed = await program.until(({ left }) => nameOf(left) === 'wall');
  await take(page);
  const taken = await program.until(({ left, right }) => nameOf(left) === 'background' && nameOf(right) === 'wall');
  // The left point may go from wall to background and show nothing else on the way. A black or
  // half-keyed frame would add a third name to the set.
  expect(new Set([...unkeyed, ...taken].map(({ left }) => nameOf(left)))).toEqual(new Set(['wall', 'background']));
});

test('a clip keeps playing behind a keyed camera, on Vero and in the recording, with filters of its own', async ({
  enter,
}) => {
  const { page, computer } = await enter(fakeCameras());
  const filePath = makeClip(computer, 'waves.mp4');
  await addCamera(page);
  await (await runtimeOf(page)).evaluate(async ({ store, actions }, file) => {
    await actions.addMediaSource({ filePath: file, name: 'Waves' });
    const whole = { x: 0, y: 0, w: 960, h: 540 };
    actions.updateMediaSourceBox(store.getState().mediaSources[0]?.id ?? '', whole);
    actions.updateCameraBoxById(store.getState().cameraSources[0]?.id ?? '', whole);
  }, filePath);
  // Both layers fill the canvas, so the clip is visible only through the keyed wall of a camera
  // that lies in front of it.
  await chooseForSource(page, 'Camera 1', 'Bring to front');
  await chooseForSource(page, 'Camera 1', 'Filters');
  await addFilter(page, 'Chroma Key');
  await chooseForSource(page, 'Waves', 'Filters');
  await addFilter(page, 'Color Correction');
  await panelOf(page).getByRole('slider', { name: 'Saturation' }).fill('-100');
  await take(page);
  const clip = await watchClip(page);
  // The clip may be at any frame by now, so progress is counted from the first number seen.
  // Reaching 30 frames more proves that it plays on behind the camera.
  const [{ clipFrame: first = 0 } = {}] = await clip.until((frame) => frame > 0);
  await clip.until((frame) => frame > first + 30);

  await startRecording(page);
  await clip.until((frame) => frame > first + 200);
  await recButton(page).click();
  const { file } = await readFileNotice(page, 'Recording saved');
  // Below its fields the clip is gray, now darker and now brighter.
  const below = ['-vf', 'crop=iw:ih/8:0:ih*3/4,scale=1:1:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];
  // A strip across the whole width, an eighth of the height, starting three quarters of the way
  // down, is averaged into one pixel. Each recorded frame therefore gives three bytes: red, green
  // and blue.
  const colors = execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...below]);
  for (let at = 0; at < colors.length; at += 3) {
    const [red = 0, green = 0] = colors.subarray(at);
    // A frame in which the clip is missing would be too dark. Where the clip is desaturated, red
    // and green stay close: 120 and 110 pass, while an unkeyed wall such as 10 and 150 fails the
    // next check.
    expect(red).toBeGreaterThan(60);
    expect(Math.abs(red - green)).toBeLessThan(16);
  }
});

/** A wall of fine stripes, which only the filter can blur. */
const paintStripes = ({ home }: Computer): string => {
  const file = join(home, 'stripes.mjpeg');
  // Columns 0 to 7 get luma 0, columns 8 to 15 get 255, and so on. Both chroma planes stay at the
  // neutral 128, so the stripes have no color. On a canvas 960 wide the film of 1280 shrinks to
  // three quarters, which makes each stripe 6 wide.
  const stripes = "geq=lum='255*mod(floor(X/8),2)':cb=128:cr=128";
  const film = ['-f', 'lavfi', '-i', `color=s=1280x720:r=30:d=1,${stripes}`, '-q:v', '2', file];
  execFileSync('ffmpeg', ['-v', 'error', ...film]);
  return file;
};

test('a room with background blur is never seen sharp, not even after a restart', async ({ computer }) => {
  await computer.startKeyring();
  const film = paintStripes(computer);
  const camera = filmedCamera(film);
  // The middle of two stripes, high on the wall: further down, the model takes them for a shirt.
  const stripes = { dark: [483, 16], bright: [489, 16] } satisfies Record<string, [number, number]>;
  type Seen = Record<keyof typeof stripes, Color>;
  // The stripes are gray, so the red channel alone tells how far apart they are.
  const contrast = ({ dark, bright }: Seen) => bright[0] - dark[0];
  // A black picture has no contrast either. The second condition rules it out, because blurring
  // black and white stripes lifts the dark one well above 60.
  const isBlurred = (seen: Seen) => Math.abs(contrast(seen)) < 60 && seen.dark[0] > 60;

  const { studio, page, service } = await startSignedIn(computer, camera);
  await addCamera(page, 0, film);
  await fillFrom(page, 0, 0);
  await take(page);
  const program = await watchProgram(page, stripes);
  // The sharp stripes must be seen first. Otherwise a camera that was never sharp would pass for a
  // blurred one.
  await program.until((seen) => contrast(seen) > 200);
  await chooseForSource(page, 'Camera 1', 'Filters');
  await addFilter(page, 'Background blur');
  // At once, before the model that finds the person is loaded.
  await take(page);
  await program.until(isBlurred);
  // It may run out of memory on air, and again while it starts.
  await breakWorker(page, 'personWorker');
  // This is the worker that has taken the place of the broken one. It may be absent or end during
  // the call, which is why both the optional call and the swallowed error are needed.
  const [started] = workersOf(page, 'personWorker');
  await started?.evaluate(() => postMessage('unavailable')).catch(() => {});
  const brokenAt = await page.evaluate(() => performance.now());
  // Waiting until six seconds after the failure gathers the frames of the whole recovery, and none
  // of them may come near the contrast of over 200 that sharp stripes have.
  const frames = await program.until((seen) => isBlurred(seen) && seen.atMs > brokenAt + 6000);
  expect(Math.max(...frames.map(contrast))).toBeLessThan(100);
  studio.host.kill('SIGTERM');
  await studio.ended;

  const again = await computer.start({ ...camera, env: service.studioEnvironment }).page();
  await again.locator('.cover').waitFor({ state: 'detached' });
  const preview = await watchProgram(again, stripes, 'preview');
  const restarted = await watchProgram(again, stripes);
  await take(again);
  // Frames from before the blur is ready count too. A single sharp one among them raises the
  // maximum above 100.
  for (const watched of [preview, restarted])
    expect(Math.max(...(await watched.until(isBlurred)).map(contrast))).toBeLessThan(100);
});

/**
 * Size 2 needs 2 × 2 × 2 = 8 rows, so 7 rows are one short. Every row is pure red, so a complete
 * table turns any color into red.
 */
const cubeWith = (rows: number) => `LUT_3D_SIZE 2\n${'1 0 0\n'.repeat(rows)}`;

test('an unusable LUT is refused with a reason, and a good one is still there after a restart, until its file is deleted', async ({
  enter,
}) => {
  const { studio, page, computer, dialogs } = await enter(fakeCameras());
  await addCamera(page);
  await fillFrom(page, 0, 0);
  await chooseForSource(page, 'Camera 1', 'Filters');
  await addFilter(page, 'Apply LUT');
  const panel = panelOf(page);
  const status = panel.getByRole('status');

  const choose = async (name: string, content: string | Buffer) => {
    const file = join(computer.home, name);
    writeFileSync(file, content);
    // The answer to the file dialog has to be in place before the click that opens it. The button
    // is accepted under either of its names, since the same step serves for a first file and for a
    // later one.
    dialogs.choose(file);
    await panel.getByRole('button', { name: /^(Import|Replace)$/ }).click();
  };
  await choose('short.cube', cubeWith(7));
  await status.getByText('The LUT declares size 2 but contains 7 entries instead of 8.').waitFor();
  await choose('notes.png', 'Dear all,');
  await status.getByText('Could not read this file:').waitFor();
  // This is 10,485,760 bytes, the 10MB that the message names. The refusal comes as a dialog of
  // its own instead of in the status line, and has to be closed before the next file is chosen.
  await choose('large.png', Buffer.alloc(10 * 2 ** 20));
  const refusal = page.getByRole('alertdialog', { name: 'That file cannot be used' });
  await refusal.getByText('large.png is 10MB. A LUT or a mask is kept inside the project').waitFor();
  await refusal.getByRole('button', { name: 'Got it' }).click();
  // Level 4 gives a picture of 64 by 64 pixels that holds a whole color table, so a PNG can be a
  // LUT as well. It goes to standard output and is written to disk by the helper above.
  const hald = ['-f', 'lavfi', '-i', 'haldclutsrc=level=4', '-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe', '-'];
  await choose('grid.png', execFileSync('ffmpeg', ['-v', 'error', ...hald]));
  await status.getByText('grid.png').waitFor();
  await choose('red.cube', cubeWith(8));
  await status.getByText('red.cube').waitFor();
  // The wall is green without the LUT, so strong red with hardly any green can only come from the
  // table.
  const isRed = ({ camera: [red, green] }: { camera: Color }) => red > 240 && green < 16;
  await take(page);
  await (await watchProgram(page, { camera: [300, 500] })).until(isRed);
  studio.host.kill('SIGTERM');
  await studio.ended;

  const open = async () => {
    const again = computer.start();
    const next = await again.page();
    await next.locator('.cover').waitFor({ state: 'detached' });
    return { again, next };
  };
  const second = await open();
  await (await watchProgram(second.next, { camera: [300, 500] }, 'preview')).until(isRed);
  second.again.host.kill('SIGTERM');
  await second.again.ended;

  const assets = join(computer.home, 'Documents', 'VarNelo Studio', 'Assets');
  // The studio has ended by now, so the files vanish between two runs and the next start finds a
  // project that refers to a missing LUT.
  for (const name of readdirSync(assets)) rmSync(join(assets, name));
  const { next } = await open();
  // Without its table the filter lets the camera through unchanged, so the wall is green again and
  // not black.
  await (await watchProgram(next, { camera: [300, 500] }, 'preview')).until(({ camera }) => nameOf(camera) === 'wall');
  await chooseForSource(next, 'Camera 1', 'Filters');
  await panelOf(next).getByRole('button', { name: 'Apply LUT', expanded: false }).click();
  await panelOf(next).getByRole('status').getByText('the file is no longer there').waitFor();
  const lines = () =>
    runtimeOf(next).then((runtime) =>
      runtime.evaluate(({ logs }) => logs.lines.getState().filter(({ text }) => text.includes('[filters]')).length),
    );
  // The missing file is reported once, not again for each picture that is drawn without it.
  expect(await lines()).toBe(1);
});
