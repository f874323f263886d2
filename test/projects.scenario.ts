/*
 * Runs two end-to-end scenarios through the Studio's own buttons and keys, one for undo and
 * presets, one for moving a project between computers. The small helpers drive the projects dialog
 * and read back what the canvas shows. Both scenarios work by comparison: source names or layer
 * positions are noted at one moment and must be the same after an undo, a load or a move. The
 * second scenario needs its order, because it copies the folder, loads from it, deletes it and
 * only then restarts.
 */
import { cpSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { addCamera, controlCameras, expectMoving, fakeCameras, pickCamera } from './harness/cameras';
import { drag } from './harness/canvas';
import { startDisplay } from './harness/display';
import { test } from './harness/enter';
import { startRecording } from './harness/recording';
import { signIn, startSignedIn } from './harness/signedIn';
import { addPicture, addText, paintPicture, sourceNames, sourceRow } from './harness/sources';
import { prepareComputer } from './harness/studio';

/**
 * The match is exact because Playwright otherwise accepts part of a name: "Save" would also find
 * "Save preset", and a click on two matches fails.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** Sources has a key of the same name. */
const reconnect = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name: `Reconnect ${name}` });

const openProjects = async (page: Page) => {
  await press(page, 'Account menu');
  await page.getByRole('menuitem', { name: 'Projects' }).click();
};

/**
 * Asks the page itself for the folder. A missing API at any level, or a listing that is not ok,
 * ends in the fallback instead of an exception.
 */
const projectsFolder = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const listed = await window.varnelo?.projects?.list?.();
    return listed?.ok ? listed.root : '';
  });

/** Every layer of Preview with its place, and whether its picture has loaded. */
const canvasOf = (page: Page) =>
  page.locator('[data-layer]').evaluateAll((layers) =>
    layers.map((layer) => {
      // Positions are rounded, so 10.4 and 10.3 both count as 10 and fractions of a pixel seldom
      // matter. An image that has not loaded has a naturalWidth of 0, so two canvases are equal
      // only if their pictures have loaded alike.
      const { x, y, width, height } = layer.getBoundingClientRect();
      const pictures = [...layer.querySelectorAll('img')].map(({ naturalWidth }) => naturalWidth);
      return [layer.getAttribute('data-layer'), ...[x, y, width, height].map(Math.round), ...pictures];
    }),
  );

/**
 * The count must match exactly: a surplus picture keeps this waiting just as a missing one does.
 */
const waitForPictures = (page: Page, count: number) =>
  page.waitForFunction(
    (wanted) =>
      [...document.querySelectorAll<HTMLImageElement>('[data-layer] img')].filter((image) => image.naturalWidth > 0)
        .length === wanted,
    count,
  );

/**
 * Leaves the dialog open on the new project, which is where savePreset expects to find its button.
 */
const createProject = async (page: Page, name: string) => {
  await openProjects(page);
  await press(page, 'New project');
  await page.getByLabel('Project name').fill(name);
  await press(page, 'Create project');
};
const savePreset = async (page: Page, name: string) => {
  await press(page, 'Save preset');
  await page.getByLabel('Preset name').fill(name);
  await press(page, 'Save');
};

test('a scene is taken back press by press on air, and its preset fills the next scene during a recording', async ({
  enter,
}) => {
  const { page } = await enter(fakeCameras(2));
  const screens = (name: string) => page.getByRole('radio', { name });
  const eye = (name: string) => page.getByRole('button', { name, exact: true });
  const undoOnce = async () => {
    // A faster change would belong to the same step.
    await page.waitForTimeout(500);
    await page.keyboard.press('Control+z');
  };
  await screens('1 Screen').click();
  await addCamera(page);
  // These pauses keep each addition a step of its own, so that three undos below take back three
  // additions.
  await page.waitForTimeout(500);
  await addText(page, 'Tonight', 'Title');
  await page.waitForTimeout(500);
  await addCamera(page, 1);
  await undoOnce();
  // The eye now offers "Show", so undo has taken the camera off the canvas but kept it in the
  // list. The text, in contrast, leaves the list altogether at the next undo.
  await eye('Show Camera 2').waitFor();
  expect(await sourceNames(page)).toEqual(['Camera 2', 'Title', 'Camera 1']);
  await undoOnce();
  await sourceRow(page, 'Title').waitFor({ state: 'detached' });
  await eye('Hide Camera 1').waitFor();
  await undoOnce();
  await eye('Show Camera 1').waitFor();
  // Redo needs no pauses: three quick presses still bring back three steps.
  for (const _step of [1, 2, 3]) await page.keyboard.press('Control+Shift+z');
  await eye('Hide Camera 2').waitFor();

  const upright = page.getByRole('radio', { name: '9:16' });
  await upright.click();
  const before = await canvasOf(page);
  await undoOnce();
  // Nothing should change here, so there is no event to wait for. The pause gives an unwanted
  // change time to appear before the comparison.
  await page.waitForTimeout(500);
  expect(await canvasOf(page)).toEqual(before);

  await createProject(page, 'Show');
  await savePreset(page, 'News');
  await page.getByText(/^Saved "News"/).waitFor();
  await press(page, 'Close projects');
  // The preset was saved with 1 Screen and 9:16. Both are changed now, so that the last check can
  // tell whether loading touched them.
  await page.getByRole('radio', { name: '16:9' }).click();
  await screens('2 Screens').click();
  await startRecording(page);
  for (const scene of ['Scene', 'Scene 2']) {
    await page.getByRole('button', { name: 'Add scene' }).first().click();
    // Waiting for each name makes sure that the first scene exists before the second is added.
    await page.locator('.bus__name').getByText(scene, { exact: true }).waitFor();
  }
  await openProjects(page);
  await page.getByRole('button', { name: /^News/ }).click();
  await page.getByText('“News” replaces the scene “Scene 2”, the mixer and the output settings.').waitFor();
  await press(page, 'Load preset');
  await reconnect(page, 'Camera 1').click();
  await pickCamera(page, 1);
  await sourceRow(page, 'Camera 1').getByText('reconnect required').waitFor({ state: 'detached' });
  // The recording is still running, so the preset has filled the scene but left the screen mode
  // and the format alone.
  expect([await screens('2 Screens').isChecked(), await upright.isChecked()]).toEqual([true, false]);
});

