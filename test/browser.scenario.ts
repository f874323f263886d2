import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, airClock, endVero, goVero } from './harness/broadcast';
import { take } from './harness/program';
import { startService } from './harness/service';
import { signIn } from './harness/signedIn';
import { addText } from './harness/sources';
import { test } from './harness/studio';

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

test('who has installed nothing goes on air, and a reload ends neither the show nor the sign-in', async ({
  computer,
}) => {
  const service = await startService();
  const account = await service.createAccount();
  const browser = await computer.startInBrowser({ env: service.studioEnvironment });
  const page = await browser.page();
  const asked: string[] = [];
  page.on('dialog', (dialog) => {
    asked.push(dialog.type());
    void dialog.accept();
  });
  await signIn(page, account);
  await page.reload();
  await page.getByRole('button', { name: 'Account menu' }).waitFor();
  expect(asked).toEqual([]);

  await page.locator('.cover').waitFor({ state: 'detached' });
  await addText(page, 'Harbour Nights');
  await take(page);
  const { listen, streamKey } = await addRtmpServer(page, computer, 'Harbour');
  const first = await listen();
  await goVero(page);
  await first.arrives();
  const stored = await storedText(page);
  expect(stored).toContain('Harbour Nights');
  expect(stored).toContain('sessionHandle');
  for (const secret of [streamKey, 'refreshToken', account.password]) expect(stored).not.toContain(secret);

  const other = await page.context().newPage();
  await other.goto(browser.address);
  await other.getByText("You're live in another tab").waitFor();
  await other.close();

  const second = await listen();
  await page.reload();
  expect(asked).toEqual(['beforeunload']);
  // Without a microphone the browser plays nothing before a press, and the audience would hear nothing.
  await page.getByRole('button', { name: 'Go on' }).click();
  await airClock(page).waitFor();
  await second.arrives();
  await endVero(page);

  await service.hang({ path: 'auth', times: 100 });
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByLabel('Password').waitFor();
  await page.reload();
  await page.getByLabel('Password').waitFor();
  expect(asked).toHaveLength(1);
});
