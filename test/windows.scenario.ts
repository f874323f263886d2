/*
 * Checks the Studio's extra windows from two sides at once: through Playwright pages, which act as
 * the operator, and through the desktop, where `wmctrl`, `xdotool` and `xrandr` move, close or
 * minimise windows and displays are unplugged. A test starts with `enter` or `startSignedIn`,
 * opens windows by `openStudioWindow` or by the Studio's own buttons, disturbs them, then compares
 * titles and geometry from `computer.windows()` with what the page or its store says. Windows and
 * displays change some time after a command, so results are polled with `eventually` or
 * `expect.poll`. A step that relies on an earlier change must wait for it first.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from './harness/onTwoDisplays';
import { runtimeOf, showPatches, take } from './harness/program';
import { colorOf, shareWindow } from './harness/screens';
import { signOut, startSignedIn } from './harness/signedIn';
import { type Computer, eventually, PAGES } from './harness/studio';
import { openStudioWindow, studioWindow } from './harness/windows';

/**
 * The second display begins where the first ends: a window with x 1920 and width 1920 covers it
 * from edge to edge. Height is not compared.
 */
const SECOND = { x: 1920, width: 1920 };
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Gives undefined while no window has exactly this title, which the tests also use as the sign
 * that it is closed. Of several windows with one title it sees just the first.
 */
const shown = (computer: Computer, title: string) => computer.windows().find((window) => window.title === title);
const VERO = 'VarNelo Vero Monitor';
const MAIN = 'VarNelo Vero Desktop';

test('changes in a window reach the main one, even if the window closes during a drag', async ({ enter }) => {
  const { page, computer } = await enter({ hasTwoDisplays: true });
  const mixer = await openStudioWindow(page, 'audio-mixer');
  await mixer.getByRole('button', { name: 'Mute Master' }).click();
  // This button gets the name 'Unmute Master' only once the change from the mixer has arrived, so
  // the click is also the wait for it. The next line checks the way back.
  await page.getByRole('button', { name: 'Unmute Master' }).click();
  await mixer.getByRole('button', { name: 'Mute Master' }).waitFor();
  // Locators search the page anew at each use, so `here` can be polled later for values that were
  // set in the other window.
  const [here, there] = [page, mixer].map((each) => each.getByRole('slider', { name: 'Master gain' }));
  await there?.fill('40');
  await expect.poll(() => here?.inputValue()).toBe('40');
  expect(await (await runtimeOf(page)).evaluate(({ store }) => store.getState().channels.Master?.gain)).toBe(40);

  // Both windows must share one storage, which needs the same origin and the same browser profile.
  // What one writes, the other can read at once.
  await mixer.evaluate(() => localStorage.setItem('varnelo-of-this-test', 'chosen in the window'));
  expect(await page.evaluate(() => localStorage.getItem('varnelo-of-this-test'))).toBe('chosen in the window');

  // A dialog that such a window opens appears in the main one.
  await mixer.getByRole('button', { name: 'Routing', exact: true }).click();
  await page.getByRole('dialog', { name: 'Routing' }).getByRole('button', { name: 'Close routing' }).click();

  // Closed during a drag, and while a name is being typed.
  const cap = await there?.boundingBox();
  if (!cap) throw new Error('The mixer has no fader.');
  await mixer.mouse.move(cap.x + cap.width / 2, cap.y + cap.height / 2);
  await mixer.mouse.down();
  // The pointer stops 4 pixels above the lower edge of the fader and the button is never released,
  // so the drag is still open when the window closes.
  await mixer.mouse.move(cap.x + cap.width / 2, cap.y + cap.height - 4);
  const held = await there?.inputValue();
  // If the drag had left the fader at 40, the comparison after the closing would pass without
  // proving that the last value was handed over.
  expect(held).not.toBe('40');
  computer.display.run('wmctrl', '-c', 'VarNelo Audio Mixer');
  await expect.poll(() => here?.inputValue()).toBe(held);

  const scenes = await openStudioWindow(page, 'scenes');
  await button(scenes, 'Manage Main').click();
  await scenes.getByRole('menuitem', { name: 'Rename' }).click();
  // The name is filled in but not confirmed with Enter. Closing the window has to save it, or
  // 'Opening' never reaches the rundown of the main window.
  await scenes.getByRole('textbox', { name: 'Scene name' }).fill('Opening');
  computer.display.run('wmctrl', '-c', 'VarNelo Scenes');
  await page.getByRole('list', { name: 'Rundown' }).getByText('Opening').waitFor();

  const guestRoom = await openStudioWindow(page, 'guest-room');
  await guestRoom.getByRole('button', { name: 'Create invite' }).click();
  await page.getByRole('dialog', { name: 'Invite a guest' }).waitFor();
});