test('a project that is copied to another computer opens there, and does not need its folder afterwards', async ({
  enter,
}) => {
  const { page, computer, dialogs } = await enter(fakeCameras());
  await addCamera(page);
  await addPicture(page, dialogs, paintPicture(computer, 'logo.png', 'color=orange:s=320x180'));
  await addPicture(page, dialogs, paintPicture(computer, 'bars.jpg'));
  await addText(page, 'Tomas Reyne', 'Guest name');
  // Moves the text away from where it was placed, so that the later comparison covers a position
  // set by hand.
  await drag(page.locator('[data-layer^="text:"]'), { x: 60, y: 40 });
  await waitForPictures(page, 2);

  await createProject(page, 'My: Show?');
  // ":" and "?" are dropped from the name. The folder copied below has this shortened name too.
  await page.getByRole('dialog', { name: 'My Show' }).waitFor();
  await savePreset(page, 'Evening');
  // The two assets are logo.png and bars.jpg; the camera and the text add none.
  await page.getByText('Saved "Evening" (2 assets in the project folder).').waitFor();
  await press(page, 'Close projects');
  const before = await canvasOf(page);
  const names = await sourceNames(page);

  const display = await startDisplay();
  const other = await prepareComputer(display);
  // Registered before the Studio starts there, so the second computer is ended even if a later
  // step fails.
  onTestFinished(other.end);
  const there = await startSignedIn(other, fakeCameras());
  const project = join(await projectsFolder(there.page), 'My Show');
  cpSync(join(await projectsFolder(page), 'My Show'), project, { recursive: true });
  const cameras = await controlCameras(there.page);
  await openProjects(there.page);
  await there.page.getByRole('button', { name: /^My Show/ }).click();
  await there.page.getByRole('button', { name: /^Evening/ }).click();
  await press(there.page, 'Load preset');
  await waitForPictures(there.page, 2);
  await reconnect(there.page, 'Camera 1').waitFor();
  // Loading a preset opens no camera by itself. Even "Reconnect" is not enough: the label stays
  // until a camera has been picked.
  expect(await cameras.open()).toEqual([]);
  await reconnect(there.page, 'Camera 1').click();
  await sourceRow(there.page, 'Camera 1').getByText('reconnect required').waitFor();
  await pickCamera(there.page);
  await sourceRow(there.page, 'Camera 1').getByText('reconnect required').waitFor({ state: 'detached' });
  await expectMoving(there.page.locator('[data-layer^="camera:"]'));
  expect(await sourceNames(there.page)).toEqual(names);
  // Polled, because the layers may still be settling after the camera has come back.
  await expect.poll(() => canvasOf(there.page)).toEqual(before);

  rmSync(project, { recursive: true });
  await openProjects(there.page);
  await there.page.getByText('No projects yet. Create one to save your canvas.').waitFor();
  await press(there.page, 'Close projects');
  // SIGKILL leaves no chance to save on the way out, so whatever returns was stored before.
  there.studio.host.kill('SIGKILL');
  await there.studio.ended;
  const restarted = other.start({ ...fakeCameras(), env: there.service.studioEnvironment });
  const again = await restarted.page();
  await signIn(again, there.account);
  // Both pictures load although the project folder is gone, so the canvas does not read them from
  // there.
  await waitForPictures(again, 2);
  restarted.host.kill('SIGTERM');
  await restarted.ended;
}, 300_000);
