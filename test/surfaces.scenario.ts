/*
 * Opens tools from the scene menu and closes them with Escape, to show that a new tool replaces
 * the open one, while a dialog opened from within a tool lies above it and closes first.
 */
import { expect } from 'vitest';
import { test } from './harness/enter';
import { chooseInSceneMenu } from './harness/recording';

test('tools open over the workspace one at a time, and one press of Escape closes one thing', async ({ enter }) => {
  const { page } = await enter();
  const open = (title: string) => page.getByRole('dialog', { name: title, exact: true });
  await chooseInSceneMenu(page, 'Recording');
  await open('Recording').waitFor();
  await chooseInSceneMenu(page, 'Full mixer');
  await open('Full mixer').waitFor();
  expect(await open('Recording').count()).toBe(0);

  await open('Full mixer').getByRole('button', { name: 'Add input' }).click();
  await page.getByRole('dialog', { name: 'Add audio source' }).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Add audio source' }).waitFor({ state: 'detached' });
  expect(await open('Full mixer').isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  await open('Full mixer').waitFor({ state: 'detached' });
  // After the last tool has closed, the focus is back on the scene menu, so somebody working with
  // the keyboard can go on from there.
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Select production scene');
});
