/*
 * Follows a contribution from one Studio into another show: through a link or code to a second
 * Studio, and into the live of the operator's own phone. The picture starts as coloured patches in
 * the first Studio, and `watchProgram` samples points of a program until the expected colour
 * arrives. Joining takes an answer on the receiving side, and what is prepared reaches the program
 * with `take`, so the order of these steps matters.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { joinProduction } from './harness/contributor';
import { test } from './harness/enter';
import { createGuestLink, letIn } from './harness/guests';
import { runtimeOf, showPatches, take, watchProgram } from './harness/program';
import { startSecondStudio } from './harness/secondStudio';
import { eventually } from './harness/studio';

const figure = (page: Page, name: string) =>
  page.getByRole('region', { name: 'Contributor output' }).locator('div', { hasText: name }).locator('dd');
/**
 * `#336699` is red 51 and blue 153, so it passes. `#882211` is red 136 and blue 17, so it fails.
 * The wide limits leave room for the changes that video coding makes to a colour.
 */
const isBlue = ([red = 0, , blue = 0]: readonly number[]) => blue > 100 && red < 80;

test('a link leads into the show of another Studio, which controls what is on air', async ({ enter }) => {
  const { page, service, computer } = await enter({}, { fullName: 'Omar Operator' });
  const host = await startSecondStudio(service, { fullName: 'Hanna Host' });
  const hosting = await runtimeOf(host.page);
  const link = await createGuestLink(hosting, 2, { allowBackstageChat: true });
  const code = link.split('code=')[1] ?? '';
  await showPatches(page, ['#336699', 0, 0, 960, 540]);
  const own = await runtimeOf(page);
  const [ana] = await letIn(own, service, await createGuestLink(own, 1), [{ name: 'Ana', hasCamera: false }]);
  // False as long as there is no guest or no state yet, so it can be polled from the start.
  const isInShow = async () => {
    const { hears, sees, hasEnded } = (await ana?.state()) ?? {};
    return hears && sees && !hasEnded;
  };
  await eventually(isInShow);

  const env = service.studioEnvironment;
  // This second start with the link ends by itself, and the dialog opens in the Studio that was
  // already running.
  await computer.start({ env, given: [`varnelo-studio://production/join?code=${code}`] }).ended;
  const dialog = page.getByRole('dialog', { name: 'Join a production' });
  await dialog.getByText('Hanna Host').waitFor();
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  // Leaves a drawing tool switched on, to check below that it is back at `select` once the host
  // has the picture in Preview.
  await page.getByRole('button', { name: 'Draw', exact: true }).click();
  // The code is given in lower case and with a dash after the fourth character, as somebody might
  // type it.
  await joinProduction(page, `${code.slice(0, 4)}-${code.slice(4)}`.toLowerCase());

  await host.page
    .getByRole('dialog', { name: 'Omar Operator wants to join' })
    .getByRole('button', { name: 'Approve' })
    .click();
  await figure(page, 'Host tally').getByText('In Preview').waitFor();
  expect(await own.evaluate(({ store }) => store.getState().drawingTool)).toBe('select');
  // The size of the video is missing until pictures arrive, so this waits for a source that really
  // delivers some. Its box then gives the point to watch, the middle of the guest's picture.
  const { x, y, w, h } = await eventually(() =>
    hosting.evaluate(({ store }) => store.getState().remoteSources.find(({ videoWidth }) => videoWidth)),
  );
  await take(host.page);
  const program = await watchProgram(host.page, { guest: [x + w / 2, y + h / 2] });
  await program.until(({ guest }) => isBlue(guest));
  await figure(page, 'Host tally').getByText('Vero', { exact: true }).waitFor();

  await hosting.evaluate(({ actions }) => actions.sendBackstageMessage('Two minutes'));
  await page.getByText('Hanna Host: Two minutes').waitFor();

  // A guest hears and sees the whole show.
  expect(await isInShow()).toBe(true);

  // The next page is no guest of the show, and the host is not left with a frozen picture.
  await page.goto('chrome://crash').catch(() => {});
  // Met when no relay has a `contributionId` any more, and also when no relay is left.
  await eventually(() => hosting.evaluate(({ store }) => store.getState().relays.every((one) => !one.contributionId)));
});

test("the operator's phone gets Vero after each TAKE, and ends the part in its live", async ({ enter }) => {
  const { page, service, account } = await enter();
  await showPatches(page, ['#336699', 0, 0, 960, 540]);
  const phone = await service.startPhoneLive(account.email);
  const request = page.getByRole('dialog', { name: 'Your phone wants this computer on its live' });
  await request.getByText('Press TAKE').waitFor();
  await take(page);
  await request.getByRole('button', { name: "Join my phone's live" }).click();
  await page.getByText("On your phone's live").waitFor();
  await eventually(phone.said, (said) => said.includes('You see the computer.'));

  // The new colour is only prepared here. The program must still be blue in the middle and change
  // with the next TAKE.
  await showPatches(page, ['#882211', 0, 0, 960, 540]);
  const program = await watchProgram(page, { middle: [480, 270] });
  await program.until(({ middle }) => isBlue(middle));
  await take(page);
  await program.until(({ middle }) => !isBlue(middle));

  await phone.end();
  await page.getByText('The live you joined has ended.').waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  // The button to join is back, so the end of the phone's live has also ended the part of this
  // Studio.
  await page.getByRole('button', { name: 'Join production' }).waitFor();
});
