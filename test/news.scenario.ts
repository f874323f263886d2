/*
 * Simulates an available update and follows it through download, recording, refusal and exit. The
 * download runs on while a recording is made, but the dialog that offers to install must hold back
 * until the recording is saved. It must also survive a click that was not meant for it. At the end
 * the Studio is left with the update still pending.
 */
import { expect } from 'vitest';
import { readFileNotice, recButton, startRecording } from './harness/recording';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('an update waits for the end of a recording and for the operator, and an exit does not wait for the update', async ({
  computer,
}) => {
  const { page, studio } = await startSignedIn(computer, { env: { VARNELO_UPDATE_SIMULATE: 'available' } });
  const dialog = (name: string) => page.getByRole('dialog', { name });

  /** A dialog that opens by itself ignores presses for its first second. */
  const press = (name: string, button: string, isDone: () => Promise<boolean>) =>
    eventually(async () => {
      // A press may come too early, or find the dialog already closed by the one before. Such
      // errors are dropped, and isDone alone decides whether to try again.
      await dialog(name)
        .getByRole('button', { name: button })
        .click({ timeout: 1000 })
        .catch(() => {});
      return isDone();
    });

  const downloading = dialog('Downloading the update').getByRole('progressbar');
  await press('A new version is available', 'Download update', () => downloading.isVisible());
  await page.keyboard.press('Escape');

  await startRecording(page);
  const hasDownloaded = () =>
    page.evaluate(async () => (await window.varnelo?.updates?.state?.())?.phase === 'downloaded');
  await eventually(hasDownloaded);
  // Gives a dialog that wrongly opens during the recording time to appear; an immediate count
  // would miss it.
  await page.waitForTimeout(1500);
  expect(await dialog('Ready to install').count()).toBe(0);
  // A handle keeps the object in the page, so isSent can be read after the observer has changed
  // it. The observer has to be in place before the recording stops, or it could miss the opening.
  const strayClick = await page.evaluateHandle(() => {
    const click = { isSent: false };
    new MutationObserver((_changes, observer) => {
      if (!document.querySelector('[role="dialog"]')?.textContent?.includes('Ready to install')) return;
      // Disconnected before the click, because the click may change the page itself and would then
      // set off another one.
      observer.disconnect();
      // A press that was meant for the workspace, just as the dialog opens.
      (document.elementFromPoint(5, 5) as HTMLElement).click();
      click.isSent = true;
    }).observe(document.body, { childList: true, subtree: true });
    return click;
  });
  // The second press does not start another recording, for which the update would have to wait, too.
  await recButton(page).dblclick();
  await readFileNotice(page, 'Recording saved');
  await eventually(() => strayClick.evaluate(({ isSent }) => isSent));
  // If the stray click closed the dialog, that would show within this time.
  await page.waitForTimeout(500);
  expect(await dialog('Ready to install').isVisible()).toBe(true);
  await press('Ready to install', 'Later', () => dialog('Ready to install').isHidden());

  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Exit Studio' }).click();
  await page.getByRole('button', { name: 'Exit Studio' }).click();
  expect(await studio.ended).toBe(0);
  // The exit has to go its regular way, up to will-quit and without a trace of force in the log.
  expect(computer.log()).not.toMatch(/force/);
  expect(computer.log()).toContain('will-quit reached');
});
