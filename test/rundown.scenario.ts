/*
 * Plans times for two scenes and checks that the program changes by itself, that the plan survives
 * a restart, and that another account does not inherit it. Main is red and Scene is blue, so the
 * middle pixel of the program tells which one is on air, even while the panel is hidden.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from './harness/enter';
import { showPatches, take, watchProgram } from './harness/program';
import { signIn, signOut } from './harness/signedIn';

const rundown = (page: Page) => page.getByRole('list', { name: 'Rundown' });
const auto = (page: Page) => page.getByRole('switch', { name: 'Move to the next scene when the time runs out' });

/** Types each text, and returns those that the field accepted. The last of them is set. */
const planTime = async (page: Page, scene: string, ...texts: string[]) => {
  await page.getByRole('button', { name: `Set a time for ${scene}` }).click();
  const popover = page.getByRole('dialog', { name: `Time for ${scene}` });
  const set = popover.getByRole('button', { name: 'Set', exact: true });
  const accepted: string[] = [];
  for (const text of texts) {
    await popover.getByLabel('Custom time').fill(text);
    // Whether the button is enabled is the sign that the field accepts the text. The last text has
    // to be a valid one, because Enter must set it and close the popover.
    if (await set.isEnabled()) accepted.push(text);
  }
  await page.keyboard.press('Enter');
  await popover.waitFor({ state: 'detached' });
  return accepted;
};

test('the show changes scenes at the planned time, even while the Scenes panel is hidden', async ({ enter }) => {
  const { studio, page, service, computer } = await enter();
  await showPatches(page, ['red', 0, 0, 960, 540]);
  await page.getByRole('button', { name: 'Add scene' }).first().click();
  await showPatches(page, ['blue', 0, 0, 960, 540]);
  await rundown(page).getByRole('button', { name: /^Main/ }).click();
  await take(page);
  // The first two texts are refused. The third is read as 60 + 90 = 150 seconds, which the button
  // shows as 02:30 after the restart.
  expect(await planTime(page, 'Scene', '5m', '0', '1:90')).toEqual(['1:90']);
  await planTime(page, 'Main', '5s');
  await auto(page).click();

  const program = await watchProgram(page, { middle: [480, 270] });
  await program.until(({ middle: [red] }) => red > 200);
  // Taken before the click, so the measured time includes it. Main is planned for 5 seconds, and
  // the limit of 4500 milliseconds allows a small deviation but not an immediate change.
  const startedAt = performance.now();
  await page.getByRole('button', { name: 'Start the scene time' }).click();
  await page.keyboard.press('Control+Shift+Digit2');
  await rundown(page).waitFor({ state: 'hidden' });
  await program.until(({ middle: [, , blue] }) => blue > 200);
  expect(performance.now() - startedAt).toBeGreaterThan(4500);

  await page.waitForTimeout(1000);
  studio.host.kill('SIGTERM');
  await studio.ended;
  const again = await computer.start().page();
  await again.getByRole('button', { name: 'Account menu' }).waitFor();
  // The same keys that hid the panel now show it, so this step also relies on the panel having
  // stayed hidden over the restart.
  await again.keyboard.press('Control+Shift+Digit2');
  await rundown(again).getByRole('button', { name: 'Time 02:30 - change' }).waitFor();
  expect(await auto(again).isChecked()).toBe(true);

  await signOut(again);
  await signIn(again, await service.createAccount());
  await rundown(again).getByRole('button', { name: 'Set a time for Main' }).waitFor();
  expect(await auto(again).isChecked()).toBe(false);
});
