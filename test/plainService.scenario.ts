/*
 * Interrupts shows, guests and webinars and checks that they come back as they were. The tests
 * look from two sides: the page's store, read through its runtime, tells what the Studio believes,
 * and the request log of the service tells what was really asked of it. Helpers inside each test
 * are used both before and after the break, so both states are measured in the same way. A page
 * that has crashed is replaced by a new one, which is why several helpers take the page as an
 * argument.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, airClock, destinationChips, goVero, pressEndVero } from './harness/broadcast';
import { test } from './harness/enter';
import { createGuestLink, letIn } from './harness/guests';
import { freePort, startDestination } from './harness/media/server';
import { type Color, runtimeOf, type SeenFrame, take, watchProgram } from './harness/program';
import { SMALL_PICTURE } from './harness/signedIn';
import { eventually, PAGES } from './harness/studio';
import { scheduleWebinar } from './harness/webinar';

const EVERYTHING = { production: SMALL_PICTURE, plain: 'all' } as const;
const RED = '#c02020';
/**
 * RED is 192, 32, 32, so the limits of 120 and 90 leave room for the changes that video coding
 * makes to a color.
 */
const isRed = ([red, , blue]: Color): boolean => red > 120 && blue < 90;

test('a show to a platform and to an own server survives a lost line, and ends slowly', async ({ enter }) => {
  const port = await freePort();
  const rtmpAddress = `rtmp://127.0.0.1:${port}/live`;
  const { page, service, computer } = await enter(EVERYTHING, { rtmpAddress });
  const hall = await addRtmpServer(page, computer, 'Hall');
  await page.locator('.destinations__manage').click();
  await page.getByRole('button', { name: 'Manage YouTube' }).click();
  await page.getByRole('button', { name: 'Add: Harbour Radio Extra' }).click();
  await page.getByRole('button', { name: 'Close Destinations' }).click();
  // Starts both receivers and resolves when the two are done. Callers keep the promise, make the
  // show send, and only then await it; awaiting it first would wait for a stream that nobody has
  // begun.
  const listen = () =>
    Promise.all([
      startDestination(port, `${computer.home}/platform.flv`),
      hall.listen().then(({ arrives }) => arrives()),
    ]);
  const areBothVero = () =>
    eventually(
      () => destinationChips(page),
      (chips) => chips.join() === 'Vero,Vero',
    );
  // Counts the uploads that the page has asked for. One is expected for two destinations, so they
  // have to share it.
  const broadcasts = async () => (await service.requests('webrtc/owner-ingest')).length;

  const first = listen();
  await goVero(page);
  await first;
  await areBothVero();
  expect(await broadcasts()).toBe(1);

  await service.setMediaDown(true);
  await page.getByText('You are off air').first().waitFor();
  // The same port is used a second time, so this waits for the page to be off air. It also comes
  // before the media is back, so that the returning show finds somebody listening.
  const second = listen();
  await service.setMediaDown(false);
  await second;
  await areBothVero();

  await pressEndVero(page);
  await page.getByRole('alertdialog', { name: 'Broadcast Still Vero' }).waitFor();
  // Escape is the last input here. The clock has to go without another press.
  await page.keyboard.press('Escape');
  await airClock(page).waitFor({ state: 'detached' });
  // Compared with itself and not with a fixed number, because the lost line may have caused more
  // than one new upload. What counts is that none follows after the end.
  const begun = await broadcasts();
  await page.waitForTimeout(3000);
  expect(await broadcasts()).toBe(begun);
});

