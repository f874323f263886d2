import type { Page } from 'playwright-core';
import { type ReadyAccount, type RunningService, startService } from './service';
import type { Computer, StartOptions, Studio } from './studio';

export type SignedInStudio = { studio: Studio; page: Page; service: RunningService; account: ReadyAccount };

export const signIn = async (page: Page, { email, password }: ReadyAccount): Promise<void> => {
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
