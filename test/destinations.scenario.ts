/*
 * Runs the Studio twice on one computer and checks what the second start still knows. The first
 * run adds a custom server, corrects its key and selects a channel; then it is ended, and the
 * service is slowed down before the second run. At the end the files and the output of both runs
 * are searched for the key, which must have returned without being readable in either place.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { runtimeOf } from './harness/program';
import { startService } from './harness/service';
import { signIn } from './harness/signedIn';
import { eventually, type Studio, test } from './harness/studio';

const STREAM_KEY = 'hall-key-7f3a9';

/**
 * Waits until the Studio has really ended, so that the next start and the search through the files
 * meet a finished state.
 */
const end = async ({ host, ended }: Studio) => {
  host.kill('SIGTERM');
  await ended;
};

/** Every file below the folder that holds this text. */
const filesWith = (folder: string, text: string): string[] =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(folder, name))
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile() && readFileSync(file).includes(text));

/**
 * The names come in the order of the list, and the comparisons below depend on that order.
 */
const selected = (page: Page) =>
  page.getByRole('tabpanel', { name: 'Destinations' }).locator('.dest .row__name').allInnerTexts();

test('a local server with its saved key and a connected channel are there again after a restart', async ({
  computer,
}) => {
  // The keyring runs before the first start and stays for the second, because the key has to
  // outlive the Studio.
  await computer.startKeyring();
  // Port 0 lets the system choose a free port. The server accepts connections and never answers,
  // which must be enough for the connection test.
  const rtmpServer = createServer(() => {}).listen(0, '127.0.0.1');
  // The address is null until the server listens, so the port cannot be read earlier.
  await eventually(() => rtmpServer.listening);
  const { port } = rtmpServer.address() as { port: number };
  const service = await startService();
  const account = await service.createAccount({ rtmpAddress: 'rtmp://127.0.0.1:1935/live' });
  // Both starts share the home folder and the service, so the second finds what the first has
  // left.
  const start = () => computer.start({ env: service.studioEnvironment });

  const first = start();
  const page = await first.page();
  await signIn(page, account);
  await page.locator('.cover').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Connect destination' }).last().click();
  await page.getByRole('button', { name: 'Add Custom RTMP' }).click();
  await page.getByLabel('Destination name').fill('Town hall');
  // Without a port, RTMP means port 1935, which is the place the account was created with. The
  // button has to stay disabled for it, even with a name and a key filled in.
  await page.getByLabel('Server URL').fill('rtmp://127.0.0.1/live');
  await page.getByRole('textbox', { name: 'Stream key' }).fill('mistyped');
  expect(await page.getByRole('button', { name: 'Add destination' }).isDisabled()).toBe(true);
  await page.getByLabel('Server URL').fill(`rtmp://127.0.0.1:${port}/live`);
  await page.getByRole('button', { name: 'Test connection' }).click();
  await page.getByText('Server reachable').waitFor();
  // Without a press, the key is there on the day of the show.
  await page.getByRole('checkbox', { name: 'Save stream key on this computer', checked: true }).waitFor();
  await page.getByRole('button', { name: 'Add destination' }).click();

  // The corrected key is saved, too.
  await page.locator('.dest').hover();
  await page.getByRole('button', { name: 'Edit Town hall' }).click();
  await page.getByRole('checkbox', { name: 'Keep this saved destination up to date', checked: true }).waitFor();
  await page.getByRole('textbox', { name: 'Stream key' }).fill(STREAM_KEY);
  await page.getByRole('button', { name: 'Save destination' }).click();

  // Going back discards an edit, so the next form is a new one.
  await page.locator('.dest').hover();
  await page.getByRole('button', { name: 'Edit Town hall' }).click();
  await page.getByRole('button', { name: 'Back to destinations' }).click();
  await page.getByRole('button', { name: 'Manage Custom RTMP' }).click();
  expect(await page.getByLabel('Destination name').inputValue()).toBe('');
  // The second click of a double click must not confirm the deletion: the question is still open
  // afterwards, and the destination is still selected below.
  await page.getByRole('button', { name: 'Delete Town hall' }).dblclick();
  await page.getByRole('button', { name: 'Keep', exact: true }).click();

  await page.getByRole('button', { name: 'Back to destinations' }).click();
  await page.getByRole('button', { name: 'Manage YouTube' }).click();
  await page.getByRole('button', { name: 'Add: Harbour Radio Extra' }).click();
  await page.getByRole('button', { name: 'Selected: Harbour Radio Extra' }).waitFor();
  await page.getByRole('button', { name: 'Close Destinations' }).click();
  expect(await selected(page)).toEqual(['Town hall', 'Harbour Radio Extra']);
  await end(first);

  // Set between the two starts, so the first run is not slowed. The limit of 20,000 in the check
  // below is twice this delay.
  await service.delay({ path: 'users/user-accounts' }, 10_000);
  const second = start();
  const restored = await second.page();
  await restored.locator('.cover').waitFor({ state: 'detached' });
  const isSelected = (names: string) =>
    eventually(
      () => selected(restored),
      (shown) => shown.join() === names,
      20_000,
    );
  // The Studio does not wait for slow platforms: the channel is listed, and joins when its account is there.
  await restored.getByText('Not loaded yet').waitFor();
  await isSelected('Town hall,Harbour Radio Extra');
  const runtime = await runtimeOf(restored);
  // The key is read from the state of the running program. It must be the corrected one, not the
  // one typed first.
  expect(await runtime.evaluate(({ store }) => store.getState().destinations[0]?.streamKey)).toBe(STREAM_KEY);
  await end(second);

  expect(filesWith(computer.home, STREAM_KEY)).toEqual([]);
  // The counterpart to the search above: the destination itself is found below the same folder, so
  // the empty result for the key does not come from searching the wrong place.
  expect(filesWith(computer.home, 'Town hall')).not.toEqual([]);
  expect(first.output() + second.output()).not.toContain(STREAM_KEY);
  rtmpServer.close();
  await service.end();
});
