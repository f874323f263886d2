import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { type ReadyAccount, type RunningService, startService } from './service';
import type { Computer, StartOptions, Studio } from './studio';

export type SignedInStudio = { studio: Studio; page: Page; service: RunningService; account: ReadyAccount };

const NOTES_READ = JSON.stringify({ version: '1.0.0' });

/** Finishes the set-up of the devices that the Studio shows to a newcomer, who has read the notes of the release. */
export const enterStudio = async (page: Page): Promise<void> => {
  await page.getByRole('dialog', { name: 'Device setup' }).waitFor();
  await page.evaluate((read) => localStorage.setItem('varnelo-whats-new-v1', read), NOTES_READ);
  await page.getByRole('dialog', { name: 'Device setup' }).getByRole('button', { name: 'Enter Studio' }).click();
};

/** For somebody who has been here before; no device is opened for it, and none is remembered. */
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

/** As the Studio has saved it when this account used it last. */
const leaveProduction = (page: Page, { userId }: ReadyAccount, production: object): Promise<void> =>
  page.evaluate(([id, text]) => localStorage.setItem(`acct:${id}:varnelo-desktop-studio-workspace-v3:${id}`, text), [
    userId,
    JSON.stringify(production),
  ] as const);

/** A Studio with somebody at work in it, and the service that it talks to. The service ends with the test. */
export const startSignedIn = async (
  computer: Computer,
  { env, production, ...options }: StartOptions & { production?: object } = {},
  accountFields: Parameters<RunningService['createAccount']>[0] = {},
): Promise<SignedInStudio> => {
  const service = await startService();
  onTestFinished(service.end);
  const account = await service.createAccount(accountFields);
  const studio = computer.start({ ...options, env: { ...service.studioEnvironment, ...env } });
  const page = await studio.page();
  if (production) await leaveProduction(page, account, production);
  await signIn(page, account);
  // The cover over the workspace goes once its sources have found their places.
  await page.locator('.cover').waitFor({ state: 'detached' });
  return { studio, page, service, account };
};
