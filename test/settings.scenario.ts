/*
 * Goes through sections of the settings and checks that an entry takes effect, is refused with a
 * reason, or is still there later. The tests find fields and buttons by their visible names,
 * mostly inside the dialog. After a reload nothing is left in the page's memory, so a value that
 * shows up again must have been stored. Where the service is involved, the tests also use it to
 * refuse a call, to read a mailed code or to create a second account.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { fakeCameras } from './harness/cameras';
import { paste } from './harness/clipboard';
import { test } from './harness/enter';
import { reload } from './harness/signedIn';
import { paintPicture } from './harness/sources';
import { eventually } from './harness/studio';

const settings = (page: Page) => page.getByRole('dialog', { name: 'Settings' });
/**
 * Can be called from any state: it goes through the account menu only if the dialog is not open,
 * so a test can move from section to section or come back after a reload.
 */
const openSection = async (page: Page, name: string) => {
  if (!(await settings(page).isVisible())) {
    await page.getByRole('button', { name: 'Account menu' }).click();
    await page.getByRole('menuitem', { name: 'Settings' }).click();
  }
  await settings(page).getByRole('button', { name, exact: true }).click();
};
/**
 * The name must match in full and in case. Personal info has a button 'Save Changes', while the
 * watermark has 'Save changes'.
 */
const press = (page: Page, name: string) => settings(page).getByRole('button', { name, exact: true }).click();

test('a shortcut takes effect at once, and a key that cannot be used is refused with a reason', async ({ enter }) => {
  const { page } = await enter();
  await page.keyboard.press('Control+Alt+K');
  const keys = page.getByRole('button', { name: 'Set shortcut for Cut to Vero' });
  await keys.click();
  await page.keyboard.press('Control+Z');
  await settings(page).getByText('Ctrl+Z is already assigned to Undo. Clear it there first.').waitFor();
  // While a key is awaited, Escape ends only that and the dialog stays open. Once F6 is assigned,
  // the same key closes the dialog.
  await page.keyboard.press('Escape');
  expect(await settings(page).isVisible()).toBe(true);
  await keys.click();
  await page.keyboard.press('F6');
  await settings(page).getByText('F6 assigned.').waitFor();
  await page.keyboard.press('Escape');
  await settings(page).waitFor({ state: 'detached' });
  // Assigning the key has to be enough to store it, since nothing was saved by a button before
  // this.
  await reload(page);
  await page.keyboard.press('Control+Alt+K');
  expect(await keys.innerText()).toBe('F6');
});

test('the account changes its address, its phone number and its password without leaving the Studio', async ({
  enter,
}) => {
  const { page, service, account, computer } = await enter({}, { authMethod: 'google' });
  await openSection(page, 'Personal info');
  const field = (name: string) => settings(page).getByLabel(name, { exact: true });
  await field('Full name').fill('Mara Berg');
  await field('Email').fill('mara@new.example');
  await field('Phone number').fill('+49 1511 2345699');
  await press(page, 'Save Changes');
  await settings(page).getByText('Confirm your new email').waitFor();
  // The old address stays in force until the code is entered, so the field goes back to it
  // although a new one was typed.
  expect(await field('Email').inputValue()).toBe(account.email);
  await field('4-digit code').fill('12');
  // Two of the four digits must not be enough to confirm.
  expect(await settings(page).getByRole('button', { name: 'Confirm email' }).isDisabled()).toBe(true);
  // The code is sent to the new address, which proves that it belongs to the operator.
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
  // Only this field is filled again, so the refused attempt must have left both fields for the new
  // password as they were.
  await field('Current password').fill(account.password);
  await press(page, 'Change password');
  await settings(page).getByText('Password changed').waitFor();
  // Changing the password must not lead to the screen that asks for a code.
  expect(await page.getByRole('heading', { name: 'Enter your code' }).count()).toBe(0);
  expect(computer.log()).not.toMatch(/Another-horse7|eyJ/);
});

