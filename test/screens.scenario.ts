/*
 * Shares real windows and displays with the Studio and checks what arrives on the canvas and in
 * the program. The windows show known colors, so a live picture is recognized by its changes and
 * not just by the presence of a layer. Windows are resized, minimized and closed from outside the
 * page, as an operator would do it. The list of capture helpers shows whether a share has really
 * ended, because a process may outlive what the page shows.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { savedProduction } from './harness/canvas';
import { test } from './harness/enter';
import { type Color, take, watchProgram } from './harness/program';
import { recButton, startRecording } from './harness/recording';
import {
  captureHelpers,
  colorOf,
  openLamp,
  openScreenPicker,
  openWindow,
  pickSource,
  shareScreen,
  shareWindow,
} from './harness/screens';
import { chooseForSource, deleteSource, sourceNames, sourceRow } from './harness/sources';
import { BROWSER, eventually } from './harness/studio';

/** Red and blue in turn, for a second each. */
const BLINKING = "color=red:size=640x360:rate=4,drawbox=color=blue:thickness=fill:enable='gte(mod(t,2),1)'";

const layers = (page: Page) => page.locator('[data-layer^="screen:"]');

/**
 * Waits for red, blue and red again. One color could come from a frozen picture, while this
 * sequence needs new pictures to arrive. It may begin at any moment: if the window is blue at
 * first, the first wait just lasts until it turns red.
 */
const seeItBlink = async (page: Page, layer = 0) => {
  for (const wanted of ['red', 'blue', 'red'])
    await eventually(
      () => colorOf(layers(page).nth(layer)),
      (color) => color === wanted,
    );
};

test('the open picker shows new and closed windows, and leaves nothing running', async ({ enter }) => {
  const { page, computer } = await enter();
  const picker = await openScreenPicker(page);
  const tile = (title: string) => picker.getByRole('button', { name: title });
  const seeColor = (title: string, wanted: string) =>
    eventually(
      () => colorOf(tile(title).locator('.screen-tile__picture')),
      (color) => color === wanted,
    );
  // Blinks more slowly than the other lamps, with three seconds for each color. At second 4 the
  // remainder of 6 is 4, which is at least 3, so the window is blue; at second 7 it is 1, so the
  // window is red again.
  const lamp = await openWindow(computer, 'Lamp', BLINKING.replace('mod(t,2),1', 'mod(t,6),3'));
  const notes = await openWindow(computer, 'Notes', 'color=blue:size=640x360:rate=1');
  for (const color of ['red', 'blue', 'red']) await seeColor('Lamp', color);
  await seeColor('Notes', 'blue');

  // Lamp is chosen before both windows close, and that makes the difference: the tile of Notes
  // goes away, while that of Lamp stays with a notice and sharing cannot be started.
  await tile('Lamp').click();
  lamp.close();
  notes.close();
  await tile('Notes').waitFor({ state: 'detached' });
  await tile('Lamp').getByText('No longer available').waitFor();
  expect(await picker.getByRole('button', { name: 'Start sharing' }).isDisabled()).toBe(true);

  await page.keyboard.press('Escape');
  await eventually(() => captureHelpers(computer).length === 0);
  // One empty list is not enough. A helper that is started late would show up within these two
  // seconds.
  await page.waitForTimeout(2000);
  expect(captureHelpers(computer)).toEqual([]);
});

test('a window behind the Studio keeps moving on the canvas, survives resizing and minimizing, and keeps its place when it closes', async ({
  enter,
}) => {
  const { page, computer } = await enter();
  const { run } = computer.display;
  const window = await openWindow(computer, 'Lamp', BLINKING);
  await shareWindow(page, 'Lamp');
  await seeItBlink(page);

  // Both numbers are odd, unlike 640 and 360, so this also covers sizes that picture formats with
  // halved color resolution cannot divide evenly.
  run('xdotool', 'windowsize', '--sync', window.id, '801', '451');
  await seeItBlink(page);
  await take(page);
  // The notice below speaks of the recording, so the window has to be on air and the recording has
  // to run before the window is minimized.
  await startRecording(page);
  run('xdotool', 'windowminimize', '--sync', window.id);
  const still = page.getByText('Your recording shows a still picture of “Lamp”');
  await still.waitFor();
  // Either color is right, depending on the moment of minimizing. What counts is that the last
  // picture stays on the canvas.
  expect(await colorOf(layers(page))).toMatch(/red|blue/);
  run('wmctrl', '-a', 'Lamp');
  await still.waitFor({ state: 'detached' });
  await seeItBlink(page);
  await recButton(page).click();

  window.close();
  await sourceRow(page, 'Screen Share 1').getByText('reconnect required').waitFor();
  await eventually(() => captureHelpers(computer).length === 0);
  // A new window with the same title is enough to bring the share back, without a click in the
  // Studio.
  await openWindow(computer, 'Lamp', BLINKING);
  await seeItBlink(page);
});

