/*
 * Checks what goes on air by its pixels. Scenes are built from plain colors, so the color at a few
 * watched points tells which scene a frame shows, and FFmpeg measures the lit area of stills where
 * size matters. Each wait on a watcher also returns the frames since the wait before it, so the
 * order of takes and waits decides which frames a check covers. Stage places are in units of 960
 * by 540, while stills are 1920 by 1080, twice as large.
 */
import { execFileSync } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addCamera, controlCameras, fakeCameras } from './harness/cameras';
import { test } from './harness/enter';
import {
  breakWorker,
  type Color,
  type Patch,
  runtimeOf,
  showPatches,
  take,
  watchProgram,
  workersOf,
} from './harness/program';
import { addText, deleteSource } from './harness/sources';
import { eventually } from './harness/studio';
import { studioWindow } from './harness/windows';

const whole = (color: string): Patch => [color, 0, 0, 960, 540];

/** A fake camera's picture is green. */
const nameOf = ([red, green, blue]: Color): string => {
  // A channel counts as lit above 100, so small errors of color do no harm. Yellow, 255, 255, 0,
  // becomes "red+green", and 90, 90, 90 is "black".
  const lit = [red > 100 && 'red', green > 100 && 'green', blue > 100 && 'blue'].filter(Boolean);
  return lit.length === 3 ? 'white' : lit.join('+') || 'black';
};
/**
 * Joins equal neighbours: red, red, green becomes red, green. A color that comes back is listed
 * again, so even one wrong frame in between is seen. The first has no neighbour before it and is
 * always kept.
 */
const runsOf = (colors: Color[]): string[] => colors.map(nameOf).filter((name, at, all) => name !== all[at - 1]);

const expectCamera = (frames: { camera: Color }[]) =>
  expect(runsOf(frames.map(({ camera }) => camera))).toEqual(['green']);

const setFade = async (page: Page, ms: number) => {
  await page.getByRole('radio', { name: 'Fade' }).click();
  await page.getByLabel('Fade duration in milliseconds').fill(String(ms));
  await page.keyboard.press('Enter');
};

/** The box around everything in a picture that is not black, as FFmpeg finds it. */
const litBoxOf = (png: Buffer) => {
  // Gray values below 60 count as black. The filter prints its numbers to the standard output,
  // where they are read from.
  const given = ['-v', 'error', '-i', '-', '-vf', 'format=gray,bbox=60,metadata=print:file=-', '-f', 'null', '-'];
  const found = execFileSync('ffmpeg', given, { input: png, encoding: 'utf8' });
  // x1 and y1 are the left and upper edge. For a picture that is black all over nothing is
  // matched, and all four values are 0.
  const [x, y, w, h] = ['x1', 'y1', 'w', 'h'].map((name) =>
    Number(new RegExp(`bbox.${name}=(\\d+)`).exec(found)?.[1] ?? 0),
  );
  return { x, y, w, h } as Record<'x' | 'y' | 'w' | 'h', number>;
};

/**
 * The bytes travel as a plain list of numbers, because a Blob cannot be returned from the page.
 */
const stillOf = async (page: Page): Promise<Buffer> =>
  Buffer.from(
    await (await runtimeOf(page)).evaluate(async ({ program }) => [
      ...new Uint8Array(await (await program.captureStill({ width: 1920, height: 1080 })).arrayBuffer()),
    ]),
  );