test('Vero fills the second display, and returns there after the display was unplugged', async ({
  computer,
  display,
}) => {
  const { page } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  const displays = () => runtime.evaluate(({ studioWindows }) => studioWindows.registry.getState().displays);
  const second = (await displays())[1]?.id ?? '';
  const fillsSecond = () =>
    eventually(
      () => shown(computer, VERO),
      (window) => window?.x === SECOND.x && window.width === SECOND.width,
    );
  // The watch starts before the window opens and is read after the picture is there, so a bright
  // flash in between would count too.
  const brightest = display.watchBrightness();
  const monitor = await openStudioWindow(page, 'program', { displayId: second, mode: 'fullscreen' });
  await fillsSecond();
  await monitor.getByRole('img', { name: 'Vero output' }).waitFor();
  expect(await brightest()).toBeLessThan(60);
  // The main window gets the focus on purpose: the later check can then show that moving the
  // monitor to the other display does not take it away.
  await page.bringToFront();
  await eventually(computer.activeWindow, (title) => title === MAIN);

  display.unplug();
  // Both limits are needed: a width below 1000 shows that it no longer fills a display, and an x
  // below 1000 that it stands on the first one. While there is no such window the wait goes on.
  const rescued = await eventually(
    () => shown(computer, VERO),
    (window) => window && window.width < 1000 && window.x < 1000,
  );
  expect(computer.activeWindow()).toBe(MAIN);
  await monitor.getByText('A display was disconnected. This window was moved to the primary display.').waitFor();
  display.plugIn();
  await fillsSecond();

  computer.display.run('xdotool', 'search', '--name', VERO, 'windowminimize');
  display.unplug();
  // The Studio must have noticed the loss before the display returns. Without this wait,
  // unplugging and plugging in could pass as no change at all.
  await eventually(displays, ({ length }) => length === 1);
  display.plugIn();
  await eventually(displays, ({ length }) => length === 2);
  // No display or mode is given this time, and the window was minimised before: it still has to
  // come back full on the second display.
  await openStudioWindow(page, 'program');
  await fillsSecond();

  await monitor.getByRole('button', { name: 'Full' }).waitFor({ state: 'hidden' });
  // Escape ends the full size but not the stay on this display: x remains at 1920 or more, and the
  // width is the same as after the rescue.
  await monitor.keyboard.press('Escape');
  const left = await eventually(
    () => shown(computer, VERO),
    (window) => window && window.width < 1000,
  );
  expect(left.x).toBeGreaterThanOrEqual(SECOND.x);
  expect(left.width).toBe(rescued.width);

  // If somebody has moved it while its display was off, it stays there.
  const place = () => shown(computer, VERO)?.x ?? SECOND.x;
  display.unplug();
  // A missing window counts as x 1920 in `place`, so this waits for a window that really stands on
  // the first display.
  await eventually(() => place() < 1000);
  // The numbers are gravity, x, y, width and height, and -1 keeps a size as it is. The window goes
  // to about x 60, which the limit of 100 below accepts.
  computer.display.run('wmctrl', '-r', VERO, '-e', '0,60,400,-1,-1');
  await eventually(() => place() < 100);
  await monitor.getByText('A display was disconnected.').waitFor({ state: 'hidden' });
  display.plugIn();
  await eventually(displays, ({ length }) => length === 2);
  // There is no event to wait for when something must not happen. The pause gives the window time
  // to jump back, which would make the next check fail.
  await page.waitForTimeout(1500);
  expect(place()).toBeLessThan(100);

  const primary = async () => (await displays()).filter((each) => each.primary).map(({ id }) => id);
  expect(await primary()).toEqual(['DUMMY0']);
  display.run('xrandr', '--output', 'DUMMY1', '--primary');
  await expect.poll(primary).toEqual(['DUMMY1']);
});

