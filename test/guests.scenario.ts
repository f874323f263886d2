/*
 * Follows one guest from the invite link to the restart of the studio. The request arrives while
 * the operator is typing, stays open through other keys, and is finally approved from a desktop
 * notification. After that come backstage messages, the mute and solo keys, and a new name, whose
 * results must all be there when the studio starts again against the same service. The two helpers
 * at the top work the invite dialog.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { startNotifications } from './harness/notifications';
import { runtimeOf } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

const openInviteDialog = async (page: Page) => {
  await page.getByRole('button', { name: 'Add source' }).first().click();
  await page.getByRole('button', { name: 'Guest invite' }).click();
  return page.getByRole('dialog', { name: 'Invite a guest' });
};

const createLink = async (page: Page, places: string): Promise<string> => {
  const dialog = await openInviteDialog(page);
  await dialog.getByRole('combobox', { name: /^Guests allowed/ }).selectOption(places);
  await dialog.getByRole('combobox', { name: /^Guest group/ }).selectOption('On stage');
  await dialog.getByRole('button', { name: /^Create (a new )?link/ }).click();
  // The status has no address until the service has answered. The match is undefined until then,
  // which makes the wait go on, and afterwards it is the text from "http" up to the next space.
  const link = await eventually(async () => (await dialog.getByRole('status').textContent())?.match(/http\S+/)?.[0]);
  await dialog.getByRole('button', { name: 'Close' }).click();
  return link;
};
const requestOf = (page: Page, name: string) => page.getByRole('dialog', { name: `${name} wants to join` });

test('a guest waits until the operator has time, is admitted from the desktop, and is still there after a restart', async ({
  computer,
}) => {
  const { address } = await computer.startKeyring();
  const desktop = await startNotifications(address);
  (await computer.startSound()).addMicrophone('Desk');
  const { page, service, studio } = await startSignedIn(computer);
  const link = await createLink(page, '1');

  const title = page.getByRole('textbox', { name: 'Stream Title' });
  await title.pressSequentially('Harbour ');
  // The markup in the name has to appear as plain characters wherever the name is shown, in the
  // page and in the notification.
  const name = '<b>Tom & Co</b>';
  const tom = await service.joinGuest(link, { name });
  await requestOf(page, name).waitFor();
  // These keys go to whatever has the focus. Had the request taken it, the title would stay at
  // "Harbour " and Enter might answer the guest.
  await page.keyboard.type('film night');
  await page.keyboard.press('Enter');
  expect((await title.inputValue()).trim()).toBe('Harbour film night');
  // The link was made for one guest, and Tom holds that place even though he has not been admitted
  // yet.
  await expect(service.joinGuest(link, { name: 'Ben' })).rejects.toThrow('already in use');

  // The show's shortcuts still work beside the request.
  await title.blur();
  await page.keyboard.press('Control+Shift+4');
  await page.getByText('Chat becomes active when live').waitFor({ state: 'hidden' });
  // Neither the Enter in the title nor the shortcut may have decided about the guest.
  expect((await tom.state()).admissionStatus).toBe('pending');

  // With the window minimized, the guest has to be admitted through the notification alone.
  computer.display.run('xdotool', 'search', '--name', 'VarNelo Vero Desktop', 'windowminimize');
  const notice = await desktop.press('Approve');
  expect(notice).toMatchObject({ program: 'VarNelo Vero Desktop', title: `${name} is waiting to join` });
  await requestOf(page, name).waitFor({ state: 'detached' });
  await eventually(tom.state, ({ admissionStatus }) => admissionStatus === 'approved');

  // The group of the link decides who hears its guests.
  await page.getByRole('button', { name: `${name}: Broadcast - on air` }).waitFor();

  await tom.writeBackstage('When am I on?');
  await page.getByText(`${name}: When am I on?`).waitFor();
  await page.getByRole('textbox', { name: 'Reply backstage' }).pressSequentially('In five ');
  // The message arrives in the middle of a reply. Neither the half-written text nor the focus may
  // be lost, or the guest would not receive "In five minutes" as one line.
  await tom.writeBackstage('Hello?');
  await page.getByText(`${name}: Hello?`).waitFor();
  await page.keyboard.type('minutes');
  await page.keyboard.press('Enter');
  await eventually(tom.state, ({ said }) => said.some((line) => line.includes('In five minutes')));

  await page.getByRole('button', { name: `Mute ${name}`, exact: true }).click();
  await page.getByRole('button', { name: 'Unmute Mic' }).click();
  await page.getByRole('button', { name: 'Solo Mic' }).click();
  const runtime = await runtimeOf(page);
  // The guest is known to the mixer and the sources as "production:" followed by the id, and the
  // new name must replace the old one in the labels after the restart.
  await runtime.evaluate(({ actions }, id) => actions.renameRelaySource(`production:${id}`, 'Dr. Tom'), tom.id);
  // This second link is created just before the studio ends, and the dialog must show the very
  // same one afterwards.
  const next = await createLink(page, '2');
  studio.host.kill('SIGTERM');
  await studio.ended;
  const again = await computer.start({ env: service.studioEnvironment }).page();
  // A guest whom the operator muted stays muted, and not because another channel was soloed then.
  await again.getByRole('button', { name: 'Unmute Dr. Tom', exact: true }).waitFor();
  await again.getByRole('button', { name: 'Solo Mic' }).waitFor();
  const dialog = await openInviteDialog(again);
  await dialog.getByText(next).waitFor();
  await dialog.getByRole('button', { name: 'Copy link', exact: true }).click();
  await dialog.getByRole('button', { name: 'Copied' }).waitFor();
  // The guest stayed connected to the service while the studio was away, and must not have to ask
  // again.
  expect((await tom.state()).admissionStatus).toBe('approved');
  await again.getByRole('button', { name: 'Dr. Tom: Broadcast - on air' }).waitFor();
});