test('Preview reaches Vero by a cut, from one frame to the next, and a camera stays until its fade is over', {
  tags: ['main'],
}, async ({ enter }) => {
  const { page } = await enter(fakeCameras());
  const cameras = await controlCameras(page);
  const program = await watchProgram(page, { left: [20, 270], right: [940, 270] });
  await showPatches(page, whole('red'));
  await take(page);
  await program.until(({ left }) => nameOf(left) === 'red');

  await showPatches(page);
  await addCamera(page);
  // Taken from the page's own clock, so that it can be compared with the times of the frames.
  const at = await page.evaluate(() => performance.now());
  // Half a second of frames after the edit. All have to be red, although Preview already has the
  // camera.
  const edited = await program.until(({ atMs }) => atMs > at + 500);
  expect(runsOf(edited.map(({ left }) => left))).toEqual(['red']);
  // A still picture goes out with a new time in every frame, or an encoder would drop it.
  expect(new Set(edited.map(({ atMs }) => atMs)).size).toBe(edited.length);
  await take(page);
  const cut = await program.until(({ left }) => nameOf(left) === 'green');
  // Exactly two runs: a black or mixed frame at the cut would add a third.
  expect(runsOf(cut.map(({ left }) => left))).toEqual(['red', 'green']);

  // Half off the stage, it is cropped there, and not pushed back.
  await (await runtimeOf(page)).evaluate(({ store, actions }) =>
    actions.updateCameraBoxById(store.getState().cameraSources[0]?.id ?? '', { x: -480 }),
  );
  await take(page);
  await program.until(({ right }) => nameOf(right) === 'black');
  // The camera reaches from -480 to 480 on the stage, so its visible half is 960 pixels wide in
  // the still. If it were pushed back to the edge, the box would be wider.
  expect(litBoxOf(await stillOf(page))).toEqual({ x: 0, y: 0, w: 960, h: 1080 });

  await deleteSource(page, 'Camera 1');
  await showPatches(page, whole('red'));
  await setFade(page, 3000);
  await take(page, 'Fade');
  const fade = await program.until(({ right }) => right[0] === 255);
  // The right point goes from black to red, so its red value tells how far the fade is: 100 to 200
  // is roughly 40 to 78 percent.
  const halfWay = fade.filter(({ right }) => right[0] > 100 && right[0] < 200);
  expect(halfWay.length).toBeGreaterThan(0);
  // At 78 percent about a fifth of the camera's green is left, which is still more than 20. A
  // camera that stopped when it was deleted would give none.
  for (const { left } of halfWay) expect(left[1]).toBeGreaterThan(20);
  // The camera is released too, but only after it was needed for the fade.
  await eventually(cameras.open, (open) => open.length === 0);
});

test('a fade shows both scenes, does not change the layers that they share, and a second one starts from the picture on air', async ({
  enter,
}) => {
  const { page, computer } = await enter();
  const program = await watchProgram(page, { background: [20, 20], changing: [300, 270], title: [480, 270] });
  // The colored patch covers 200 to 760 across and the yellow one 440 to 520, so the three watched
  // points lie on white, on the changing color and on yellow. Only the middle patch differs
  // between scenes.
  const sceneWith = (color: string) =>
    showPatches(page, whole('white'), [color, 200, 100, 560, 340], ['yellow', 440, 240, 80, 60]);
  await sceneWith('red');
  await take(page);
  await program.until(({ changing }) => nameOf(changing) === 'red');

  const fadeMs = 6000;
  await setFade(page, fadeMs);
  await sceneWith('lime');
  await take(page, 'Fade');
  // Goes to Preview while the fade from red to lime is still running.
  await sceneWith('blue');
  // Green above 100 means that about 40 percent of the first fade is done when the second one
  // starts.
  const first = await program.until(({ changing }) => changing[1] > 100);
  await take(page, 'Fade');
  const frames = [...first, ...(await program.until(({ changing }) => changing[2] === 255))];

  // Red, green and blue together can occur only if the second fade begins with the mixture, and
  // not with a finished scene.
  expect(frames.some(({ changing }) => changing.every((part) => part > 10))).toBe(true);
  for (const [index, { atMs, background, title, changing }] of frames.entries()) {
    // White and yellow are in both scenes, so they may not dip while these are mixed. The one
    // comparison covers all their channels, with blue turned round because yellow has none.
    expect(Math.min(...background, title[0], title[1], 255 - title[2])).toBeGreaterThan(252);
    // Each of the three colors has 255 in one channel, so the parts of a mixture add up to 255,
    // such as 153 + 102 + 0.
    expect(Math.abs(changing[0] + changing[1] + changing[2] - 255)).toBeLessThan(6);
    const before = frames[index - 1] ?? { atMs, changing };
    // A busy computer may have repeated a picture for a while.
    const mostChange = ((atMs - before.atMs + 1000) / fadeMs) * 255;
    // For a frame 33 ms later the limit is 1033 / 6000 * 255, about 44. A jump from the mixture to
    // a full scene would be far more. The first frame is compared with itself.
    expect(Math.abs(changing[0] - before.changing[0])).toBeLessThan(mostChange);
  }
  await eventually(computer.log, (log) => log.includes('alpha=255 (expect 255) changedBetweenFrames=false'));
});

