import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { addRtmpServer, airClock } from './harness/broadcast';
import { chooseInSceneMenu } from './harness/recording';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';
import { openStudioWindow } from './harness/windows';

const tool = (page: Page, title: string) => page.getByRole('dialog', { name: title, exact: true });

test('a broadcast starts through the ready check, and its tools show how it is doing', async ({ computer }) => {
  const { page, service } = await startSignedIn(computer);
  onTestFinished(service.end);
  const hall = await addRtmpServer(page, computer, 'Hall');
  const reception = await hall.listen();
  const controls = await openStudioWindow(page, 'vero-controls');
  await controls.getByRole('button', { name: 'Go live' }).click();
  const check = tool(page, 'Broadcast preflight');
  await check.getByText('1 selected · 1 available').waitFor();
  await check.getByText('No active camera, screen, guest or image').waitFor();
  await check.getByRole('button', { name: 'Go live' }).click();
  await airClock(page).waitFor();
  await reception.arrives();

  await chooseInSceneMenu(page, 'Stream health');
  await tool(page, 'Stream health').getByText('fps measured').waitFor();
  await chooseInSceneMenu(page, 'Statistics');
  await tool(page, 'Stream statistics').getByText('No destination has reported viewers yet.').waitFor();
  await chooseInSceneMenu(page, 'Vero destinations');
  const monitor = tool(page, 'Vero destinations');
  await monitor.getByText('Healthy').waitFor();
  const destinations = await openStudioWindow(page, 'vero-destinations');
  await destinations.getByText('Healthy').waitFor();
  reception.process.kill('SIGKILL');
  await eventually(async () => (await monitor.getByText('Healthy').count()) === 0, Boolean, 30_000);
  await monitor.getByRole('button', { name: 'End all streams' }).click();
  expect(await airClock(page).count()).toBe(1);
  await page.getByRole('alertdialog').getByRole('button', { name: 'End Vero', exact: true }).click();
  await airClock(page).waitFor({ state: 'detached' });
  await destinations.getByRole('button', { name: 'GO VERO' }).waitFor();
});
