/*
 * Checks what viewers would see by sampling the colour of a few points in the program picture. The
 * layers are first moved to fixed places, so that each point belongs to one source and its colour
 * tells whether that source is there. The first scenario saves several equal scenes, restarts and
 * switches to three of them, each in another mode. The second removes a camera and a window while
 * they are on air and watches how each returns.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addCamera, controlCameras, fakeCameras } from './harness/cameras';
import { savedProduction } from './harness/canvas';
import { makeClip } from './harness/clips';
import { test } from './harness/enter';
import { type Color, runtimeOf, take, watchProgram } from './harness/program';
import { startRecording } from './harness/recording';
import { openLamp, shareWindow } from './harness/screens';
import { chooseSourceKind, sourceRow } from './harness/sources';
import { eventually } from './harness/studio';

const SCENES = 4;
/**
 * These points depend on the rectangles in arrange. The window covers x 600 to 920 and y 300 to
 * 480, so 760, 390 is its centre; the film covers x 40 to 360, so 200, 440 lies inside it. The
 * camera point at 20, 270 is outside both.
 */
const POINTS = { camera: [20, 270], window: [760, 390], film: [200, 440] } satisfies Record<string, [number, number]>;

/** A camera over the whole frame, and a window and a film in front of it. */
const arrange = async (page: Page): Promise<void> =>
  (await runtimeOf(page)).evaluate(({ store }) => {
    const at = (x: number) => ({ x, y: 300, w: 320, h: 180 });
    store.update((state) => ({
      ...state,
      screenShares: state.screenShares.map((layer) => ({ ...layer, ...at(600) })),
      mediaSources: state.mediaSources.map((layer) => ({ ...layer, ...at(40) })),
    }));
  });

/**
 * One bright channel is enough: 10, 200, 10 passes with 200, while 20, 20, 20 counts as black.
 */
const isSomething = (color: Color) => Math.max(...color) > 60;
/** Whatever is missing shows the green camera, or black. */
const lackingIn = (frame: Record<keyof typeof POINTS, Color>): string[] => [
  ...(isSomething(frame.camera) ? [] : ['camera']),
  ...(frame.window[0] > 180 && frame.window[1] < 60 ? [] : ['window']),
  ...(isSomething(frame.film) && Math.abs(frame.film[0] - frame.film[1]) < 30 ? [] : ['film']),
];

test('scenes that nobody has opened since the start come on air whole', async ({ enter }) => {
  const { studio, page, computer, dialogs } = await enter(fakeCameras());
  dialogs.choose(makeClip(computer, 'film.mp4', { seconds: 120, size: '640x360' }));
  await openLamp(computer);
  for (let scene = 0; scene < SCENES; scene += 1) {
    // The first scene is there from the start, so three are added to make four.
    if (scene > 0) await page.getByRole('button', { name: 'Add scene' }).first().click();
    await addCamera(page);
    await shareWindow(page, 'Lamp');
    await chooseSourceKind(page, 'Video');
    await page.getByRole('button', { name: 'Import video' }).click();
    await page.getByRole('dialog', { name: 'Add a video' }).getByRole('button', { name: 'Add video' }).click();
    await sourceRow(page, 'film.mp4').waitFor();
    await arrange(page);
  }
  await page.getByRole('radio', { name: '1 Screen' }).click();
  // The restart reads what was saved, so the Studio may only be ended once the saved state has the
  // new mode and all four scenes.
  await eventually(
    () => savedProduction<{ studioScreenMode?: string; scenes?: unknown[] }>(page),
    ({ studioScreenMode, scenes }) => studioScreenMode === 'single' && scenes?.length === SCENES,
  );
  studio.host.kill('SIGTERM');
  await studio.ended;

  const again = await computer.start().page();
  const program = await watchProgram(again, POINTS);
  // The film must be nearly grey as well as bright. Where the green camera shows through, say 10,
  // 200, 10, red and green differ by 190 instead of less than 30, and the film counts as missing.
  const isWhole = (frame: Parameters<typeof lackingIn>[0]) => lackingIn(frame).length === 0;
  await program.until(isWhole);
  const runtime = await runtimeOf(again);
  const frames = async (scene: number, mode: 'single' | 'studio' | 'automatic') => {
    // Everything is switched within one call, and the time is taken from the page's clock right
    // after it. Only "studio" needs a TAKE; in the other two modes choosing the scene must be
    // enough.
    const at = await runtime.evaluate(
      ({ store, actions }, wanted) => {
        actions.setStudioScreenMode(wanted.mode === 'single' ? 'single' : 'studio');
        actions.setVeroSync(wanted.mode === 'automatic');
        actions.setActiveScene(store.getState().scenes[wanted.scene]?.id ?? '');
        if (wanted.mode === 'studio') actions.takeProgram('cut');
        return performance.now();
      },
      { scene, mode },
    );
    return program.until(({ atMs }) => atMs > at + 700);
  };
  // Takes the scenes 0, 1 and 2 and leaves out the one added last. Every returned frame is
  // checked, so a single incomplete one fails the test, and the mode in the result says where.
  for (const [scene, mode] of (['single', 'studio', 'automatic'] as const).entries())
    expect([mode, (await frames(scene, mode)).flatMap(lackingIn)]).toEqual([mode, []]);
});

test('what is pulled out or closed leaves Vero at once, and returns to its place, a new window only by “Reconnect”', async ({
  enter,
}) => {
  const { page, computer } = await enter(fakeCameras());
  const lamp = await openLamp(computer);
  const cameras = await controlCameras(page);
  await addCamera(page);
  await shareWindow(page, 'Lamp');
  await arrange(page);
  await take(page);
  const program = await watchProgram(page, { ...POINTS, middle: [480, 270] });
  const isRed = ([red, green]: Color) => red > 180 && green < 60;
  await program.until(({ camera, window }) => isSomething(camera) && isRed(window));
  await startRecording(page);

  await cameras.pull(0);
  const without = await program.until(({ camera }) => !isSomething(camera));
  // The window has to stay red in every frame while the camera goes, so losing one source must not
  // disturb the other.
  expect(without.every(({ window }) => isRed(window))).toBe(true);
  await cameras.plug(0);
  // The camera comes back without any press, unlike the window below.
  await program.until(({ camera }) => isSomething(camera));

  // The operator works on another scene.
  await page.getByRole('button', { name: 'Add scene' }).first().click();
  lamp.close();
  await program.until(({ window, camera }) => !isRed(window) && isSomething(camera));
  const notice = page.locator('.notice').filter({ hasText: 'Your recording no longer shows “Lamp”' });
  await notice.waitFor();
  await openLamp(computer);
  const at = await page.evaluate(() => performance.now());
  const waiting = await program.until(({ atMs }) => atMs > at + 4000);
  // For four seconds after the new window has opened, no frame may show it.
  expect(waiting.some(({ window }) => isRed(window))).toBe(false);
  await notice.getByRole('button', { name: 'Reconnect' }).click();
  await program.until(({ window }) => isRed(window));
  await notice.waitFor({ state: 'detached' });
});