test('a shared display keeps its place while it is switched off, and is back by itself', async ({
  computer,
  display,
}) => {
  const { page } = await startSignedIn(computer);
  await shareWindow(page, 'Screen DUMMY1');
  const runtime = await runtimeOf(page);
  // An entry without `unresolved` is read as false, so the pairs can be compared whole: [id,
  // false] before, [id, true] while unplugged, then [id, false] again. The equal id shows that it
  // is the same share.
  const shares = () =>
    runtime.evaluate(({ store }) =>
      store.getState().screenShares.map(({ id, unresolved = false }) => [id, unresolved]),
    );
  const [share] = await shares();
  expect(share?.[1]).toBe(false);
  display.unplug();
  await expect.poll(shares).toEqual([[share?.[0], true]]);
  display.plugIn();
  await expect.poll(shares, { timeout: 15_000 }).toEqual([share]);
});

test('windows return to their places when the page was killed, and go when the operator signs out', async ({
  enter,
}) => {
  const { page, studio, computer } = await enter({ hasTwoDisplays: true });
  const titles = ['VarNelo Audio Mixer', 'VarNelo Scenes', 'VarNelo Sources'];
  for (const surface of ['audio-mixer', 'scenes', 'sources'] as const) await openStudioWindow(page, surface);
  computer.display.run('wmctrl', '-r', 'VarNelo Scenes', '-e', '0,2000,100,600,500');
  // `before` is taken only after the window manager has carried out the move. Otherwise it would
  // hold the old place and the comparison after the restart would mean nothing.
  await eventually(() => shown(computer, 'VarNelo Scenes')?.width === 600);
  const places = () => titles.map((title) => shown(computer, title));
  const before = places();

  computer.signal(PAGES);
  // The handles of the killed page are of no more use, so everything below is looked up from the
  // new one.
  const again = await studio.page();
  await button(again, 'Account menu').waitFor();
  // The window is looked up at each call, and `count` answers at once instead of waiting. A call
  // that fails while the pages are being replaced counts as 0, and the polling goes on.
  const rundown = async () => (await studioWindow(again, 'scenes')).getByRole('list', { name: 'Rundown' }).count();
  // The window that has lost the Studio stays until the new one is drawn.
  await eventually(() => rundown().catch(() => 0));
  const scenes = await studioWindow(again, 'scenes');
  // A window that merely looks right could still be cut off from the new page. The scene added
  // here has to appear in the main window.
  await button(scenes, 'Add scene').first().click();
  await again.getByRole('list', { name: 'Rundown' }).getByText('Scene', { exact: true }).waitFor();
  expect(places()).toEqual(before);

  await signOut(again);
  await eventually(() => places().every((place) => place === undefined));
});

test('a window’s question appears in front, in the main window, and the operator’s shortcuts work in both', async ({
  enter,
}) => {
  const { page, computer } = await enter({ hasTwoDisplays: true });
  await page.evaluate(() =>
    localStorage.setItem('varnelo.studio.hotkeys.v2', JSON.stringify({ 'next-scene': 'Alt+Shift+N' })),
  );
  await button(page, 'Add scene').first().click();
  const scenes = await openStudioWindow(page, 'scenes');
  await scenes.getByRole('list', { name: 'Rundown' }).getByText('Main', { exact: true }).click();
  // With Main chosen, the next scene is the one just added, which is called 'Scene'. The keys are
  // pressed in the extra window, the result is read in the main one.
  await scenes.keyboard.press('Alt+Shift+N');
  await expect.poll(() => button(page, 'Select production scene').innerText()).toBe('Scene');

  // Minimised first, so that the main window can be the active one later only if the question has
  // raised it.
  computer.display.run('xdotool', 'search', '--name', MAIN, 'windowminimize');
  await button(scenes, 'Manage Main').click();
  await scenes.getByRole('menuitem', { name: 'Delete' }).click();
  await page.getByRole('alertdialog', { name: 'Delete scene?' }).waitFor();
  await eventually(computer.activeWindow, (title) => title === MAIN);
  expect(await scenes.getByRole('alertdialog').count()).toBe(0);
});