test('a camera that is late with a new size stays on air, even if the compositor dies meanwhile', async ({ enter }) => {
  const { page } = await enter(fakeCameras());
  const program = await watchProgram(page, { camera: [20, 270] });
  await addCamera(page);
  await take(page);
  await program.until(({ camera }) => nameOf(camera) === 'green');

  // As on an overloaded computer, a worker reads its messages only now and then.
  for (const intake of workersOf(page, 'intakeWorker'))
    await intake.evaluate(() => {
      // Every 2100 ms the worker is kept busy for 2000, which leaves it only short gaps to read
      // messages.
      setInterval(() => {
        for (const end = performance.now() + 2000; performance.now() < end; );
      }, 2100);
    });
  // So does a broadcast that begins.
  await (await runtimeOf(page)).evaluate(
    ({ program: { createProgramRenderer } }) => void createProgramRenderer({ width: 1920, height: 1080, fps: 30 }),
  );
  const at = await page.evaluate(() => performance.now());
  // Four seconds cover at least one full blockage. Only green may be seen.
  await program.until(({ atMs }) => atMs > at + 4000).then(expectCamera);
  await breakWorker(page, 'compositorWorker');
  // Counted from the same start as before, so the frames after the loss of the compositor are
  // included.
  await program.until(({ atMs }) => atMs > at + 10_000).then(expectCamera);
});

