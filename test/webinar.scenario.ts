/*
 * Plays a webinar from both ends: the host works in the Studio's page, and guests come through the
 * invite link and act through the handles of service.joinGuest. What one side does is checked on
 * the other, in a guest's state, in the host's panel, or in the colour of the program. The order
 * is fixed: the webinar must exist before it has a link, and guests are approved before they are
 * expected to see anything. Two scenarios create it at once, the other plans it for later.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from './harness/enter';
import { type Color, runtimeOf, showPatches, take, watchProgram } from './harness/program';
import { openWindow } from './harness/screens';
import { eventually } from './harness/studio';
import { scheduleWebinar } from './harness/webinar';

/**
 * Takes the page as an argument because the first scenario goes on in a new page after its
 * restart.
 */
const panelOf = (page: Page) => page.getByRole('region', { name: 'People, destinations and chat' });
/**
 * Green is ignored. Ana's #c02020 has 192 red and 32 blue and passes; Ben's #2030c0 is the reverse
 * and passes isBlue. The patch #336699, with 51 red and 153 blue, counts as blue as well.
 */
const isRed = ([red, , blue]: Color): boolean => red > 120 && blue < 90;
const isBlue = ([red, , blue]: Color): boolean => blue > 120 && red < 90;
/**
 * Polls the store until a relay with a webinar role has an invite address; an empty string counts
 * as not yet there.
 */
const linkIn = async (page: Page): Promise<string> => {
  const runtime = await runtimeOf(page);
  const find = () =>
    runtime.evaluate(({ store }) => store.getState().relays.find((one) => one.inviteWebinarRole)?.inviteUrl ?? '');
  return eventually(find, Boolean);
};

