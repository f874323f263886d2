/*
 * Takes one broadcast from the choice of quality to its end and checks that dialogs and separate
 * windows follow the state of the stream. The steps build on each other: quality and RTMP server
 * are set first, the receiver listens before "Go live" is pressed, and the tools are opened while
 * the show runs. The receiver then serves twice, first as proof of the picture that was sent, and,
 * once killed, as the failure that the destination monitor has to notice.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, airClock } from './harness/broadcast';
import { test } from './harness/enter';
import { chooseInSceneMenu, probeFilm } from './harness/recording';
import { eventually } from './harness/studio';
import { openStudioWindow } from './harness/windows';

const tool = (page: Page, title: string) => page.getByRole('dialog', { name: title, exact: true });

/** Chooses the quality in "Settings", on the pages about picture and broadcast. */
const chooseQuality = async (page: Page) => {
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  const settings = tool(page, 'Settings');
  await settings.getByRole('button', { name: 'Video', exact: true }).click();
  await settings.getByLabel('Output resolution').selectOption('1280x720');
  await settings.getByRole('button', { name: 'Stream', exact: true }).click();
  await settings.getByRole('radio', { name: 'Portrait 9:16' }).click();
  await page.keyboard.press('Escape');
};

test('a broadcast starts through the ready check with the chosen quality, and its tools show how it is doing', async ({
  enter,
}) => {
  const { page, computer } = await enter();
  await chooseQuality(page);
  const hall = await addRtmpServer(page, computer, 'Hall');
  await chooseInSceneMenu(page, 'Advanced outputs');
  await tool(page, 'Advanced outputs').getByText('Hall').waitFor();
  await page.keyboard.press('Escape');
  const reception = await hall.listen();
  const controls = await openStudioWindow(page, 'vero-controls');
  await controls.getByRole('button', { name: 'Go live' }).click();
  const check = tool(page, 'Broadcast preflight');
  await check.getByText('1 selected', { exact: true }).waitFor();
  // Nothing has been put on stage, so the check says so. The next click shows that this does not
  // stop the show.
  await check.getByText('No active camera, screen, guest or image').waitFor();
  await check.getByRole('button', { name: 'Go live' }).click();
  await airClock(page).waitFor();
  await reception.arrives();

  await chooseInSceneMenu(page, 'Stream health');
  await tool(page, 'Stream health').getByText('fps measured').waitFor();
  await chooseInSceneMenu(page, 'Statistics');
  await tool(page, 'Stream statistics').waitFor();
  await chooseInSceneMenu(page, 'Vero destinations');
  const monitor = tool(page, 'Vero destinations');
  await monitor.getByText('Healthy').waitFor();
  const destinations = await openStudioWindow(page, 'vero-destinations');
  await destinations.getByText('Healthy').waitFor();
  // Portrait turns the chosen 1280x720 round, so 720x1280 has to arrive.
  expect(probeFilm(reception.file).streams).toContain('h264 720x1280');
  reception.process.kill('SIGKILL');
  // A count does not wait by itself, so it is polled until the dead receiver is noticed.
  await eventually(async () => (await monitor.getByText('Healthy').count()) === 0);
  await monitor.getByRole('button', { name: 'End all streams' }).click();
  // The first click only asks. The clock has to stay until the question is answered.
  expect(await airClock(page).count()).toBe(1);
  await page.getByRole('alertdialog').getByRole('button', { name: 'End Vero', exact: true }).click();
  await airClock(page).waitFor({ state: 'detached' });
  await destinations.getByRole('button', { name: 'GO VERO' }).waitFor();
});
