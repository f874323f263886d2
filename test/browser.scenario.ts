/*
 * Runs the Studio in an ordinary browser tab and checks what a tab must survive without an
 * installation: sign-in through a popup, reloads, a second tab, and sound that needs a press.
 * Playwright drives the page, the service supplies codes and faults, and the test reads the
 * browser's own storage to see what was kept there. Reloads on air follow a fixed order: the wait
 * for the browser's question is set up first, the reload is started without awaiting it, and it is
 * awaited only after the question is accepted.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, goVero } from './harness/broadcast';
import { createGuestLink, letIn } from './harness/guests';
import { runtimeOf, take } from './harness/program';
import { startService } from './harness/service';
import { signIn, signOut, skipDeviceSetup } from './harness/signedIn';
import { expectMaster, removeInput, SILENT, strip } from './harness/sound';
import { addText, chooseSourceKind, paintPicture } from './harness/sources';
import { eventually, test } from './harness/studio';
import { studioWindow } from './harness/windows';

/** Signs in as somebody whom the service already knows, which takes a code. */
const signInWithGoogle = async (page: Page, nextCode: () => Promise<string>) => {
  // The wait begins before the press, since a popup that opens at once would otherwise be missed.
  const opened = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Continue with Google' }).click();
  const popup = await opened;
  await popup.getByRole('button', { name: 'Allow' }).click();
  // The code is asked for only when its field is there, so it is the newest one.
  await popup.getByLabel('Code').fill(await nextCode());
  await popup.getByRole('button', { name: 'Continue' }).click();
};

/** Everything that pages of this address have stored, as the browser's own tools would show it. */
const storedText = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const settled = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    // Local and session storage are spread into plain objects, which makes their entries visible
    // to JSON.
    const found: unknown[] = [{ ...localStorage }, { ...sessionStorage }];
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name));
      for (const table of database.objectStoreNames)
        found.push(await settled(database.transaction(table).objectStore(table).getAll()));
      // An open connection would block the Studio's own page from upgrading or deleting its
      // database.
      database.close();
    }
    // A stored string that is itself JSON gets its quotes escaped again. A file name at the end of
    // a value is then followed by a backslash and a quote, not by a quote alone; the wait for
    // Quay.png uses this to tell serialized text from a plain record.
    return JSON.stringify(found);
  });

test('an operator without an installation signs in with Google, keeps a picture and a monitor over a reload, and is invited', async ({
  computer,
}) => {
  const service = await startService();
  const browser = await computer.startInBrowser({ env: service.studioEnvironment });
  const page = await browser.page();
  // Google confirms her address, so this is her account.
  const account = await service.createAccount({ email: 'mara@harbour-radio.example', fullName: 'Mara Lind' });
  await page.getByLabel('Password').waitFor();
  await skipDeviceSetup(page, account);
  const nextCode = () => service.nextCode(account.email);
  await signInWithGoogle(page, nextCode);
  await page.locator('.cover').waitFor({ state: 'detached' });
  const runtime = await runtimeOf(page);
  const link = await createGuestLink(runtime, 2);

  await chooseSourceKind(page, 'Image');
  const dialog = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Import image' }).click();
  await (await dialog).setFiles(paintPicture(computer, 'Quay.png'));
  const picture = page.getByAltText('Custom scene layer');
  await picture.waitFor();
  // The library has it at once, the production a moment later.
  await eventually(
    () => storedText(page),
    (text) => text.includes('-Quay.png\\"'),
  );

  await page.getByRole('button', { name: 'Vero Monitor', exact: true }).click();
  const monitor = await studioWindow(page, 'program');
  const vero = monitor.getByRole('img', { name: 'Vero output' });
  await vero.waitFor();
  // Somebody sees the show, so no other tab takes it over, and the browser asks before this one closes.
  await letIn(runtime, service, link, [{ name: 'Ana' }]);
  const second = await page.context().newPage();
  await second.goto(browser.address);
  await second.getByText("You're live in another tab").waitFor();
  await second.close();
  // Begins to watch before the reload, because the monitor's picture may be gone only briefly. The
  // window must lose it and then get it back.
  const isDark = vero.waitFor({ state: 'detached' });
  const asked = page.waitForEvent('dialog');
  // Not awaited here: the reload cannot go on until the browser's question is answered, so waiting
  // now would block the test for good.
  const isLoaded = page.reload();
  await (await asked).accept();
  await isLoaded;
  await isDark;
  await vero.waitFor();
  const menu = page.getByRole('button', { name: 'Account menu' });
  await menu.waitFor();
  // The session outlived the reload, yet its token must not be readable in the storage.
  expect(await storedText(page)).not.toContain('refreshToken');
  await page.locator('.cover').waitFor({ state: 'detached' });
  // The element may be there before its data. Its natural width becomes 640 only when the stored
  // picture has been loaded and decoded.
  await eventually(() => picture.evaluate((shown: HTMLImageElement) => shown.naturalWidth === 640));

  // Requests to sign out get no answer from now on. The page must still return to the sign-in
  // form, close the monitor and stay signed out over a reload.
  await service.hang({ path: 'auth', times: 100 });
  await signOut(page);
  await page.getByLabel('Password').waitFor();
  await eventually(() => monitor.isClosed());
  await page.reload();
  await page.getByLabel('Password').waitFor();

  // The faults must go first, or the sign-in as a guest would hang as well.
  await service.clearFaults();
  await page.goto(link);
  await page.getByRole('link', { name: 'join in this browser' }).click();
  await signInWithGoogle(page, nextCode);
  await page.getByRole('dialog', { name: 'Join a production' }).getByText('Mara Lind').waitFor();
  // The invitation arrived in the address; after joining, no query may remain there.
  expect(new URL(page.url()).search).toBe('');
});

