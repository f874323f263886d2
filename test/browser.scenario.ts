import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, goVero } from './harness/broadcast';
import { take } from './harness/program';
import { startService } from './harness/service';
import { signIn } from './harness/signedIn';
import { addText } from './harness/sources';
import { type Computer, eventually, test } from './harness/studio';
import { studioWindow } from './harness/windows';

const startSignedIn = async (computer: Computer) => {
  const service = await startService();
  const account = await service.createAccount();
  const browser = await computer.startInBrowser({ env: service.studioEnvironment });
  const page = await browser.page();
  await signIn(page, account);
  return { service, account, browser, page };
};

/** Everything that a page of this address has stored, as a person would find it with the browser's own tools. */
const storedText = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const settled = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const found: unknown[] = [{ ...localStorage }, { ...sessionStorage }];
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name));
      for (const table of database.objectStoreNames)
        found.push(await settled(database.transaction(table).objectStore(table).getAll()));
      database.close();
    }
    return JSON.stringify(found);
  });

test('who has installed nothing signs in once, and out at once, with a monitor that outlives a reload', async ({
  computer,
}) => {
  const { service, page } = await startSignedIn(computer);
  await page.locator('.cover').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Vero Monitor', exact: true }).click();
  const monitor = await studioWindow(page, 'program');
  const vero = monitor.getByRole('img', { name: 'Vero output' });
  await vero.waitFor();
  const isDark = vero.waitFor({ state: 'detached' });
  await page.reload();
  await isDark;
  await vero.waitFor();
  const menu = page.getByRole('button', { name: 'Account menu' });
  await menu.waitFor();
  expect(await storedText(page)).not.toContain('refreshToken');

  await page.locator('.cover').waitFor({ state: 'detached' });
  await service.hang({ path: 'auth', times: 100 });
  await menu.click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByLabel('Password').waitFor();
  await eventually(() => monitor.isClosed());
  await page.reload();
  await page.getByLabel('Password').waitFor();
});

test('a page that is loaded again on air goes on, once the browser lets its sound through', async ({ computer }) => {
  const { service, browser, page } = await startSignedIn(computer);
  await page.locator('.cover').waitFor({ state: 'detached' });
  await addText(page, 'Harbour Nights');
  await take(page);
  const { listen, streamKey } = await addRtmpServer(page, computer, 'Harbour');
  const first = await listen();
  await goVero(page);
  await first.arrives();
  expect(await storedText(page)).not.toContain(streamKey);

  const starts = async () => (await service.requests('webrtc/owner-ingest')).length;
  const renewals = async () => (await service.requests('auth/web-session/refresh')).length;
  const second = await listen();
  // Whatever the driver does counts as a person's press.
  await browser.letGo();
  // The browser asks first.
  computer.display.run('xdotool', 'key', 'F5');
  await sleep(2000);
  computer.display.run('xdotool', 'key', 'Return');
  await eventually(renewals, Boolean, 30_000);
  await sleep(5000);
  expect(await starts()).toBe(1);
  computer.display.run('xdotool', 'key', 'Return');
  await eventually(starts, (count) => count === 2, 30_000);
  await second.arrives();
});
