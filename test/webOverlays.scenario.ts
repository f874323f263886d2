/*
 * Runs a whole Studio against a small local page server and follows web overlays from being added
 * to being deleted. The server has to exist before the Studio is entered, because the browser
 * switches come from it. Evidence comes from two sides: the pages report through tell, which fills
 * web.told, and watchProgram samples the colour of the program at a point. An edit reaches viewers
 * with a take, so the scenarios edit, take, and then wait for a colour.
 */
import { readdirSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { placeOf } from './harness/canvas';
import { test } from './harness/enter';
import { runtimeOf, showPatches, take, watchProgram } from './harness/program';
import { chooseForSource, chooseSourceKind, deleteSource, sourceNames, sourceRow } from './harness/sources';
import { type Computer, eventually } from './harness/studio';
import { serveWebPages } from './harness/webPages';

/**
 * The numbers are left, top, width and height in page pixels. The level box [200, 400, 800, 40]
 * spans 200 to 1000 across and 400 to 440 down, which is why the drag below starts at (600, 420),
 * its middle.
 */
const box = (id: string, [x, y, w, h]: [number, number, number, number], more = '') =>
  `<style>#${id} { position: absolute; left: ${x}px; top: ${y}px; width: ${w}px; height: ${h}px; ${more} }</style>`;

/** Red all over, and half transparent. */
const VEIL = `${box('veil', [0, 0, 1920, 1080], 'background: rgba(255, 0, 0, .5)')}<div id="veil"></div>
  <script>tell('began')</script>`;

/**
 * Returns once the dialog is gone, which does not say that the page has been painted. Callers wait
 * for a colour or for a report in web.told.
 */
const addOverlay = async (page: Page, address: string) => {
  await chooseSourceKind(page, 'Web overlay');
  await page.getByRole('button', { name: 'New web overlay' }).click();
  await page.getByLabel('Page address').fill(address);
  await page.getByRole('button', { name: 'Add overlay' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached', timeout: 30_000 });
};

/** Everything that belongs to the overlays' browser, including its files. */
const leftovers = (computer: Computer): string[] => [
  ...computer.processes().flatMap(({ command }) => (/webPages|web-pages/.test(command) ? [command] : [])),
  ...readdirSync(computer.home).filter((name) => name.startsWith('varnelo-web-pages')),
];

test('a page is added by its address, and answers mouse and keys as in a browser', async ({ enter }) => {
  // The text field reports each change and each key, the range only its value on release. The tall
  // block lets the page scroll. The script sets onscroll before it tells 'began', so whoever waits
  // for that word finds the listener in place.
  const form = `${box('name', [200, 100, 800, 100])}${box('level', [200, 400, 800, 40], 'margin: 0')}
    <input id="name" oninput="tell('name ' + value)" onkeydown="tell(event.key)">
    <input id="level" type="range" onchange="tell('level ' + value)">
    <div style="height: 3000px"></div><script>onscroll = () => tell('scrolled'); tell('began')</script>`;
  const web = await serveWebPages({ '/form': form });
  const { page, computer } = await enter({ browserSwitches: web.browserSwitches });

  await chooseSourceKind(page, 'Web overlay');
  await page.getByRole('button', { name: 'New web overlay' }).click();
  const address = page.getByLabel('Page address');
  await address.fill(web.address('/form').replace('https', 'http'));
  await address.press('Enter');
  await page.getByRole('alert').getByText('Web Overlay requires https.').waitFor();
  await address.fill(web.address('/form'));
  await address.press('Enter');
  await eventually(
    () => sourceNames(page),
    ([name]) => name === 'Web Overlay 1',
    30_000,
  );

  await eventually(() => web.told.includes('began'));
  await chooseForSource(page, 'Web Overlay 1', 'Interact');
  const stage = page.getByRole('application', { name: 'Web Overlay 1' });
  const { x, y, width } = await placeOf(stage);
  // Both axes use the scale of the width. On a stage 960 wide at (100, 50), the page's point (600,
  // 150) becomes (400, 125).
  const pageToStage = (left: number, top: number) => [x + (left * width) / 1920, y + (top * width) / 1920] as const;
  await page.mouse.click(...pageToStage(600, 150));
  // Beside the page, which keeps the keys.
  await page.getByText('Vero keeps running while this is open.').click();
  await page.keyboard.type('Ann');
  // Outside of the page, these two would remove the source and undo the last change.
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Control+z');
  // A key that may belong to the show, but is not chosen for it, and one that is.
  await page.keyboard.press('F2');
  await page.keyboard.press('Control+Alt+m');
  // The drag leaves the stage on the right and lets go there. 'level 100', the end of the range,
  // appears only if the page still gets the moves and the release from outside; a drag lost at the
  // edge would stop short.
  await page.mouse.move(...pageToStage(600, 420));
  await page.mouse.down();
  await page.mouse.move(...pageToStage(700, 420));
  await page.mouse.move(x + width + 30, y - 30);
  await page.mouse.up();
  await page.mouse.move(...pageToStage(600, 800));
  await page.mouse.wheel(0, 200);
  await eventually(
    () => web.told,
    (told) => ['name Ann', 'name An', 'F2', 'level 100', 'scrolled'].every((each) => told.includes(each)),
  );
  // This can only be checked late: the reports of later input have arrived by now, so an 'm'
  // passed on to the page would be here too.
  expect(web.told).not.toContain('m');
  expect(await sourceNames(page)).toEqual(['Web Overlay 1']);
  await page.keyboard.press('Escape');
  await stage.waitFor({ state: 'detached' });

  // On the canvas, an interactive page gets the mouse alone: the keys belong to the Studio.
  await (await runtimeOf(page)).evaluate(({ store, actions }) =>
    actions.updateWebSourceSettings(store.getState().webSources[0]?.id ?? '', { interactive: true }),
  );
  await sourceRow(page, 'Web Overlay 1').locator('.row__name').click();
  await page.getByRole('application', { name: 'Web Overlay 1 web overlay' }).click();
  await page.keyboard.press('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete', exact: true }).click();
  // Deleting the only overlay must end its browser, which takes a while, so processes and files
  // are polled until neither is left.
  await eventually(
    () => leftovers(computer),
    ({ length }) => length === 0,
    20_000,
  );
  await chooseSourceKind(page, 'Web overlay');
  // The address outlives its source: the deleted overlay is still offered, and choosing it fills
  // in the full https address.
  await page.getByRole('button', { name: /^Web Overlay 1 localhost/ }).click();
  await expect(page.getByLabel('Page address').inputValue()).resolves.toBe(web.address('/form'));
});

test('a page keeps running while the Studio is reloaded, and leaves Vero only with a TAKE', async ({ enter }) => {
  const web = await serveWebPages({ '/veil': VEIL });
  const { page } = await enter({ browserSwitches: web.browserSwitches });
  await showPatches(page, ['white', 0, 0, 960, 540]);
  await addOverlay(page, web.address('/veil'));
  await take(page);
  const before = await watchProgram(page, { middle: [480, 270] });
  // Half transparent red over white gives about (255, 128, 128). Bare white would have green at
  // 255 and opaque red at 0, so a green between 100 and 150 shows both layers.
  await before.until(({ middle: [, green] }) => green > 100 && green < 150);

  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  await page.locator('.cover').waitFor({ state: 'detached' });
  await take(page);
  const after = await watchProgram(page, { middle: [480, 270] });
  await after.until(({ middle: [, green] }) => green > 100 && green < 150);
  await deleteSource(page, 'Web Overlay 1');
  const at = await page.evaluate(() => performance.now());
  // Collects frames until 700 ms after the deletion. Green above 150 in one of them would mean
  // that the veil left the viewers' picture before the take.
  const edited = await after.until(({ atMs }) => atMs > at + 700);
  expect(edited.filter(({ middle: [, green] }) => green > 150)).toEqual([]);
  await take(page);
  await after.until(({ middle: [, green] }) => green > 200);
  // One 'began' for the whole scenario: the page was not loaded again when the Studio was.
  expect(web.told).toEqual(['began']);
});

test('a page whose server is down does not delay the TAKE of its scene', async ({ enter }) => {
  const web = await serveWebPages({ '/veil': VEIL });
  const { page, computer } = await enter({ browserSwitches: web.browserSwitches });
  await showPatches(page, ['white', 0, 0, 960, 540]);
  await addOverlay(page, web.address('/veil'));
  await take(page);
  const program = await watchProgram(page, { middle: [480, 270] });
  await program.until(({ middle: [red, green] }) => red > 200 && green < 150);
  await page.getByRole('button', { name: 'Add scene' }).first().click();
  await showPatches(page, ['blue', 0, 0, 960, 540]);
  await take(page);
  await program.until(({ middle: [red, , blue] }) => red < 50 && blue > 200);

  web.stop();
  const browsers = computer.processes().filter(({ command }) => /^\S*chromium .*--headless/.test(command));
  // Chromium starts its child processes with a --type switch, so the command without one is the
  // main process, and killing it takes the whole browser down.
  const [browser] = browsers.filter(({ command }) => !command.includes('--type='));
  if (!browser) throw new Error('No browser shows the overlay.');
  process.kill(browser.id, 'SIGKILL');
  await page.waitForTimeout(3000);
  const runtime = await runtimeOf(page);
  const at = await runtime.evaluate(async ({ store, actions }) => {
    actions.setActiveScene(store.getState().scenes[0]?.id ?? '');
    await new Promise((later) => setTimeout(later, 500));
    actions.takeProgram('cut');
    return performance.now();
  });
  // Blue has no red in it, while white has 255 with or without the veil. The scene therefore
  // counts as shown even if the overlay is missing, and only the delay is judged.
  const frames = await program.until(({ middle: [red] }) => red > 200);
  expect((frames.at(-1)?.atMs ?? 0) - at).toBeLessThan(1500);
});

test('viewers see neither a server failure nor a browser crash', async ({ enter }) => {
  const web = await serveWebPages({ '/veil': VEIL });
  const { page, computer } = await enter({ browserSwitches: web.browserSwitches });
  await addOverlay(page, web.address('/veil'));
  await take(page);
  const program = await watchProgram(page, { middle: [480, 270] });
  await program.until(({ middle: [red, green] }) => red > 100 && green < 50);
  const row = sourceRow(page, 'Web Overlay 1');

  web.stop();
  await chooseForSource(page, 'Web Overlay 1', 'Refresh');
  await row.getByText('the server is down').waitFor();
  await web.start();
  await chooseForSource(page, 'Web Overlay 1', 'Refresh');
  await row.getByText('Web overlay', { exact: true }).waitFor();
  // The refresh against the stopped server added nothing: one report is from the first load, one
  // from the refresh after the restart.
  expect(web.told).toEqual(['began', 'began']);

  computer.signal(/^(?!.* --type=).* --headless/);
  // A third report means that the page was loaded again after the crash. Half a second more is
  // watched, so that the change to the new picture is covered as well.
  await eventually(() => web.told.length === 3);
  const at = await page.evaluate(() => performance.now());
  const frames = await program.until(({ atMs }) => atMs > at + 500);
  expect(frames.filter(({ middle: [red, green] }) => red < 100 || green > 50)).toEqual([]);
});

test('a page that reloads with its scene comes on Vero with its first picture: neither the old one nor a hole', async ({
  enter,
}) => {
  // Blue at first, and soon red.
  const timer = `${box('timer', [0, 0, 1920, 1080], 'background: rgb(0, 0, 255)')}<div id="timer"></div>
    <script>tell('began'); setTimeout(() => { timer.style.background = 'rgb(255, 0, 0)' }, 1500)</script>`;
  const web = await serveWebPages({ '/timer': timer });
  const { page } = await enter({ browserSwitches: web.browserSwitches });
  await showPatches(page, ['white', 0, 0, 960, 540]);
  await take(page);
  const program = await watchProgram(page, { middle: [480, 270] });
  await program.until(({ middle: [red, green] }) => red > 200 && green > 200);
  await page.getByRole('button', { name: 'Add scene' }).first().click();
  await showPatches(page, ['lime', 0, 0, 960, 540]);
  await addOverlay(page, web.address('/timer'));
  await (await runtimeOf(page)).evaluate(async ({ store, actions }) => {
    const { id = '' } = store.getState().webSources[0] ?? {};
    await actions.updateWebSourceSettings(id, { reloadOnSceneActivation: true });
  });
  // Longer than the 1500 ms after which the page turns red. Shown without its reload, it would
  // appear red at once, and the sequence below would lack blue.
  await page.waitForTimeout(2500);
  expect(web.told).toEqual(['began']);
  const at = await page.evaluate(() => performance.now());
  await take(page);
  const frames = await program.until(({ middle: [red, green] }) => red > 200 && green < 50);
  // Each channel becomes 1 above 128, so white is '111', blue '001' and red '100'. The lime patch
  // of this scene would show as '010' in a frame without the overlay.
  const colors = frames.flatMap(({ atMs, middle }) =>
    atMs > at ? middle.map((part) => (part > 128 ? 1 : 0)).join('') : [],
  );
  // Drops repeats: '111', '111', '001', '001', '100' becomes three entries. The first is kept
  // because nothing precedes it.
  expect(colors.filter((color, index) => color !== colors[index - 1])).toEqual(['111', '001', '100']);
  expect(web.told).toEqual(['began', 'began']);
});