test('a webinar: one link, an audience that writes and speaks, a restart, and back to the Studio as it was', {
  tags: ['main'],
}, async ({ enter }) => {
  const { page, service, studio, computer } = await enter();
  // This patch is a marker: it has to be found again in the Studio after the webinar has ended.
  await showPatches(page, ['#336699', 0, 0, 960, 540]);
  await take(page);
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await page.getByRole('button', { name: 'Got it' }).click();
  await page.getByRole('button', { name: 'Copy invite link' }).click();
  await page.getByRole('button', { name: 'No, create now' }).click();
  await page.getByRole('button', { name: 'Copied' }).first().waitFor();
  const link = await linkIn(page);

  // Nobody is on stage, but the audience has a picture and a sound.
  const people = [
    { name: 'Ana', color: '#c02020' },
    { name: 'Ben', color: '#2030c0' },
  ];
  const [ana, ben] = await Promise.all(people.map((person) => service.joinGuest(link, person)));
  if (!ana || !ben) throw new Error('Two have come.');
  const panel = panelOf(page);
  await panel.getByRole('button', { name: 'Approve all' }).click();
  await eventually(ben.state, ({ sees, hears }) => sees && hears, 30_000);

  await ana.act({ handRaised: true });
  await panel.getByRole('button', { name: 'Invite to speak' }).click();
  // The host counts too: the two are the host and Ana, and Ben is the one guest left in the
  // audience.
  await panel.getByText('On stage · 2').waitFor();
  await page.getByText('2 on stage · 1 guest · 0 waiting').waitFor();
  await panel.getByRole('button', { name: 'Turn off Ana' }).first().click();
  await eventually(ana.state, ({ hasMicrophone }) => !hasMicrophone);
  // The host can switch her microphone off directly but has to ask for it to come back, so her own
  // state is checked after each step.
  await panel.getByRole('button', { name: 'Ask Ana to turn on their microphone' }).click();
  await panel.getByRole('button', { name: "Turn off Ana's microphone" }).waitFor();
  await eventually(ana.state, ({ hasMicrophone }) => hasMicrophone);
  await eventually(ben.state, ({ said }) => said.includes('Ana is talking.'));

  // Ana makes room in the very frame in which Ben appears.
  const program = await watchProgram(page, { right: [720, 200], above: [720, 60] });
  // The two points share a column. Ana alone covers both; once Ben appears, he covers the lower
  // one, and the upper one shows neither of them.
  await ana.change({ hasCamera: true });
  await program.until(({ right, above }) => isRed(right) && isRed(above));
  const giveBen = async (role: string) => {
    await panel.getByRole('button', { name: 'Manage Ben' }).click();
    await page.getByRole('menuitemradio', { name: role }).click();
  };
  await giveBen('Speaker');
  await ben.change({ hasCamera: true });
  const frames = await program.until(({ right }) => isBlue(right));
  // A frame is wrong if Ben reaches the upper point, or if he is at the lower one while Ana is
  // still at the upper: right blue, above red.
  expect(frames.filter(({ right, above }) => isBlue(above) || (isBlue(right) && isRed(above)))).toEqual([]);
  // He comes back as he came, and not with an empty tile.
  await giveBen('Guest');
  await panel.getByText('On stage · 2').waitFor();
  await program.until(({ right }) => isRed(right));
  await giveBen('Speaker');
  const returned = await program.until(({ right }) => isBlue(right));
  // An empty tile would be nearly black, below 40 in each channel. Ana's and Ben's colours both
  // reach 192 in one channel, far above that.
  expect(returned.filter(({ right }) => Math.max(...right) < 40)).toEqual([]);

  await ben.act({ chat: 'Hello everybody' });
  // The shortcuts for the Studio's panels open those of the webinar.
  await page.keyboard.press('Control+Shift+4');
  await panel.getByText('Hello everybody').waitFor();
  await panel.getByRole('textbox', { name: 'Message everyone' }).fill('Welcome');
  await page.keyboard.press('Enter');
  await eventually(ben.state, ({ said }) => said.some((line) => line.endsWith('Welcome')));
  // Without the service's events, the Studio asks on its own.
  await service.dropSockets('rooms', { sentAway: true });
  await ben.act({ question: 'When is lunch?' });
  await page.getByRole('button', { name: 'Q&A' }).click();
  await panel.getByText('When is lunch?').waitFor();

  // A hard kill leaves the Studio no time to save or to sign off. What the next start shows must
  // have been stored before, or come from the service.
  studio.host.kill('SIGKILL');
  await studio.ended;
  const again = await computer.start().page();
  const room = panelOf(again);
  await room.getByText('Hello everybody').waitFor();
  // The same link as before, so an invitation already sent out stays good after the restart.
  expect(await linkIn(again)).toBe(link);
  await room.getByRole('tab', { name: 'People' }).click();
  await room.getByText('On stage · 3').waitFor();

  const productionId = await (await runtimeOf(again)).evaluate(({ store }) => store.getState().remoteProduction?.id);
  // Ending goes through the service. When it is refused, the webinar has to go on for Ben, and the
  // same button must work on the second press.
  await service.refuse({ path: `productions/${productionId}/end` }, { status: 503, message: 'Not now.' });
  await again.getByRole('radio', { name: 'VarNelo' }).click();
  await again.getByRole('button', { name: 'End for everyone' }).click();
  await again.getByText('Not now.').waitFor();
  expect((await ben.state()).hasEnded).toBe(false);
  await again.getByRole('button', { name: 'End for everyone' }).click();
  await again.getByRole('radio', { name: '2 Screens' }).waitFor();
  await eventually(ben.state, ({ hasEnded }) => hasEnded);
  await again.getByText('#336699').first().waitFor();
});

test('a webinar can be planned, has a link at once, and can be canceled', async ({ enter }) => {
  const { page } = await enter();
  const dialog = (name: string) => page.getByRole('dialog', { name, exact: true });
  const link = await scheduleWebinar(page);

  const listed = page.getByRole('button', { name: /^Scheduled webinars/ });
  await listed.getByText('1').waitFor();
  await listed.click();
  await dialog('Scheduled webinars').getByText('Harbour talk').waitFor();
  const entry = () => fetch(`http://${link}`);
  expect((await entry()).status).toBe(200);

  // It is a production of its own, and the page that dies in it comes back to it.
  const openRoom = async () =>
    (await runtimeOf(page)).evaluate(({ store }) => {
      // Gives the id only for a planned production that is open, and otherwise undefined, which
      // keeps eventually polling. The runtime is fetched on each call, since a handle from before
      // the reload would be dead.
      const { id, webinar } = store.getState().remoteProduction ?? {};
      return webinar?.scheduledFor && webinar.state === 'open' ? id : undefined;
    });
  await dialog('Scheduled webinars').getByRole('button', { name: 'Open', exact: true }).click();
  const room = await eventually(openRoom, Boolean);
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  expect(await eventually(openRoom, Boolean)).toBe(room);
  await page.getByRole('radio', { name: 'VarNelo' }).click();
  await page.getByRole('button', { name: 'Leave' }).last().click();
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await listed.click();

  await page.getByRole('button', { name: 'Cancel Harbour talk' }).click();
  await page.getByRole('alertdialog', { name: 'Cancel this webinar?' }).getByRole('button').last().click();
  await dialog('Scheduled webinars').getByText('No webinars scheduled.').waitFor();
});

