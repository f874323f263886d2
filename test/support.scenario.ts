/*
 * Follows one support ticket from the form to its closing, with the service playing the part of
 * the support team. The reference shown after sending ties the steps together: it names the ticket
 * in the commands to the service and in the notification that leads back to it. On the way the
 * form is closed with text in it, an answer of the service is lost and the ticket is closed under
 * the operator's hands.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { startNotifications } from './harness/notifications';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('an operator writes to support, loses no text on the way, and is led to the answer', async ({ computer }) => {
  const keyring = await computer.startKeyring();
  // The notifications need the address of the keyring, and both run before the sign-in, so that
  // the Studio finds them when it starts.
  const notifications = await startNotifications(keyring.address);
  onTestFinished(notifications.end);
  const { page, service } = await startSignedIn(computer);
  const pictures = ['one.png', 'two.png'].map((name) => join(computer.home, name));
  for (const picture of pictures) writeFileSync(picture, await page.screenshot());

  const openSupport = async (label = 'Contact support') => {
    await page.getByRole('button', { name: 'Account menu' }).click();
    await page.getByRole('menuitem', { name: label, exact: true }).click();
  };
  await openSupport();
  // An operator without tickets comes straight to the form.
  const form = page.getByRole('dialog', { name: 'New ticket' });
  await form.getByLabel('What happened?').fill('There is no sound on Twitch');
  await form.getByLabel('What do you need help with?').selectOption('Bug Report');
  await form.getByLabel('Choose screenshots').setInputFiles(pictures);
  await form.getByRole('button', { name: 'Preview one.png' }).click();
  // One Escape closes the preview and the next one the form. The screenshots and the text stay
  // behind for the form opened later.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await form.waitFor({ state: 'detached' });

  // The text is still there, and arrives once although its answer is lost.
  await openSupport();
  // Only the answer is lost, so the ticket has already arrived when the form tries again. The
  // count of 1 below shows that the repetition made no second ticket.
  await service.loseAnswer({ path: 'tickets/app-ticket', times: 1 });
  await form.getByRole('button', { name: 'Send' }).click();
  const reference = await form.getByText(/^VN-/).innerText();
  await form.getByRole('button', { name: 'My tickets', exact: true }).click();
  const tickets = page.getByRole('button', { name: /^Ticket VN-/ });
  await tickets.first().waitFor();
  expect(await tickets.count()).toBe(1);
  await page.keyboard.press('Escape');

  service.command('answer', reference, 'Is the channel muted?');
  await eventually(notifications.shown, ({ length }) => length === 1);
  // The menu entry carries the number of unread answers, and its exact name is needed to find it.
  await openSupport('Contact support (1)');
  await page.keyboard.press('Escape');
  expect(await notifications.press('')).toMatchObject({ title: `New reply on ticket ${reference}` });
  const ticket = page.getByRole('dialog', { name: 'Ticket' });
  await ticket.getByText('Is the channel muted?').waitFor();
  const widths = () =>
    ticket
      .getByRole('button', { name: /^Screenshot \d/ })
      .locator('img')
      .evaluateAll((images) => images.map((image) => (image as HTMLImageElement).naturalWidth));
  // Waits for both screenshots to be loaded, as an image without data has a natural width of 0.
  await eventually(widths, (found) => found.length === 2 && !found.includes(0));

  await ticket.getByLabel('Reply').fill('It is not');
  // Comes after the reply was typed and before it is sent, so "Send" meets a ticket whose state
  // has changed in the meantime.
  service.command('answer', reference);
  await ticket.getByRole('button', { name: 'Send' }).click();
  await ticket.getByText('This ticket is closed.').waitFor();
  await ticket.getByText('This ticket was closed on').waitFor();
});
