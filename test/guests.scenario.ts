import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { startNotifications } from './harness/notifications';
import { signIn, startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

const openInviteDialog = async (page: Page) => {
  await page.getByRole('button', { name: 'Add source' }).first().click();
  await page.getByRole('button', { name: 'Contributor invite' }).click();
  return page.getByRole('dialog', { name: 'Invite a contributor' });
};

const createLink = async (page: Page): Promise<string> => {
  const dialog = await openInviteDialog(page);
  await dialog.getByRole('button', { name: 'Create contributor invite' }).click();
  const link = await eventually(async () => (await dialog.getByRole('status').textContent())?.match(/http\S+/)?.[0]);
  await dialog.getByRole('button', { name: 'Close' }).click();
  return link;
};
const requestOf = (page: Page, name: string) => page.getByRole('dialog', { name: `${name} wants to join` });

test('a guest waits until the operator has the time, and is let in from the desktop', async ({ computer }) => {
  const { address } = await computer.startKeyring();
  const desktop = await startNotifications(address);
  const { page, service } = await startSignedIn(computer);
  const link = await createLink(page);

  const title = page.getByRole('textbox', { name: 'Stream Title' });
  await title.pressSequentially('Harbour ');
  const name = '<b>Tom & Co</b>';
  const tom = await service.joinGuest(link, { name });
  await requestOf(page, name).waitFor();
  await page.keyboard.type('film night');
  await page.keyboard.press('Enter');
  expect((await title.inputValue()).trim()).toBe('Harbour film night');
  await expect(service.joinGuest(link, { name: 'Ben' })).rejects.toThrow('already in use');

  // The show's shortcuts work beside the request.
  await title.blur();
  const isMuted = () =>
    page
      .getByRole('button', { name: /^(Mute|Unmute)/ })
      .first()
      .getAttribute('aria-pressed');
  const before = await isMuted();
  await page.keyboard.press('Control+Alt+M');
  await eventually(isMuted, (now) => now !== before);
  expect((await tom.state()).admissionStatus).toBe('pending');

  const notice = await desktop.press('Approve');
  expect(notice).toMatchObject({ program: 'VarNelo Vero Desktop', title: `${name} is waiting to join` });
  await requestOf(page, name).waitFor({ state: 'detached' });
  await eventually(tom.state, ({ admissionStatus }) => admissionStatus === 'approved');

  await tom.writeBackstage('When am I on?');
  await page.getByText(`${name}: When am I on?`).waitFor();
  await page.getByRole('textbox', { name: 'Reply backstage' }).fill('In five minutes');
  await page.keyboard.press('Enter');
  await eventually(tom.state, ({ said }) => said.some((line) => line.includes('In five minutes')));
});

test('TEMP by hand', async ({ computer }) => {
  const { page, service, studio, account } = await startSignedIn(computer);
  const link = await createLink(page);
  const lena = await service.joinGuest(link, { name: 'Lena' });
  await requestOf(page, 'Lena').waitFor();
  await service.refuse(
    { method: 'PATCH', path: 'productions' },
    { status: 503, message: 'The service is being repaired.' },
  );
  await requestOf(page, 'Lena').getByRole('button', { name: 'Approve' }).click();
  await requestOf(page, 'Lena').getByText('being repaired').waitFor();
  computer.display.screenshot('test-results/hand-1.png');
  await service.clearFaults();
  await requestOf(page, 'Lena').getByRole('button', { name: 'Approve' }).click();
  await eventually(lena.state, ({ admissionStatus }) => admissionStatus === 'approved');
  console.log('approved after repeat');

  // socket cut
  const dialog = await openInviteDialog(page);
  await dialog.getByRole('combobox', { name: 'Contributors allowed on this invite link' }).selectOption('3');
  await dialog.getByRole('button', { name: /^Create/ }).click();
  await new Promise((r) => setTimeout(r, 1500));
  const link2 = (await dialog.getByRole('status').textContent()) ?? '';
  console.log('links', link, link2);
  await dialog.getByRole('button', { name: 'Close' }).click();
  await service.dropSockets('rooms');
  let at = Date.now();
  const mia = await service.joinGuest(link2, { name: 'Mia' });
  console.log('joined after', Date.now() - at);
  at = Date.now();
  await requestOf(page, 'Mia').waitFor();
  console.log('cut socket: seen after', Date.now() - at);
  await new Promise((r) => setTimeout(r, 3000));
  const noa = await service.joinGuest(link2, { name: 'Noa' });
  at = Date.now();
  await requestOf(page, 'Mia').getByRole('button', { name: 'Keep waiting' }).click();
  await requestOf(page, 'Noa').waitFor();
  console.log('live: seen after', Date.now() - at);
  await requestOf(page, 'Noa').getByRole('button', { name: 'Decline' }).click();
  await requestOf(page, 'Noa').waitFor({ state: 'detached' });
  const noa2 = await service.joinGuest(link2, { name: 'Noa' });
  await page.getByRole('dialog', { name: 'Noa asked again to join' }).waitFor();
  computer.display.screenshot('test-results/hand-2.png');
  console.log(
    JSON.stringify([
      (await mia.state()).admissionStatus,
      (await noa.state()).admissionStatus,
      (await noa2.state()).admissionStatus,
    ]),
  );
  // restart
  studio.host.kill('SIGTERM');
  await studio.ended;
  const again = computer.start({ env: service.studioEnvironment });
  const page2 = await again.page();
  await signIn(page2, account).catch((e) => console.log('signin', String(e).slice(0, 200)));
  const d2 = await openInviteDialog(page2);
  await new Promise((r) => setTimeout(r, 2000));
  computer.display.screenshot('test-results/hand-3.png');
  console.log('after restart', await d2.getByRole('status').textContent(), (await lena.state()).admissionStatus);
});
