import { expect, onTestFinished } from 'vitest';
import { readFileNotice, recButton, startRecording } from './harness/recording';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('an update waits for the end of a recording and for the operator, and an exit goes on without it', {
  timeout: 90_000,
}, async ({ computer }) => {
  const { page, studio, service } = await startSignedIn(computer, { env: { VARNELO_UPDATE_SIMULATE: 'available' } });
  onTestFinished(service.end);
  const dialog = (name: string) => page.getByRole('dialog', { name });

  await dialog('A new version is available').waitFor();
  // Meant for the desk, just when the dialog has opened.
  await page.mouse.click(5, 5);
  await page.waitForTimeout(1000);
  await dialog('A new version is available').getByRole('button', { name: 'Download update' }).click();
  await dialog('Downloading the update').getByRole('progressbar').waitFor();
  await page.keyboard.press('Escape');

  await startRecording(page);
  const hasDownloaded = () =>
    page.evaluate(async () => (await window.varnelo?.updates?.state?.())?.phase === 'downloaded');
  await eventually(hasDownloaded);
  await page.waitForTimeout(1500);
  expect(await dialog('Ready to install').count()).toBe(0);
  // The second press begins no other recording, for which the update would have to wait as well.
  await recButton(page).dblclick();
  await readFileNotice(page, 'Recording saved');
  await dialog('Ready to install').waitFor();
  await page.waitForTimeout(1000);
  await dialog('Ready to install').getByRole('button', { name: 'Later' }).click();

  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Exit Studio' }).click();
  await page.getByRole('button', { name: 'Exit Studio' }).click();
  expect(await studio.ended).toBe(0);
  expect(computer.log()).not.toMatch(/force/);
  expect(computer.log()).toContain('will-quit reached');
});