test('a floating panel is back in the dock when its window is closed by hand', async ({ enter }) => {
  const { page, computer } = await enter({ hasTwoDisplays: true });
  const title = 'VarNelo Vero Destinations';
  // `isVisible` answers at once and does not wait, so it is polled below, both for the panel
  // leaving the dock and for its return.
  const isDocked = () => page.locator('.dock').getByText('Stream Title').isVisible();
  await button(page, 'Open Destinations in an external window').click();
  await eventually(() => shown(computer, title));
  await eventually(async () => !(await isDocked()));
  computer.display.run('wmctrl', '-c', title);
  await eventually(isDocked);
});

test('the manager opens a window in the chosen place, and brings it to the front the second time', async ({
  computer,
}) => {
  const { page } = await startSignedIn(computer);
  const title = 'VarNelo Output';
  await button(page, 'Account menu').click();
  await page.getByRole('menuitem', { name: 'Monitors & windows' }).click();
  const manager = page.getByRole('dialog', { name: 'Monitors & detached panels' });
  await manager.getByRole('button', { name: /^Output/ }).click();
  await manager.getByLabel('Display').selectOption('DUMMY1');
  const open = manager.getByRole('button', { name: 'Open Output' });
  await open.click();
  await manager.getByText('Production window opened.').waitFor();
  expect(await eventually(() => shown(computer, title))).toMatchObject({ width: 620, height: 620 });
  expect(shown(computer, title)?.x).toBeGreaterThan(SECOND.x);

  // With the main window in front again, the second click must really change the active window.
  // Had the other kept the focus, the check would pass without any effect.
  await page.bringToFront();
  await open.click();
  await manager.getByText('The existing window was focused.').waitFor();
  await eventually(computer.activeWindow, (name) => name === title);
  await manager.getByRole('button', { name: `Close ${title}` }).click();
  await manager.getByText('Your extra screens are ready').waitFor();
});

test('the Preview monitor in a window shows the next picture, not the one on air', async ({ enter }) => {
  const { page } = await enter({ hasTwoDisplays: true });
  await showPatches(page, ['#ff0000', 0, 0, 960, 540]);
  // Red goes on air here. The blue picture that follows stays in the preview, so the two monitors
  // must show different colours.
  await take(page);
  await showPatches(page, ['#0000ff', 0, 0, 960, 540]);
  // Opens the window once and returns a function that only reads the colour, so polling does not
  // open it again and again.
  const colorIn = async (surface: 'preview' | 'program', name: string) => {
    const picture = (await openStudioWindow(page, surface)).getByRole('img', { name });
    return () => colorOf(picture);
  };
  await eventually(await colorIn('preview', 'Preview output'), (color) => color === 'blue');
  await eventually(await colorIn('program', 'Vero output'), (color) => color === 'red');
});

test('a right-click on Vero sends it to a display, and to as many windows as wanted', async ({ computer }) => {
  const { page } = await startSignedIn(computer);
  const project = async (to: string) => {
    await page.getByRole('img', { name: 'Vero output' }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Open Vero Projector' }).hover();
    await page.getByRole('menuitem', { name: to }).click();
  };
  // All projectors have the same title, so they are filtered and counted: one on the display and
  // two new windows make three.
  const places = () => computer.windows().filter(({ title }) => title === VERO);
  await project('DUMMY1: 1920x1080 @ 1920,0');
  await eventually(places, ([projector]) => projector?.x === SECOND.x && projector.width === SECOND.width);
  await project('New window');
  await project('New window');
  await eventually(places, ({ length }) => length === 3);
  // Projectors do not count as the Vero Monitor window, so its button stays unpressed with three
  // of them open.
  expect(await page.getByRole('button', { name: 'Vero Monitor' }).getAttribute('aria-pressed')).toBe('false');
});
