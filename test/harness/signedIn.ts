import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { type Plain, type ReadyAccount, type RunningService, startService } from './service';
import { strip } from './sound';
import type { Computer, StartOptions, Studio } from './studio';

export type SignedInStudio = { studio: Studio; page: Page; service: RunningService; account: ReadyAccount };

const NOTES_READ = JSON.stringify({ version: '1.0.0' });

/** Finishes the device setup that a newcomer gets, and marks the release notes as read. */
export const enterStudio = async (page: Page): Promise<void> => {
  await page.getByRole('dialog', { name: 'Device setup' }).waitFor();
  await page.evaluate((read) => localStorage.setItem('varnelo-whats-new-v1', read), NOTES_READ);
  await page.getByRole('dialog', { name: 'Device setup' }).getByRole('button', { name: 'Enter Studio' }).click();
};

/** Skips the device setup, as for somebody who has been here before. No device is opened or remembered. */
export const skipDeviceSetup = (page: Page, { userId }: ReadyAccount): Promise<void> =>
  page.evaluate(
    ([id, read]) => {
      localStorage.setItem(`acct:${id}:varnelo:first-run-setup:v1`, '1');
      localStorage.setItem(`acct:${id}:varnelo-whats-new-v1`, read);
    },
    [userId, NOTES_READ] as const,
  );

export const signIn = async (page: Page, account: ReadyAccount): Promise<void> => {
  const { email, password } = account;
  await page.getByLabel('Email').waitFor();
  await skipDeviceSetup(page, account);
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Sign in' }).click();
  await page.getByRole('button', { name: 'Account menu' }).waitFor();
};

export const signOut = async (page: Page): Promise<void> => {
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('button', { name: 'Sign out' }).click();
};

export const reload = async (page: Page): Promise<void> => {
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  await strip(page, 'Master').waitFor();
};

/** Stores a production as if this account had saved it the last time. */
const leaveProduction = (page: Page, { userId }: ReadyAccount, production: object): Promise<void> =>
  page.evaluate(([id, text]) => localStorage.setItem(`acct:${id}:varnelo-desktop-studio-workspace-v3:${id}`, text), [
    userId,
    JSON.stringify(production),
  ] as const);

/** For the `production` of a scenario that does not look at the picture: to paint and encode it is half of the work. */
export const SMALL_PICTURE = { quality: { resolution: '1280x720' } };

/** Signs in, with this production if there is one, and waits until the sources have their places. */
export const reachWorkspace = async (page: Page, account: ReadyAccount, production?: object): Promise<void> => {
  if (production) await leaveProduction(page, account, production);
  await signIn(page, account);
  await page.locator('.cover').waitFor({ state: 'detached' });
};

/** Starts a Studio with a signed-in operator, and its service. The service ends with the test. */
export const startSignedIn = async (
  computer: Computer,
  { env, production, plain, ...options }: StartOptions & { production?: object; plain?: Plain } = {},
  accountFields: Parameters<RunningService['createAccount']>[0] = {},
): Promise<SignedInStudio> => {
  const service = await startService({ plain });
  onTestFinished(service.end);
  const account = await service.createAccount(accountFields);
  const studio = computer.start({ ...options, env: { ...service.studioEnvironment, ...env } });
  const page = await studio.page();
  await reachWorkspace(page, account, production);
  return { studio, page, service, account };
};
