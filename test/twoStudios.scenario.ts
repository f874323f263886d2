/*
 * Plays Studios, guests and an RTMP server against each other to see who stays in which room. One
 * test runs two Studios on one account and reads from a guest's own recording whose picture
 * reached her; another follows one webinar link through rehearsal, exit and restart; the last ends
 * a Studio on air. Guests of the first two tests count as arrived only when they see a picture,
 * and a guest is gone when her state says that it has ended.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, endVero, goVero } from './harness/broadcast';
import { test } from './harness/enter';
import { createGuestLink, letIn } from './harness/guests';
import { runtimeOf, showPatches, take } from './harness/program';
import { startSecondStudio } from './harness/secondStudio';
import { eventually } from './harness/studio';

test('two Studios of one account: the guest of the hall stays there, whatever the office does, and finds the way back', async ({
  enter,
}) => {
  const { page: hall, service, account, computer } = await enter();
  const { page: office } = await startSecondStudio(service, {}, account);
  // The two rooms differ by colour, red here and blue in the office, which is how the guest's
  // recording is told apart later.
  await showPatches(hall, ['#c02020', 0, 0, 960, 540]);
  await take(hall);
  await showPatches(office, ['#2030c0', 0, 0, 960, 540]);
  await take(office);
  const inHall = await runtimeOf(hall);
  const link = await createGuestLink(inHall, 1);
  const [ana] = await letIn(inHall, service, link, [{ name: 'Ana' }]);
  if (!ana) throw new Error('Ana has come.');

  /** Whose picture Ana has received last. */
  const seenBy = async (guest: typeof ana) => {
    const file = join(computer.home, 'ana.mkv');
    writeFileSync(file, await guest.recording());
    const toPoint = ['-vf', 'scale=1:1', '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-'];
    // Each frame becomes one pixel of three bytes, so the last three are the red, green and blue
    // of the last frame. The hall's #c02020 has 192 red against 32 blue and gives 'hall'; no
    // output would leave 0 against 0 and give 'office'.
    const [red = 0, , blue = 0] = execFileSync('ffmpeg', ['-loglevel', 'quiet', '-i', file, ...toPoint]).subarray(-3);
    return red > blue ? 'hall' : 'office';
  };
  await eventually(ana.state, ({ sees }) => sees, 30_000);

  // The hall records the talk, and the office has a show of its own.
  await hall.getByRole('button', { name: 'Start local recording' }).first().click();
  const server = await addRtmpServer(office, computer, 'Backup');
  await server.listen();
  await goVero(office);
  await endVero(office);
  expect([await seenBy(ana), (await ana.state()).hasEnded]).toEqual(['hall', false]);

  // She leaves by mistake. Nobody is asked, and she is in the picture as before.
  await service.stopDiffering('fresh');
  await ana.leave();
  const back = await service.joinGuest(link, { name: 'Ana' });
  // The same id with the status approved, without any click in the hall, shows that she returned
  // as the guest she was.
  expect([back.id, (await back.state()).admissionStatus]).toEqual([ana.id, 'approved']);
  await eventually(back.state, ({ sees }) => sees, 30_000);
  expect(await inHall.evaluate(({ store }) => store.getState().remoteSources.map(({ visible }) => visible))).toEqual([
    true,
  ]);
});

test('a planned webinar outlives its rehearsal and the end of the Studio, and nobody stays in a room without a host', async ({
  enter,
}) => {
  const { page, service, studio, computer } = await enter();
  await showPatches(page, ['#c02020', 0, 0, 960, 540]);
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await page.getByRole('button', { name: 'Got it' }).click();
  await page.getByRole('button', { name: 'Schedule for later' }).click();
  const plan = page.getByRole('dialog', { name: 'Schedule a webinar' });
  // A date far ahead keeps the webinar from having begun, which the message to guests sent home
  // relies on.
  await plan.getByLabel('Date').fill('2099-05-04');
  await plan.getByRole('button', { name: 'Schedule', exact: true }).click();
  const scheduled = page.getByRole('dialog', { name: 'Webinar scheduled' });
  // The dialog shows the link without its scheme, which is added here.
  const link = `http://${await scheduled.locator('.webinar-plans__link').innerText()}`;
  await scheduled.getByRole('button', { name: 'Done' }).click();

  const open = async (studioPage: Page) => {
    await studioPage.getByRole('button', { name: /^Scheduled webinars/ }).click();
    await studioPage.getByRole('button', { name: 'Open', exact: true }).click();
  };
  const comeIn = async (studioPage: Page, name: string) => {
    // A refused join becomes undefined, so eventually tries again until the link works. The join
    // resolves before the approval, which the host gives in the next step.
    const guest = await eventually(() => service.joinGuest(link, { name }).catch(() => undefined));
    await studioPage.getByRole('button', { name: 'Approve', exact: true }).click();
    await eventually(guest.state, ({ sees }) => sees, 30_000);
    return guest;
  };
  const isSentHome = ({ hasEnded, said }: { hasEnded: boolean; said: string[] }) =>
    hasEnded && said.some((line) => line.includes('It begins on'));

  await open(page);
  const ana = await comeIn(page, 'Ana');
  await page.getByRole('button', { name: 'Leave', exact: true }).click();
  await page.getByRole('button', { name: 'Leave and close' }).click();
  // The guest has to be gone before the same link is opened again for the next one.
  await eventually(ana.state, isSentHome);

  await page.getByRole('radio', { name: 'Webinar' }).click();
  await open(page);
  const ben = await comeIn(page, 'Ben');
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Exit Studio' }).click();
  await page.getByText("The webinar's link works again when you open it.").waitFor();
  await page.getByRole('button', { name: 'Exit Studio' }).click();
  // The first Studio has to have ended before another starts on the same computer, so the plan
  // must have outlived it.
  await studio.ended;
  await eventually(ben.state, isSentHome);

  const again = await computer.start().page();
  await open(again);
  await comeIn(again, 'Cleo');
});

test('"Exit Studio" on air sends the guests home at once', async ({ enter }) => {
  const { page, service, studio, computer } = await enter();
  await showPatches(page, ['#c02020', 0, 0, 960, 540]);
  await take(page);
  const runtime = await runtimeOf(page);
  const [ana] = await letIn(runtime, service, await createGuestLink(runtime, 1), [{ name: 'Ana' }]);
  const server = await addRtmpServer(page, computer, 'Backup');
  await server.listen();
  await goVero(page);
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Exit Studio' }).click();
  await page.getByRole('button', { name: 'Exit Studio' }).click();
  await studio.ended;
  // Five seconds is the measure of "at once" here. The empty object lets the destructuring work if
  // no state comes.
  const { hasEnded } =
    (await eventually(
      async () => ana?.state(),
      (state) => state?.hasEnded === true,
      5000,
    )) ?? {};
  expect(hasEnded).toBe(true);
});
