import type { Page } from 'playwright-core';
import { type ReadyAccount, type RunningService, startService } from './service';
import type { Computer, StartOptions, Studio } from './studio';

export type SignedInStudio = { studio: Studio; page: Page; service: RunningService; account: ReadyAccount };

/** Finishes the set-up of the devices that the Studio shows to a newcomer. */
export const enterStudio = (page: Page): Promise<void> =>
  page.getByRole('dialog', { name: 'Device setup' }).getByRole('button', { name: 'Enter Studio' }).click();

/** For somebody who has set up their devices before; no device is opened for it, and none is remembered. */
export const skipDeviceSetup = (page: Page, { userId }: ReadyAccount): Promise<void> =>
  page.evaluate((id) => localStorage.setItem(`acct:${id}:varnelo:first-run-setup:v1`, '1'), userId);

export const signIn = async (page: Page, account: ReadyAccount): Promise<void> => {
  const { email, password } = account;
  await page.getByLabel('Email').waitFor();
  await skipDeviceSetup(page, account);
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Log in' }).click();
  await page.getByRole('button', { name: 'Account menu' }).waitFor();
};

/** A Studio with somebody at work in it, and the service that it talks to. The service ends with the test's process. */
export const startSignedIn = async (
  computer: Computer,
  { env, ...options }: StartOptions = {},
  accountFields: Parameters<RunningService['createAccount']>[0] = {},
): Promise<SignedInStudio> => {
  const service = await startService();
  const account = await service.createAccount(accountFields);
  const studio = computer.start({ ...options, env: { ...service.studioEnvironment, ...env } });
  const page = await studio.page();
  await signIn(page, account);
  // The cover over the workspace goes once its sources have found their places.
  await page.locator('.cover').waitFor({ state: 'detached' });
  return { studio, page, service, account };
};
