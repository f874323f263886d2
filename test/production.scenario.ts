import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { signIn, startSignedIn } from './harness/signedIn';
import { test } from './harness/studio';

const signOut = async (page: Page) => {
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByLabel('Email').waitFor();
};
/** While nobody is signed in, the Studio that has ended does not write over it. */
const replaceWorkspace = (page: Page, text: string) =>
  page.evaluate((given) => {
    const key = Object.keys(localStorage).find((name) => name.includes('studio-workspace'));
    if (key) localStorage.setItem(key, given);
  }, text);
const sceneMenu = (page: Page, shown: string) =>
  page.getByRole('button', { name: 'Select production scene' }).filter({ hasText: shown });

test('the scene that was left is there after a restart, and what cannot be read costs nothing', async ({
  computer,
}) => {
  await computer.startKeyring();
  const { studio, page, service, account } = await startSignedIn(computer);
  await signOut(page);
  const scenes = ['Intro', 'Talk'].map((name) => ({ id: name, name, composition: {} }));
  await replaceWorkspace(page, JSON.stringify({ scenes, activeScene: 'Intro' }));
  await signIn(page, account);
  await sceneMenu(page, 'Intro').click();
  await page.getByRole('menuitemradio', { name: 'Talk' }).click();
  studio.host.kill('SIGTERM');
  await studio.ended;

  const again = await computer.start({ env: service.studioEnvironment }).page();
  await sceneMenu(again, 'Talk').waitFor();
  await signOut(again);
  await replaceWorkspace(again, '{"scenes": [');
  await signIn(again, account);
  await again.getByText('Your last production could not be opened').waitFor();
  await sceneMenu(again, 'Main').waitFor();
  expect(await again.evaluate(() => Object.values(localStorage))).toContain('{"scenes": [');
});