test('the host takes back a window that was shared by mistake, and reads when the room sees nothing', async ({
  enter,
}) => {
  const { page, service, computer } = await enter();
  // Plain red, so that isRed can tell the shared window from the rest of the stage.
  await openWindow(computer, 'Private letters', 'color=red:size=640x360:rate=10');
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await page.getByRole('button', { name: 'Got it' }).click();
  await page.getByRole('button', { name: 'Copy invite link' }).click();
  await page.getByRole('button', { name: 'No, create now' }).click();
  await page.getByRole('button', { name: 'Copied' }).first().waitFor();
  const ben = await service.joinGuest(await linkIn(page), { name: 'Ben' });
  await panelOf(page).getByRole('button', { name: 'Approve' }).click();
  await eventually(ben.state, ({ sees }) => sees, 30_000);
  await page.getByText('The room sees an empty picture').waitFor();

  const dock = page.getByRole('region', { name: 'Webinar controls' });
  const share = dock.getByRole('button', { name: 'Share' });
  await share.click();
  const picker = page.getByRole('dialog', { name: 'Share your screen' });
  await picker.getByLabel('Share computer sound when available').setChecked(false);
  await picker.getByRole('button', { name: 'Private letters' }).click();
  await picker.getByRole('button', { name: 'Start sharing' }).click();
  const program = await watchProgram(page, { middle: [480, 270] });
  await program.until(({ middle }) => isRed(middle));
  // With a screen shared, the same button opens a menu instead of the picker.
  await share.click();
  await page.getByRole('menuitem', { name: 'Hide last screen' }).click();
  await program.until(({ middle }) => !isRed(middle));
  await share.click();
  expect(await page.getByRole('menuitem', { name: 'Hide last screen' }).isDisabled()).toBe(true);
  await page.keyboard.press('Escape');

  await ben.act({ handRaised: true });
  await dock.getByRole('button', { name: 'Chat' }).click();
  await dock.getByRole('button', { name: 'Hands' }).click();
  await panelOf(page).getByRole('tab', { name: 'Hands', selected: true }).waitFor();

  // The pressed question stays under the pointer, so that a second press cannot hit the next one.
  for (const question of ['First?', 'Second?', 'Third?']) await ben.act({ question });
  await dock.getByRole('button', { name: 'Q&A' }).click();
  const questions = panelOf(page).locator('.question');
  const texts = () => questions.locator('p:nth-child(2)').allInnerTexts();
  await questions.nth(2).waitFor();
  const asked = await texts();
  // Looks the button up by position at each use, so answer(0) acts on whichever question is first
  // at that moment.
  const answer = (index: number) => questions.nth(index).getByRole('button', { name: /as answered/ });
  await answer(0).click();
  await questions.first().getByRole('button', { name: 'Reopen' }).waitFor();
  expect(await texts()).toEqual(asked);
  // Once the pointer has left, the answered question moves to the end: a, b, c becomes b, c, a.
  await page.mouse.move(600, 300);
  const [first = '', ...others] = asked;
  await eventually(texts, (now) => now.join() === [...others, first].join());
  // A key press does not move the pointer, so nothing holds the question in place: b leaves the
  // top, and c, which is others[1], becomes the first.
  await answer(0).press('Enter');
  await eventually(texts, (now) => now[0] === others[1]);

  // With the media down, the host must be told that the room gets nothing, and afterwards Ben must
  // see again without joining anew.
  await service.setMediaDown(true);
  await page.getByText('The room sees and hears nothing. Reconnecting…').waitFor();
  await service.setMediaDown(false);
  await page.getByText('The room sees this stage').waitFor();
  await eventually(ben.state, ({ sees }) => sees, 30_000);
});