test('a page that is reloaded on air resumes, once the browser allows its sound', async ({ computer }) => {
  const service = await startService();
  const browser = await computer.startInBrowser({ env: service.studioEnvironment });
  const page = await browser.page();
  await signIn(page, await service.createAccount());
  await page.locator('.cover').waitFor({ state: 'detached' });
  await addText(page, 'Harbour Nights');
  await take(page);
  const { listen, streamKey } = await addRtmpServer(page, computer, 'Harbour');
  const first = await listen();
  await goVero(page);
  await first.arrives();
  expect(await storedText(page)).not.toContain(streamKey);

  const starts = async () => (await service.requests('webrtc/owner-ingest')).length;
  // The listener for the resumed broadcast is ready before the reload, so its first picture is not
  // lost.
  const second = await listen();
  const asked = page.waitForEvent('dialog');
  // Waits only until the new document is in place. What follows has to happen before anything
  // presses the page.
  const isLoaded = page.reload({ waitUntil: 'commit' });
  await (await asked).accept();
  await isLoaded;
  // Everything that the driver does counts as a press.
  await browser.letGo();
  // The driver has let go of the page, so the text is read and the key pressed from outside,
  // through the browser and the display.
  await browser.says('Click anywhere to go on air again');
  // Still the one start from before the reload: the page asks first and sends nothing until the
  // key is pressed. Then the count becomes 2.
  expect(await starts()).toBe(1);
  computer.display.run('xdotool', 'key', 'Return');
  await eventually(starts, (count) => count === 2, 30_000);
  await second.arrives();
});

test('a tab that is shared with its sound is heard on Vero', async ({ computer }) => {
  await computer.startSound();
  const service = await startService();
  const browser = await computer.startInBrowser({
    env: service.studioEnvironment,
    browserSwitches: ['--auto-select-tab-capture-source-by-title=Film', '--autoplay-policy=no-user-gesture-required'],
  });
  const page = await browser.page();
  await signIn(page, await service.createAccount());
  await page.locator('.cover').waitFor({ state: 'detached' });
  const film = await page.context().newPage();
  await film.setContent('<title>Film</title><h1>Film</h1>');
  await film.evaluate(() => {
    const context = new AudioContext();
    const voice = new OscillatorNode(context, { frequency: 1800 });
    // A gain of 0.25 is 20 × log10(0.25), about -12 dB, the level expected on the master at the
    // end.
    voice.connect(new GainNode(context, { gain: 0.25 })).connect(context.destination);
    voice.start();
  });
  // The film's tab was opened last and lies in front; the operator has to share from the Studio's
  // tab.
  await page.bringToFront();
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }) => actions.startSystemAudio());
  await strip(page, 'Computer sound').waitFor();
  // The browser has not taken the operator to the shared tab. It never does so while the tab is shared already.
  expect(computer.display.run('wmctrl', '-l')).toContain('VarNelo Vero');
  // Otherwise the tone could reach the master as computer sound, and the checks below would not
  // show where it came from.
  await removeInput(page, 'Computer sound');

  await runtime.evaluate(({ actions }) => actions.startScreenShare(null));
  await page.getByText('Screen · audio included').waitFor();
  // The shared tab is only on Preview so far, so its sound must stay off the master until the
  // TAKE.
  await expectMaster(page, { 1800: SILENT });
  await take(page);
  await expectMaster(page, { 1800: -12 });
});
