/*
 * Follows new accounts through their first start: with cameras and sound, without devices, and
 * with a sudden end of the Studio. A shared helper starts a service, creates an account and signs
 * in through the form, which leaves the page at the device setup. From there each test checks the
 * setup, enters the Studio and looks at what remains later.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { cameraLabel, fakeCameras } from './harness/cameras';
import { startService } from './harness/service';
import { enterStudio } from './harness/signedIn';
import { addText, sourceRow } from './harness/sources';
import { BROWSER, type Computer, eventually, type StartOptions, test } from './harness/studio';

/** The first start of a new account on this computer. */
const startNew = async (computer: Computer, options: StartOptions = {}) => {
  const service = await startService();
  const { email, password } = await service.createAccount();
  // The environment is spread last, so it replaces one that is given in the options.
  const studio = computer.start({ ...options, env: service.studioEnvironment });
  const page = await studio.page();
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.keyboard.press('Enter');
  return { page, studio, service };
};
/**
 * A locator is looked up anew at each use, so this also finds a setup that is opened again later.
 */
const setup = (page: Page) => page.getByRole('dialog', { name: 'Device setup' });

test('a newcomer sees and hears their devices, and gets the setup only once', async ({ computer }) => {
  await computer.startSound();
  const { page } = await startNew(computer, fakeCameras(2));
  const shown = setup(page).getByRole('option', { name: cameraLabel(1) });
  await shown.click();
  const picture = setup(page).getByLabel(`Live picture of the camera ${cameraLabel(1)}`);
  // The width of a video is 0 until its first data has arrived, hence the repeated question. A
  // width of 1280 shows that a picture really comes in.
  await eventually(() => picture.evaluate(({ videoWidth }: HTMLVideoElement) => videoWidth === 1280));
  await setup(page)
    .getByText(new RegExp(`${cameraLabel(1)} · 1280×720`))
    .waitFor();
  await setup(page).getByText('Sounds good').waitFor();
  await setup(page).getByRole('button', { name: 'Test' }).click();
  await setup(page).getByRole('button', { name: 'Playing' }).waitFor();
  await setup(page).getByText('You do not hear your guests.').waitFor();
  await enterStudio(page);
  await setup(page).waitFor({ state: 'detached' });

  // The wait for the load event begins before the reload, because the event could otherwise pass
  // unnoticed.
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  // The menu can be used right after the reload without passing through the setup again.
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Devices', exact: true }).click();
  expect(await page.getByLabel('Change camera').locator('option:checked').innerText()).toBe(cameraLabel(1));
  await page.getByRole('button', { name: 'Open wizard' }).click();
  await setup(page).waitFor();
  // The setup must be the only dialog, so the settings may not stay open beneath it.
  expect(await page.getByRole('dialog').count()).toBe(1);
});

test('a newcomer can enter on a computer without any device', async ({ computer }) => {
  const { page } = await startNew(computer);
  await setup(page).getByText('No cameras found').waitFor();
  await setup(page).getByText('Microphone unavailable').waitFor();
  await enterStudio(page);
  await page.getByRole('button', { name: 'Account menu' }).click();
});

test('the work of a newcomer’s first session survives a power cut', async ({ computer }) => {
  await computer.startKeyring();
  const { page, studio, service } = await startNew(computer);
  await setup(page).getByText('Microphone unavailable').waitFor();
  // The microphone sets its own fader meanwhile.
  await new Promise((goOn) => setTimeout(goOn, 2000));
  await enterStudio(page);
  for (const name of ['Opening', 'Interview']) await addText(page, name, name);
  // SIGKILL leaves a process no chance to save at its end. Whatever is to survive must be stored
  // within these three seconds.
  await new Promise((goOn) => setTimeout(goOn, 3000));
  studio.host.kill('SIGKILL');
  // Browser processes can outlive the host that started them. The next start waits until they are
  // gone, since it uses the same home folder.
  await eventually(() => !computer.processes().some(({ command }) => BROWSER.test(command)));

  // No email or password is typed this time, so the sign-in has to survive along with the two
  // texts.
  const again = await computer.start({ env: service.studioEnvironment }).page();
  for (const name of ['Opening', 'Interview']) await sourceRow(again, name).waitFor();
});