test('a guest stays on Vero while muted, is back after a crash of the page, and is not there twice when she joins again', async ({
  enter,
}) => {
  const { page, service, studio, computer } = await enter(EVERYTHING);
  const link = await createGuestLink(await runtimeOf(page), 2);
  // Lets the guest in on the given page and fails at once if nobody came, instead of in a later
  // wait.
  const come = async (now: Page) => {
    const [guest] = await letIn(await runtimeOf(now), service, link, [{ name: 'Ada', color: RED }]);
    if (!guest) throw new Error('Nobody has come.');
    return guest;
  };
  const shown = async (now: Page) =>
    (await runtimeOf(now)).evaluate(({ store }) => store.getState().remoteSources.filter(({ visible }) => visible));
  const watch = async (now: Page, bus: 'program' | 'preview') => {
    // While no source is visible, or its video has no width yet, the condition is falsy and the
    // wait goes on. The zeros only satisfy the type.
    const [{ x, y, w, h } = { x: 0, y: 0, w: 0, h: 0 }] = await eventually(
      () => shown(now),
      ([ada]) => ada?.videoWidth,
    );
    // The point lies 12 units inside the right edge, at half height: a box at x 0, y 0 of 960 by
    // 540 is sampled at 948, 270.
    return watchProgram(now, { ada: [x + w - 12, y + h / 2] }, bus);
  };
  const isSeen = ({ ada: color }: SeenFrame<'ada'>) => isRed(color);

  const ada = await come(page);
  await eventually(ada.state, ({ tallyState }) => tallyState === 'preview');
  // Cleared while she is already on Preview, so that the count below covers only the take. Zero
  // then means that going on air uses the connection that is there.
  await service.clearRequests();
  const connections = async () => (await service.requests('webrtc/whep/')).length;
  await take(page);
  const program = await watch(page, 'program');
  await program.until(isSeen);
  await eventually(ada.state, ({ tallyState }) => tallyState === 'program');
  expect(await connections()).toBe(0);
  await page.getByRole('button', { name: 'Mute Ada', exact: true }).click();
  await eventually(ada.state, ({ controls }) => (controls as { audioMuted: boolean }).audioMuted);
  await page.waitForTimeout(12_000);
  // All frames gathered during the twelve seconds are checked, so a single one without her red
  // fails and is shown in the message.
  expect((await program.until(isSeen)).filter((frame) => !isSeen(frame))).toEqual([]);
  // She sends anew because she is muted, and then without a sound.
  expect(await connections()).toBeLessThan(3);

  // From here on the old page and its watcher are of no use. The guest herself is not part of the
  // page, so she goes on.
  computer.signal(PAGES);
  const next = await studio.page();
  await next.getByRole('button', { name: 'Unmute Ada', exact: true }).waitFor();
  // Off air, a show begins anew on Preview.
  await (await watch(next, 'preview')).until(isSeen);

  await ada.vanish();
  // She gets a new id. Joining the ids of all visible sources proves that the old one is gone too:
  // a leftover would make the text longer than the single expected entry.
  const back = await come(next);
  expect(back.id).not.toBe(ada.id);
  await eventually(
    () => shown(next),
    (sources) => sources.map(({ relayId }) => relayId).join() === `production:${back.id}`,
  );
  // The operator has muted her, and has not taken it back.
  await next.getByRole('button', { name: 'Unmute Ada', exact: true }).waitFor();
});

test('two phones of the same person, each with its own link, keep their places and their mute over a break', async ({
  enter,
}) => {
  const { page, service } = await enter(EVERYTHING);
  const runtime = await runtimeOf(page);
  const links = [await createGuestLink(runtime, 1), await createGuestLink(runtime, 1)];
  // The links are used one after the other, so the first phone in the result always belongs to the
  // first link.
  const comeIn = async () => {
    const phones = [];
    for (const link of links) phones.push(...(await letIn(runtime, service, link, [{ name: 'Ines' }])));
    return phones;
  };
  // Gives place, visibility and mute in the order of the phones. The ids are handed over as an
  // argument, because the function runs in the page and cannot see the variables out here. A phone
  // without a source gives undefined values instead of an error.
  const look = (phones: readonly { id: string }[]) =>
    runtime.evaluate(
      ({ store }, ids) => {
        const { remoteSources, channels } = store.getState();
        return ids.map((id) => {
          const { x, y, visible } = remoteSources.find(({ relayId }) => relayId === `production:${id}`) ?? {};
          return { x, y, visible, isMuted: channels[`guest:${id}`]?.muted };
        });
      },
      phones.map(({ id }) => id),
    );

  const before = await comeIn();
  await runtime.evaluate(
    ({ actions }, id) => actions.setRemoteContributionAudioMuted(id, true),
    `production:${before[0]?.id}`,
  );
  const looks = await look(before);
  expect(looks.map(({ isMuted }) => isMuted)).toEqual([true, false]);
  for (const phone of before) await phone.leave();
  // By the uses of the links, the Studio tells who comes by which of them.
  const areLinksFree = () =>
    runtime.evaluate(({ store }) =>
      store.getState().relays.every(({ contributionId, inviteUseCount }) => !contributionId && !inviteUseCount),
    );
  await eventually(areLinksFree, Boolean);

  const after = await comeIn();
  // Both ids are new, so equal looks afterwards cannot come from the ids. They have to be tied to
  // the links.
  expect(after.map(({ id }) => before.some((phone) => phone.id === id))).toEqual([false, false]);
  expect(await look(after)).toEqual(looks);
});

test('a scheduled webinar keeps its link through a rehearsal, and its audience sees and hears the show', async ({
  enter,
}) => {
  const { page, service } = await enter(EVERYTHING);
  const dialog = (name: string) => page.getByRole('dialog', { name, exact: true });
  const link = await scheduleWebinar(page);

  // Used twice, for the rehearsal and for the show. The guest joins only after the second opening,
  // with the link that was made before the first.
  const open = async () => {
    await page.getByRole('button', { name: /^Scheduled webinars/ }).click();
    await dialog('Scheduled webinars').getByRole('button', { name: 'Open', exact: true }).click();
    await page.getByText('Webinar open').waitFor();
  };
  await open();
  await page.getByRole('button', { name: 'Leave', exact: true }).click();
  await page.getByRole('button', { name: 'Leave and close' }).click();
  await page.getByRole('radio', { name: '2 Screens' }).waitFor();
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await open();
  const ben = await service.joinGuest(`http://${link}`, { name: 'Ben' });
  await page.getByRole('button', { name: 'Approve' }).click();
  // Picture and sound are both required in the same state.
  await eventually(ben.state, ({ sees, hears }) => sees && hears);
});