test('the layers behind a transparent picture show through it, but its own earlier frames do not', async ({
  enter,
}) => {
  const { page } = await enter();
  // The points lie in the first, second and fourth quarter of the stage.
  const program = await watchProgram(page, { first: [120, 270], second: [360, 270], third: [840, 270] });
  await showPatches(page, whole('blue'));
  // A quarter of the picture is half red, and goes from one quarter to the next. The last one stays empty.
  const runtime = await runtimeOf(page);
  await runtime.evaluate(async ({ feeds, store }) => {
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    const writer = track.writable.getWriter();
    let turn = 0;
    setInterval(() => {
      const pixels = new Uint8Array(640 * 360 * 4);
      // Alternates between 0 and 160, the left edges of the first two quarters of a picture 640
      // wide.
      const from = (turn++ % 2) * 160;
      // There are four bytes to a pixel, so at / 4 is the pixel, and its remainder by 640 is the
      // column.
      for (let at = 0; at < pixels.length; at += 4)
        if ((at / 4) % 640 >= from && (at / 4) % 640 < from + 160) pixels.set([255, 0, 0, 128], at);
      const shape = { format: 'RGBA', codedWidth: 640, codedHeight: 360 } as const;
      // Frame times are in microseconds, and performance.now() gives milliseconds.
      writer.write(new VideoFrame(pixels, { ...shape, timestamp: performance.now() * 1000 }));
    }, 300);
    const place = { x: 0, y: 0, w: 960, h: 540, width: 640, height: 360, visible: true, enabled: true };
    const overlay = { ...place, id: 'overlay', name: 'Overlay', url: 'http://overlay.example/' };
    store.update((state) => ({ ...state, webSources: [overlay as (typeof state.webSources)[number]] }));
    // The address is refused, and these pictures replace those of the page.
    await new Promise((later) => setTimeout(later));
    feeds.setTrack('overlay', track);
  });
  await take(page);
  // Red with an alpha of 128 over blue gives about 128, 0, 127.
  const isMixed = ([red, , blue]: Color) => Math.abs(red - 128) < 8 && Math.abs(blue - 128) < 8;
  await program.until(({ first }) => isMixed(first));
  // Waiting for the second quarter and then for the first again gives frames from both changes.
  const frames = await program.until(({ second }) => isMixed(second));
  for (const { first, second, third } of [...frames, ...(await program.until(({ first }) => isMixed(first)))]) {
    // In every frame one quarter is mixed and the other is pure blue. Sorting leaves out which is
    // which. If an earlier picture stayed, both would be mixed.
    expect([first, second].map((color) => (isMixed(color) ? 'mixed' : nameOf(color))).sort()).toEqual([
      'blue',
      'mixed',
    ]);
    expect(nameOf(third)).toBe('blue');
  }

  const surface = page.locator('[data-layer="web:overlay"] .source-picture');
  const mean = async () => {
    // Shrinks the screenshot to four pixels, the mean of each quarter. The first three bytes are
    // then the color of the first quarter.
    const given = ['-v', 'error', '-i', '-', '-vf', 'scale=4:1:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];
    return execFileSync('ffmpeg', given, { input: await surface.screenshot() });
  };
  await eventually(mean, ([red = 0, , blue = 0]) => Math.abs(red - 128) < 12 && Math.abs(blue - 128) < 12);
  // The surface in the page has to become plain blue again as well, and not keep the red.
  await eventually(mean, ([red = 0, , blue = 0]) => red < 12 && blue > 240);
  const alpha = await runtime.evaluate(async ({ feeds }) => {
    const pixels = await feeds.readPixels('overlay');
    // Reads the alpha in the top row, in the middle of quarters one, two and four. Which of the
    // first two is filled depends on the moment, hence the sorting below.
    return [80, 240, 560].map((x) => pixels?.data[x * 4 + 3]);
  });
  expect(alpha.sort()).toEqual([0, 0, 128]);
});

test('an empty Vero says so, in Vero Mode a changed text goes on air, and on one screen every edit', async ({
  enter,
}) => {
  const { page } = await enter();
  const placeholder = litBoxOf(await stillOf(page));
  // 960 is the middle of the still.
  expect(Math.abs(placeholder.x + placeholder.w / 2 - 960)).toBeLessThan(5);
  expect(placeholder.h).toBeGreaterThan(150);

  await addText(page, 'I');
  await page.getByRole('radio', { name: 'Cut' }).click();
  await page.getByRole('switch', { name: 'Vero Mode' }).click();
  const litWidth = async () => litBoxOf(await stillOf(page)).w;
  // The narrow letter is told from the wide placeholder by its width, and from a black picture by
  // being more than 0.
  await eventually(litWidth, (width) => width > 0 && width < 60);
  await (await runtimeOf(page)).evaluate(({ store }) =>
    store.update((state) => ({
      ...state,
      textSources: state.textSources.map((text) => ({ ...text, content: 'WWW' })),
    })),
  );
  // The placeholder is wide too, so its width is ruled out. No take has happened since the edit,
  // so the text went on air by itself.
  await eventually(litWidth, (width) => width > 150 && width !== placeholder.w);

  // The arrow only moves to the other choice, because one screen would put Preview on air.
  await page.getByRole('radio', { name: '2 Screens' }).press('ArrowLeft');
  expect(await page.getByRole('button', { name: 'Take' }).count()).toBe(1);
  await page.keyboard.press('Enter');
  expect(await page.getByRole('button', { name: 'Take' }).count()).toBe(0);
  await showPatches(page, whole('white'));
  await eventually(litWidth, (width) => width === 1920);
});

test('on one screen a scene stays on air until the next one is ready, and a new one brings its first layer along', async ({
  enter,
}) => {
  const { page } = await enter(fakeCameras());
  const program = await watchProgram(page, { left: [20, 270] });
  const runtime = await runtimeOf(page);
  // Gives the colors since the last call, so each call also clears the way for the next one.
  const colorsUntil = async (color: string) =>
    runsOf((await program.until(({ left }) => nameOf(left) === color)).map(({ left }) => left));
  await page.getByRole('radio', { name: '1 Screen' }).click();
  await addCamera(page);
  await colorsUntil('green');

  await page.getByRole('button', { name: 'Add scene' }).first().click();
  // The new scene is empty for a second. The check below would find a black run if it went on air
  // like that.
  await page.waitForTimeout(1000);
  await showPatches(page, whole('red'));
  expect(await colorsUntil('red')).toEqual(['green', 'red']);
  // Finds the scene by its place at the time of the call. After the deletion the places move up.
  const step = (change: 'setActiveScene' | 'deleteScene', place: number) =>
    runtime.evaluate(
      ({ store, actions }, given) => actions[given.change](store.getState().scenes[given.place]?.id ?? ''),
      { change, place },
    );
  await step('setActiveScene', 0);
  // The camera scene comes back without black in between, even if the camera needs time to start.
  expect(await colorsUntil('green')).toEqual(['red', 'green']);
  // Deletes the scene that is on air, so the one that is left has to take over.
  await step('deleteScene', 0);
  expect(await colorsUntil('red')).toEqual(['green', 'red']);
});

test('the monitor shows a portrait program whole, and keeps running while the Studio is minimized', async ({
  enter,
}) => {
  const { page, computer } = await enter();
  await page.getByRole('radio', { name: '9:16' }).click();
  // In portrait the stage is 540 by 960, so this patch fills it.
  await showPatches(page, ['white', 0, 0, 540, 960]);
  await take(page);
  await page.getByRole('button', { name: 'Vero Monitor' }).click();
  const monitor = await studioWindow(page, 'program');
  const shown = async () => litBoxOf(await monitor.locator('canvas').screenshot());
  const portrait = await eventually(shown, ({ h }) => h > 500);
  // A tolerance of 0.05 is enough to notice a picture that is cropped or stretched.
  expect(portrait.h / portrait.w).toBeCloseTo(16 / 9, 1);

  // Looked up anew each time, and undefined once the window is closed.
  const windowOf = () => computer.windows().find(({ title }) => title === 'VarNelo Vero Monitor');
  await monitor.getByRole('button', { name: 'Full' }).click();
  await eventually(windowOf, (window) => window?.width === 1920);
  await monitor.getByRole('button', { name: 'Full' }).waitFor({ state: 'hidden' });
  await monitor.keyboard.press('Escape');
  await monitor.getByRole('button', { name: 'Fit' }).click();
  await eventually(windowOf, (window) => window?.width === 1080 && window.height === 640);

  computer.display.run('xdotool', 'search', '--name', 'VarNelo Vero Desktop', 'windowminimize');
  await sleep(500);
  // Only the upper half is white now, so the lit area changes from 16:9 to 480 / 540, or 8 / 9.
  // The monitor can show that only if it still draws new frames.
  await showPatches(page, ['white', 0, 0, 540, 480]);
  // Taken through the runtime, because the window with the button is minimized.
  await (await runtimeOf(page)).evaluate(({ actions }) => actions.takeProgram('fade'));
  await eventually(shown, ({ w, h }) => Math.abs(h / w - 8 / 9) < 0.02);

  await monitor.getByRole('button', { name: 'Return to Studio' }).dispatchEvent('click');
  await eventually(() => !windowOf());
  const button = page.getByRole('button', { name: 'Vero Monitor' });
  // The button in the Studio has to follow when the monitor is closed from its own side.
  await eventually(async () => (await button.getAttribute('aria-pressed')) === 'false');
});
