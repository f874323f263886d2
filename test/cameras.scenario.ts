/*
 * Checks how camera sources follow their devices when these are shared, unplugged, busy or
 * refused. Fake cameras feed the Studio, and a control object pulls, occupies or refuses them and
 * reports which are open. The tests compare that report with the layers, notices and positions in
 * the page, so a camera that is shown but not released, or open but not shown, is noticed.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import {
  addCamera,
  cameraLabel,
  cameraPicker,
  controlCameras,
  expectMoving,
  fakeCameras,
  pickCamera,
} from './harness/cameras';
import { drag, placeOf } from './harness/canvas';
import { test } from './harness/enter';
import { runtimeOf, take } from './harness/program';
import { openWindow, shareWindow } from './harness/screens';
import { signIn, startSignedIn } from './harness/signedIn';
import { chooseSourceKind, deleteSource, sourceNames, sourceRow } from './harness/sources';

const cameraLayers = (page: Page) => page.locator('[data-layer^="camera:"]');

/**
 * Polls, since cameras open and close with a delay. An empty list demands that every camera has
 * been released.
 */
const expectOpen = (cameras: Awaited<ReturnType<typeof controlCameras>>, indexes: number[]) =>
  expect.poll(cameras.open).toEqual(indexes.map(cameraLabel));

test('two sources share one camera, keep their places while it is unplugged on air, and release it with the last', async ({
  enter,
}) => {
  const { page } = await enter(fakeCameras(2));
  const cameras = await controlCameras(page);
  await addCamera(page, 1);
  // Both sources use the device with index 1, while the Studio names them Camera 1 and Camera 2.
  // The device must be open once, and deleting one source must not stop the other.
  await addCamera(page, 1);
  await expectOpen(cameras, [1]);
  await deleteSource(page, 'Camera 1');
  await expectMoving(cameraLayers(page));
  const place = await placeOf(cameraLayers(page));
  const vero = page.getByRole('img', { name: 'Vero output' });
  await take(page);

  await cameras.pull(1);
  const notice = page.getByRole('alertdialog', { name: 'Camera Disconnected' });
  await notice.getByText(`Camera 2 (${cameraLabel(1)})`).waitFor();
  // Only asks that the text is in the page, not that it can be seen.
  await cameraLayers(page).getByText('is not connected').waitFor({ state: 'attached' });
  await cameras.plug(1);
  await notice.waitFor({ state: 'detached' });
  await expectMoving(vero);
  expect(await placeOf(cameraLayers(page))).toEqual(place);

  // Deleting changes Preview only. The source is still on air and keeps the camera open until the
  // TAKE replaces the picture.
  await deleteSource(page, 'Camera 2');
  await expectMoving(vero);
  await take(page);
  await expectOpen(cameras, []);
});

test('cameras and a window are back after a restart, a busy camera once it is free', async ({ computer }) => {
  const { page, studio, service, account } = await startSignedIn(computer, fakeCameras(2));
  await addCamera(page, 0);
  await addCamera(page, 1);
  await openWindow(computer, 'Clock');
  await shareWindow(page, 'Clock');
  await drag(cameraLayers(page).last(), { x: -60, y: 40 });
  await (await runtimeOf(page)).evaluate(({ store, actions }) => {
    for (const { id } of store.getState().cameraSources)
      actions.updateCameraBoxById(id, { crop: { x: 0, y: 0, w: 0.5, h: 0.5 } });
  });
  // Gathers places, crops and names in the order of the layers and sources, so that a changed
  // order fails the comparison too.
  const arrangement = async (shown: Page) => {
    const places = await Promise.all((await shown.locator('[data-layer]').all()).map(placeOf));
    const crops = await (await runtimeOf(shown)).evaluate(({ store }) => {
      const { cameraSources, screenShares } = store.getState();
      return [...cameraSources, ...screenShares].map(({ crop }) => crop);
    });
    return { places, crops, names: await sourceNames(shown) };
  };
  const before = await arrangement(page);
  studio.host.kill('SIGTERM');
  await studio.ended;

  const again = await computer.start({ ...fakeCameras(2), env: service.studioEnvironment }).page();
  // The sources are restored after the sign-in. The form gives the test time to occupy the camera
  // before the Studio tries to open it.
  await again.getByLabel('Email').waitFor();
  const cameras = await controlCameras(again);
  await cameras.occupy(1);
  await signIn(again, account);
  const notice = again.getByRole('alertdialog', { name: 'Camera is busy' });
  await notice.getByRole('button', { name: 'Close' }).last().click();
  await sourceRow(again, 'Camera 2').getByText('reconnect required').waitFor();
  await expectOpen(cameras, [0]);
  await cameras.free(1);
  // Nobody presses anything here: the Studio has to take the camera by itself once it is free.
  await expectOpen(cameras, [0, 1]);
  await expectMoving(cameraLayers(again).last());
  await sourceRow(again, 'Screen Share 1').getByText('Screen', { exact: true }).waitFor();
  // Compared only after both cameras and the window have returned, because a source still missing
  // its picture could differ in place.
  expect(await arrangement(again)).toEqual(before);
});

test('a camera that the system refuses says what to do, and can be added once it is allowed', async ({ computer }) => {
  const { page } = await startSignedIn(computer, fakeCameras(2));
  const cameras = await controlCameras(page);
  await cameras.refuse();
  await chooseSourceKind(page, 'Camera');
  const picker = cameraPicker(page);
  await picker.getByText('Allow VarNelo to use the camera').waitFor();
  expect(await picker.getByRole('button', { name: 'Add camera' }).isDisabled()).toBe(true);
  await expectOpen(cameras, []);

  await cameras.allow();
  // The open picker must notice the permission and show a moving picture without being opened
  // again.
  await expectMoving(picker.locator('video'));
  await pickCamera(page, 1);
  await expectOpen(cameras, [1]);
});
