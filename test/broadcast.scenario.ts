/*
 * Plays broadcasts from start to end while the service, a destination or the program itself fails
 * or changes under way. The tests press buttons in the Studio's page, and the harness makes the
 * service refuse requests and opens listeners that receive what a destination is sent. Results are
 * read from both sides: notices and destination chips in the page, arriving or closing streams and
 * the service's request log outside it. A fault is set before the press that is meant to meet it,
 * and a listener handle belongs to one reception, so each new broadcast gets its own.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import {
  addRtmpServer,
  airClock,
  destinationChips,
  endVero,
  goVero,
  pressEndVero,
  pressGoVero,
} from './harness/broadcast';
import { paste } from './harness/clipboard';
import { test } from './harness/enter';
import { runtimeOf } from './harness/program';
import { chooseInSceneMenu } from './harness/recording';
import { startService } from './harness/service';
import { SMALL_PICTURE, signIn, startSignedIn } from './harness/signedIn';
import { eventually } from './harness/studio';

const INGEST = { path: 'webrtc/owner-ingest' };
const END = { path: 'rtmp/end-stream' };

const dialog = (page: Page, name: string) => page.getByRole('alertdialog', { name });
/**
 * The text is read before the press, because the button closes the dialog and takes the text with
 * it.
 */
const readNotice = async (page: Page, title: string): Promise<string> => {
  const text = await dialog(page, title).innerText();
  await dialog(page, title).getByRole('button', { name: 'Got it' }).click();
  return text;
};
/**
 * Compares the whole row in order, so two live destinations must read exactly "Vero,Vero"; a
 * missing, extra or still connecting chip keeps it waiting, for up to 30 seconds.
 */
const chipsBecome = (page: Page, ...chips: string[]) =>
  eventually(
    () => destinationChips(page),
    (shown) => shown.join() === chips.join(),
    30_000,
  );

test('whatever the service does to a start or an end, the operator is told, and can go on and off air', async ({
  enter,
}) => {
  const { page, service, studio, computer } = await enter({ production: SMALL_PICTURE });
  const hall = await addRtmpServer(page, computer, 'Hall');

  // The refusal quotes the stream key on purpose: the notice has to show it masked as ***. Each
  // refusal in this block is used up by the press that follows it.
  await service.refuse(INGEST, { status: 500, message: `Cannot send to ${hall.streamKey}.` });
  await pressGoVero(page);
  expect(await readNotice(page, 'Vero Stream Failed')).toContain('Cannot send to ***.');
  await service.refuse(INGEST, { status: 409, code: 'VERO_OPEN_ON_ANOTHER_DEVICE', title: 'Live on your phone' });
  await pressGoVero(page);
  await readNotice(page, 'Live on your phone');
  // This start gets past the ingest request and fails one step later, when the picture is to be
  // sent.
  await service.refuse({ path: 'webrtc/whip' }, { status: 403 });
  await pressGoVero(page);
  await readNotice(page, 'Vero Stream Failed');
  // A broadcast that was already opened at the service has to be ended again. Exactly one request
  // also shows that the two starts refused at the ingest request sent no end.
  await eventually(async () => (await service.requests(END.path)).length === 1);

  const first = await hall.listen();
  await goVero(page);
  await first.arrives();
  // The refusals have to outlast both attempts to end: the first is answered with Keep, which must
  // leave the chip live, the second with a stop that works without the service's consent.
  await service.refuse({ ...END, times: 3 }, { status: 503 });
  await pressEndVero(page);
  await dialog(page, 'Broadcast Still Vero').getByRole('button', { name: 'Keep Vero' }).click();
  await chipsBecome(page, 'Vero');
  await pressEndVero(page);
  await dialog(page, 'Broadcast Still Vero').getByRole('button', { name: 'Stop sending now' }).click();
  await chipsBecome(page, 'Selected');

  await goVero(page);
  // The service had refused the end, so the first reception is not expected to close before the
  // new start. It has to be over before the second listener is opened.
  await first.closes();
  const second = await hall.listen();
  await second.arrives();
  // Asks the window manager to close the window, as its close button would, so the Studio can
  // still put its question. A kill would skip the dialog.
  computer.display.run('wmctrl', '-c', 'VarNelo');
  await dialog(page, 'Exit Studio?').getByText('Vero now').waitFor();
  // From here on the log holds only what the exit causes. The checks below need that: at least one
  // end request, and no new start.
  await service.clearRequests();
  await dialog(page, 'Exit Studio?').getByRole('button', { name: 'Exit Studio' }).click();
  expect(await studio.ended).toBe(0);
  await second.closes();
  expect(await service.requests(END.path)).not.toEqual([]);
  expect(await service.requests(INGEST.path)).toEqual([]);
  // The key was quoted in a refusal and used for two broadcasts, so both outputs had every chance
  // to contain it.
  expect(computer.log() + studio.output()).not.toContain(hall.streamKey);
});