test('a logo that the service could not save is saved later, and is still there after a restart', async ({ enter }) => {
  const { page, service, dialogs, computer } = await enter();
  await openSection(page, 'Watermark');
  // The file is set before the button is pressed, so that the answer is ready when the file dialog
  // opens. The longer side is 200 here and below the required 240, while logo.png has 480.
  dialogs.choose(paintPicture(computer, 'small.png', 'color=red:s=200x100'));
  await press(page, 'Upload watermark');
  await page.getByText('The logo is too small - use an image at least 240 pixels on its longer side.').waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  dialogs.choose(paintPicture(computer, 'logo.png', 'color=red:s=480x240'));
  await press(page, 'Upload watermark');
  await settings(page).getByText('logo.png').waitFor();

  // Only the first upload is refused. The chosen file must survive that, because the second press
  // has to save it without choosing it again.
  await service.refuse({ path: 'images/upload' }, { status: 503 });
  await press(page, 'Save changes');
  await eventually(
    () => service.requests('images/upload'),
    ({ length }) => length === 1,
  );
  await page.getByText('Watermark not saved').waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  await press(page, 'Save changes');
  // The file name is shown for a choice that is not saved yet, so its disappearance marks the
  // successful save.
  await settings(page).getByText('logo.png').waitFor({ state: 'detached' });
  const logo = settings(page).getByAltText('Current watermark');
  // Gives false while the picture does not come from the local server, and otherwise its width,
  // which is 0 until it has loaded. Waiting for 480 therefore rules out a preview that exists only
  // in the page.
  const isServed = () =>
    logo.evaluate(({ src, naturalWidth }: HTMLImageElement) => src.startsWith('http://127.0.0.1') && naturalWidth);
  await eventually(isServed, (width) => width === 480);

  await reload(page);
  await openSection(page, 'Watermark');
  await eventually(isServed, (width) => width === 480);
  // Restoring is a choice like any other and takes effect only when it is saved.
  await press(page, 'Restore default');
  await press(page, 'Save changes');
  await settings(page).getByText('VarNelo Default Watermark').waitFor({ state: 'detached' });
  // With the default in use there is nothing left to restore.
  expect(await settings(page).getByRole('button', { name: 'Restore default' }).isDisabled()).toBe(true);
});

test('the webinar profile and the people who may invite are still there after a restart', async ({ enter }) => {
  const { page, service } = await enter();
  await openSection(page, 'Webinar profile');
  const field = (name: string) => settings(page).getByLabel(name, { exact: true });
  await field('Short bio').fill('Harbour pilot');
  await field('LinkedIn').fill('harbour.example/mara');
  await press(page, 'Save profile');
  await settings(page).getByText('This is not a LinkedIn address.').waitFor();
  await field('LinkedIn').fill('linkedin.com/in/mara');
  await press(page, 'Save profile');
  await settings(page).getByText('Saved', { exact: true }).waitFor();

  // The account has to exist before it can be added by its address. The unknown address that is
  // tried first leads to an alert.
  await service.createAccount({ email: 'ana@friends.example', fullName: 'Ana Lopes' });
  await openSection(page, 'Invitations');
  await settings(page).getByRole('option', { name: 'Only people I choose' }).click();
  const person = field('Username or email of someone who may invite you');
  await person.fill('nobody@friends.example');
  await press(page, 'Add');
  await settings(page).getByRole('alert').waitFor();
  await person.fill('ana@friends.example');
  await press(page, 'Add');
  const people = settings(page).getByRole('list', { name: 'People who can invite you' });
  await people.getByText('Ana Lopes').waitFor();

  await reload(page);
  await openSection(page, 'Webinar profile');
  // Polled, because the form may be visible before the stored profile has arrived. Once this field
  // is filled, the bio can be read without waiting.
  await expect.poll(() => field('LinkedIn').inputValue()).toBe('https://linkedin.com/in/mara');
  expect(await field('Short bio').inputValue()).toBe('Harbour pilot');
  await openSection(page, 'Invitations');
  // A locator searches anew each time it is used, so the one made before the reload still finds
  // the list.
  await people.getByRole('button', { name: 'Remove Ana Lopes' }).click();
  await settings(page).getByText('Nobody yet').waitFor();
});

test('permissions lead to the choice of a screen, and the diagnostics are on the clipboard', async ({ enter }) => {
  const { page } = await enter(fakeCameras());
  await openSection(page, 'Advanced & About');
  await press(page, 'Copy diagnostics');
  await settings(page).getByText('Diagnostics copied').waitFor();
  // Parsing also proves that the copied text is valid JSON. Further fields are ignored, and the
  // one camera is the fake one that the test entered with.
  expect(JSON.parse(await paste(page))).toMatchObject({
    runtime: 'desktop',
    devices: { cameras: 1 },
  });
  await openSection(page, 'Permissions');
  await settings(page).getByText('GRANTED').first().waitFor();
  await press(page, 'Choose screen');
  // Searched in the page and not in the settings, because the choice of a screen is a dialog of
  // its own.
  await page.getByRole('dialog', { name: 'Share your screen' }).waitFor();
});
