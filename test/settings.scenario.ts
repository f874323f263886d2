import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

const settings = (page: Page) => page.getByRole('dialog', { name: 'Settings' });
const openSection = async (page: Page, name: string) => {
  if (!(await settings(page).isVisible())) {
    await page.getByRole('button', { name: 'Account menu' }).click();
    await page.getByRole('menuitem', { name: 'Settings' }).click();
  }
  await settings(page).getByRole('button', { name, exact: true }).click();
};
const press = (page: Page, name: string) => settings(page).getByRole('button', { name, exact: true }).click();

test('a shortcut takes effect at once, and a key that cannot be given says why', async ({ computer }) => {
  const { page } = await startSignedIn(computer);
  await page.keyboard.press('Control+Alt+K');
  const keys = page.getByRole('button', { name: 'Set shortcut for Cut to Vero' });
  await keys.click();
  await page.keyboard.press('Control+Z');
  await settings(page).getByText('Ctrl+Z is already assigned to Undo. Clear it there first.').waitFor();
  await page.keyboard.press('Escape');
  expect(await settings(page).isVisible()).toBe(true);
  await keys.click();
  await page.keyboard.press('F6');
  await settings(page).getByText('F6 assigned.').waitFor();
  await page.keyboard.press('Escape');
  await settings(page).waitFor({ state: 'detached' });
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  await page.getByRole('button', { name: 'Account menu' }).waitFor();
  await page.keyboard.press('Control+Alt+K');
  expect(await keys.innerText()).toBe('F6');
});

test('the account changes its address, its phone number and its password without leaving the Studio', async ({
  computer,
}) => {
  const { page, service, account } = await startSignedIn(computer);
  await openSection(page, 'Personal info');
  const field = (name: string) => settings(page).getByLabel(name, { exact: true });
  await field('Full name').fill('Mara Berg');
  await field('Email').fill('mara@new.example');
  await field('Phone number').fill('+49 1511 2345699');
  await press(page, 'Save Changes');
  await settings(page).getByText('Confirm your new email').waitFor();
  expect(await field('Email').inputValue()).toBe(account.email);
  await field('4-digit code').fill('12');
  expect(await settings(page).getByRole('button', { name: 'Confirm email' }).isDisabled()).toBe(true);
  await field('4-digit code').fill(await service.nextCode('mara@new.example'));
  await press(page, 'Confirm email');
  await eventually(
    () => field('Email').inputValue(),
    (email) => email === 'mara@new.example',
  );

  await field('Current password').fill('Wrong-horse7');
  await field('New password').fill('Another-horse7');
  await field('Confirm new password').fill('Another-horse7');
  await press(page, 'Change password');
  await settings(page).getByText('Your current password is incorrect.').waitFor();
  await field('Current password').fill(account.password);
  await press(page, 'Change password');
  await settings(page).getByText('Password changed').waitFor();
  expect(await page.getByRole('heading', { name: 'Enter your code' }).count()).toBe(0);
  expect(computer.log()).not.toMatch(/Another-horse7|eyJ/);
});