test('an exit on air is no failure for the next start; after a crash it says how to resume, and sends nothing', async ({
  computer,
}) => {
  const { studio, page, service, account } = await startSignedIn(computer, { production: SMALL_PICTURE });
  const hall = await addRtmpServer(page, computer, 'Hall');
  // Starts the Studio again on the same computer, with the same service and account, so that it
  // finds what the previous run left behind. The cover must be gone before the page can be judged.
  const startAgain = async () => {
    const next = computer.start({ env: service.studioEnvironment });
    const nextPage = await next.page();
    await signIn(nextPage, account);
    await nextPage.locator('.cover').waitFor({ state: 'detached' });
    return { studio: next, page: nextPage };
  };
  const first = await hall.listen();
  await goVero(page);
  await first.arrives();
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Exit Studio' }).click();
  await dialog(page, 'Exit Studio?').getByRole('button', { name: 'Exit Studio' }).click();
  expect(await studio.ended).toBe(0);

  const second = await startAgain();
  // This computer stores no secrets, so the stream key is lost.
  await readNotice(second.page, 'Stream key needed');
  // Counting does not wait, so it only means something after the key notice has been shown and
  // closed. A report of a failed broadcast would be a second dialog here.
  expect(await second.page.getByRole('alertdialog').count()).toBe(0);
  const quay = await addRtmpServer(second.page, computer, 'Quay');
  await quay.listen();
  await goVero(second.page);
  // SIGKILL cannot be handled, so no exit code runs and the broadcast is left open. All processes
  // must be gone before the next start.
  second.studio.host.kill('SIGKILL');
  await eventually(() => computer.processes().length === 0);

  const third = await startAgain();
  expect(await readNotice(third.page, 'Your broadcast has ended')).toContain('press TAKE, turn on your microphone');
  // It stands in the corner, below the dialog.
  await third.page.getByText('Stream key needed', { exact: true }).waitFor();
  // The log was not cleared in this test: one request belongs to the first run, one to the second.
  // A third would mean that the restarted Studio went on air unasked.
  expect(await service.requests(INGEST.path)).toHaveLength(2);
});

test('a lost destination and a lost service come back by themselves, or the broadcast ends with a report', async ({
  computer,
}) => {
  // Kept outside the service, so that the one started after the crash still knows the account.
  const dataFolder = join(computer.home, 'service');
  let service = await startService({ dataFolder });
  // Reads the variable only when the test is over, and so ends the service that replaced the
  // crashed one.
  onTestFinished(() => service.end());
  const page = await computer.start({ env: service.studioEnvironment }).page();
  await signIn(page, await service.createAccount());
  await page.locator('.cover').waitFor({ state: 'detached' });
  const hall = await addRtmpServer(page, computer, 'Hall');
  const quay = await addRtmpServer(page, computer, 'Quay');

  // Only Quay listens at first. Hall must show that it is connecting without holding up the start,
  // and go live once its listener appears.
  await quay.listen();
  await goVero(page);
  await eventually(async () => (await destinationChips(page)).includes('Connecting'));
  await (await hall.listen()).arrives();
  await chipsBecome(page, 'Vero', 'Vero');

  await service.crash();
  await page.getByText('You are off air: VarNelo cannot be reached.').waitFor();
  await chooseInSceneMenu(page, 'Destination recovery');
  const recovery = page.getByRole('dialog', { name: 'Destination recovery' });
  await recovery.getByRole('heading', { name: 'Starting a fresh broadcast session' }).waitFor();
  // The running Studio keeps the settings it was started with, so the new service is given the
  // environment of the old one.
  service = await startService({ dataFolder, env: service.studioEnvironment });
  const restored = await hall.listen();
  await page.getByText('Broadcast restored in a fresh session.').first().waitFor({ timeout: 60_000 });
  await recovery.getByRole('heading', { name: 'The broadcast is on air' }).waitFor();
  await page.keyboard.press('Escape');
  await restored.arrives();
  await endVero(page);
  await restored.closes();

  await goVero(page);
  // Without a reason, the Studio would go on trying.
  await service.stopDiffering('refusal');
  // Three refusals match the three attempts that the Studio makes. They are used up when it gives
  // up, which is why the restart at the end of the test succeeds.
  await service.refuse({ ...INGEST, times: 3 }, { status: 500 });
  const streamId = await (await runtimeOf(page)).evaluate(({ store }) => store.getState().veroStreamId);
  // The reason contains the stream key, so that the copied report has something to leave out.
  await service.emitToStream(streamId, 'stream-failed', { message: `Lost ${hall.streamKey}.` });
  await page.getByText('(attempt 3/3)').waitFor({ timeout: 60_000 });
  expect(await airClock(page).count()).toBe(0);
  const givenUp = dialog(page, 'Broadcast Ended Unexpectedly');
  await givenUp.getByRole('button', { name: 'Copy Diagnostic Report' }).click();
  await givenUp.getByText('Report Copied').waitFor();
  const report = await paste(page);
  // The s flag lets the dots run across line breaks; the three parts must appear in this order.
  expect(report).toMatch(/MEDIA_SERVER_FAILURE.*recoveryAttempts: 3\/3.*destinations: .*Hall/s);
  expect(report).not.toContain(hall.streamKey);

  await givenUp.getByRole('button', { name: 'Restart Broadcast' }).click();
  await airClock(page).waitFor();
});