test('a window that was hidden comes back with its present picture', async ({ enter }) => {
  const { page, computer } = await enter();
  const lamp = await openLamp(computer);
  await page.getByRole('radio', { name: '1 Screen' }).click();
  await shareWindow(page, 'Lamp');
  const program = await watchProgram(page, { middle: [480, 270] });
  // One color must lead the other by more than 100. A pixel of (200, 0, 30) has a lead of 170 and
  // is red, while a gray of (90, 90, 90) has none and gives 'none'.
  const nameOf = ([red, , blue]: Color) => (red - blue > 100 && 'red') || (blue - red > 100 && 'blue') || 'none';
  // Gives back the names of the samples on the way and not just the last one, so that a test can
  // check what was on air in between.
  const until = async (wanted: string) =>
    (await program.until(({ middle }) => nameOf(middle) === wanted)).map(({ middle }) => nameOf(middle));
  lamp.shine('red');
  await until('red');
  const toggle = sourceRow(page, 'Screen Share 1').getByRole('button', { name: /^(Hide|Show) / });
  await toggle.click();
  await until('none');
  lamp.shine('blue');
  // Reads the middle pixel of the lamp's own window. Once that is blue while the share is still
  // hidden, a red picture in the program can only be an old one.
  const colorNow = () => {
    const pixel = ['-gravity', 'center', '-crop', '1x1+0+0', '-format', '%[pixel:p{0,0}]', 'info:'];
    return computer.display.run('convert', `x:${lamp.id}`, ...pixel);
  };
  await eventually(colorNow, (color) => /blue|\(0,0,2/.test(color), 30_000);
  await toggle.click();
  // Between the click and blue, the program may show nothing but the empty scene. A single red
  // sample would add a third name to the set and fail the test.
  expect(new Set(await until('blue'))).toEqual(new Set(['none', 'blue']));
});

test('a display is captured once, and only by the page that the operator chose it for', async ({ enter }) => {
  const { page, computer } = await enter();
  await shareScreen(page);
  await pickSource(page, 'Entire screen');
  await page.getByText('Screen already shared').waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  await eventually(() => captureHelpers(computer).length === 1);

  // Calls the desktop functions directly from the page: one source is prepared, then two requests
  // follow. The first uses up the preparation, so the second must be refused.
  const [granted, again] = await page.evaluate(async () => {
    const desktop = window.varnelo?.desktop;
    const [screen] = (await desktop?.listSourceNames?.()) ?? [];
    await desktop?.prepareCaptureSource?.({ sourceId: screen?.id ?? '', requestId: 'test', generation: 1 });
    const ask = () => desktop?.requestDisplayMedia?.({ audioRequested: false });
    return [await ask(), await ask()];
  });
  expect(again).toMatchObject({ ok: false });
  const address = granted?.ok ? granted.address : '';
  // Runs in the test's own process, where the origin can be set freely. A script in a browser page
  // cannot choose this header.
  const collect = (from: string, origin: string) => fetch(from, { headers: { origin } });
  const studio = new URL(page.url()).origin;
  // The wrong origin and the wrong address come first, because neither may use up the right
  // address. That one then works a single time: 200, and 403 when it is asked again.
  expect((await collect(address, 'https://example.com')).status).toBe(403);
  expect((await collect(`${address}x`, studio)).status).toBe(403);
  const pictures = await collect(address, studio);
  expect([pictures.status, (await collect(address, studio)).status]).toEqual([200, 403]);
  // The pictures are not read, so the answer is given up here instead of being left open.
  await pictures.body?.cancel();

  await deleteSource(page, 'Screen Share 1');
  await eventually(() => captureHelpers(computer).length === 0);
});

test('a shared display leaves out the Studio at its present position, not where a busy browser had it', async ({
  enter,
}) => {
  const { page, computer } = await enter();
  // The list stays in the page and grows with each report, while the handle lets the test read its
  // last entry at any time. Before the first report that entry is undefined, which is why the wait
  // below also checks that there is one.
  const places = await page.evaluateHandle(() => {
    const heard: string[] = [];
    window.varnelo?.app?.onMirroredScreens?.(({ geometry }) => {
      heard.push(`${geometry?.content.width} wide at ${geometry?.content.x}`);
    });
    return heard;
  });
  const place = () => places.evaluate((heard) => heard.at(-1));
  const whole = '1920 wide at 0';
  const maximize = (change: 'add' | 'remove') =>
    computer.display.run('wmctrl', '-r', 'VarNelo', '-b', `${change},maximized_vert,maximized_horz`);
  await shareScreen(page);
  for (let round = 0; round < 3; round += 1) {
    maximize('remove');
    await eventually(place, (told) => told && told !== whole);
    // Later changes would make the host check again.
    await sleep(1500);
    // The window grows while the browser is stopped, so the browser still has the old position
    // when it continues. The last report must nevertheless become the full width, starting at 0.
    computer.signal(BROWSER, 'SIGSTOP');
    maximize('add');
    await sleep(500);
    computer.signal(BROWSER, 'SIGCONT');
    await eventually(place, (told) => told === whole);
  }
});

test('a window and its duplicate are back in their places after a restart, and after a helper has died', async ({
  enter,
}) => {
  const { studio, page, computer } = await enter();
  await openWindow(computer, 'Lamp', BLINKING);
  await shareScreen(page);
  await shareWindow(page, 'Lamp');
  await chooseForSource(page, 'Screen Share 2', 'Duplicate');
  const arrangement = async (shown: Page) => ({
    names: await sourceNames(shown),
    boxes: await Promise.all((await layers(shown).all()).map((layer) => layer.boundingBox())),
  });
  // The display, the window and its duplicate make three layers. Without this wait, an incomplete
  // arrangement could be taken as the one to compare with.
  await layers(page).nth(2).waitFor();
  const before = await arrangement(page);
  studio.host.kill('SIGTERM');
  await studio.ended;
  await eventually(() => captureHelpers(computer).length === 0);

  const again = await computer.start().page();
  await seeItBlink(again, 2);
  expect(await arrangement(again)).toEqual(before);
  // Two helpers serve three layers, because the duplicate uses the capture of its original.
  const helpers = await eventually(
    () => captureHelpers(computer),
    ({ length }) => length === 2,
  );

  for (const id of helpers) process.kill(id, 'SIGKILL');
  // The killed ids are left out, since the list could still contain them and reach two without any
  // new helper.
  await eventually(() => captureHelpers(computer).filter((id) => !helpers.includes(id)).length === 2);
  await seeItBlink(again, 2);
  expect(await arrangement(again)).toEqual(before);
});

test('the black bars of a shared window are removed automatically, but its empty parts stay', async ({ enter }) => {
  const { page, computer } = await enter();
  // Both windows show a red band on black, 360 high. In Film the band leaves 36 above and 36
  // below, so the crop is 288 / 360 = 0.8. In Notes it starts at the top and is 200 high, so the
  // black lies on one side only and has to stay.
  const black = 'color=black:size=640x360:rate=10,drawbox=color=red:thickness=fill';
  await openWindow(computer, 'Film', `${black}:y=36:h=288`);
  await openWindow(computer, 'Notes', `${black}:y=0:h=200`);
  await shareWindow(page, 'Notes');
  await shareWindow(page, 'Film');
  const crops = async () =>
    (await savedProduction<{ screenShares?: { crop?: { h: number } }[] }>(page)).screenShares?.map(
      ({ crop }) => crop?.h,
    );
  // The entries follow the order of sharing, so index 1 is Film and index 0 is Notes. A missing
  // crop counts as 0 here, which keeps the wait going.
  await eventually(crops, (heights) => Math.abs((heights?.[1] ?? 0) - 0.8) < 0.02);
  await page.waitForTimeout(3000);
  // Here a missing crop counts as 1, the full height. The pause before gives an unwanted crop the
  // time to appear.
  expect((await crops())?.[0] ?? 1).toBe(1);
});