test('picture and sound find the service on this computer without a network, too', async ({ enter }) => {
  const { page } = await enter({ production: SMALL_PICTURE });
  const foundAddresses = await page.evaluate(async () => {
    const peer = new RTCPeerConnection();
    // Without media or a channel the connection would have nothing to negotiate and would gather
    // no addresses.
    peer.createDataChannel('');
    const found: (string | null | undefined)[] = [];
    const isDone = new Promise<void>((resolve) => {
      // Set before the local description, which starts the gathering. A candidate of null marks
      // its end, so the list is complete when the promise resolves.
      peer.onicecandidate = ({ candidate }) => (candidate ? found.push(candidate.address) : resolve());
    });
    await peer.setLocalDescription();
    await isDone;
    peer.close();
    return found;
  });
  expect(foundAddresses).toContain('127.0.0.1');
});

test('a server that drops the show after seconds is named with its key, which can be corrected on air', async ({
  enter,
}) => {
  const { page, computer } = await enter({ production: SMALL_PICTURE });
  const hall = await addRtmpServer(page, computer, 'Hall');
  const refusing = await hall.listen();
  await goVero(page);
  await chipsBecome(page, 'Vero');
  // Killing the listener breaks the connection from the server's side, just after the destination
  // was shown as live.
  refusing.process.kill('SIGKILL');
  const notice = page.getByRole('alert').filter({ hasText: 'Nobody receives your show.' });
  await notice.getByText('Check the key').waitFor();

  // Listens before the key is saved, so that the corrected destination finds a server at its first
  // try.
  const taking = await hall.listen();
  await page.getByRole('button', { name: 'Edit Hall' }).click();
  await page.getByRole('textbox', { name: 'Stream key' }).fill('corrected');
  await page.getByRole('button', { name: 'Save destination' }).click();
  await notice.waitFor({ state: 'detached' });
  // One chip, and live: the edit replaced the destination in the running broadcast and did not add
  // another.
  expect(await destinationChips(page)).toEqual(['Vero']);
  await taking.arrives();
  await endVero(page);
});

test('a changed selection reaches the running broadcast without a gap for destinations that stay', async ({
  enter,
}) => {
  const { page, computer } = await enter({ production: SMALL_PICTURE });
  const hall = await addRtmpServer(page, computer, 'Hall');
  const web = await addRtmpServer(page, computer, 'Web');
  const toHall = await hall.listen();
  const toWeb = await web.listen();
  await goVero(page);
  await toHall.arrives();
  await toWeb.arrives();

  // Club is added on air and Web deselected, but the broadcast stays as it was until the changes
  // are applied. Hall and Club then make the two live chips.
  const club = await addRtmpServer(page, computer, 'Club');
  const toClub = await club.listen();
  await page.locator('.destinations__manage').click();
  await page.getByRole('button', { name: 'Manage Custom RTMP' }).click();
  await page.getByRole('button', { name: 'Selected: Web' }).click();
  await page.getByRole('button', { name: 'Close Destinations' }).click();
  await page.getByRole('button', { name: 'Apply live changes', exact: true }).click();
  await toClub.arrives();
  await toWeb.closes();
  await chipsBecome(page, 'Vero', 'Vero');
  // The exit code is null while the process runs. Hall's listener has not ended, so its reception
  // went on through the change.
  expect(toHall.process.exitCode).toBeNull();
  await page.getByRole('button', { name: 'Apply live changes', exact: true }).waitFor({ state: 'detached' });
  await endVero(page);
});
