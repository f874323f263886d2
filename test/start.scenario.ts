/*
 * Starts the Studio and the version for browsers through their scripts, as two programs that share
 * one local service, and ends them one after the other. Both receive the same ports, which is how
 * the second finds the service of the first. The order counts: the service must still answer once
 * the Studio has ended, and no process may be left when the browsers' program ends too.
 */
import { spawnSync } from 'node:child_process';
import { expect } from 'vitest';
import { freePort } from './harness/media/server';
import { startRecording } from './harness/recording';
import { enterStudio } from './harness/signedIn';
import { eventually, test } from './harness/studio';

const freePorts = async () => ({
  VARNELO_LOCAL_USER_PORT: String(await freePort()),
  VARNELO_LOCAL_MEDIA_PORT: String(await freePort()),
  VARNELO_LOCAL_RTMP_PORT: String(await freePort()),
  VARNELO_BROWSER_PORT: String(await freePort()),
});

test('npm start opens a Studio for the account that it offers, beside the one for browsers; each ends without the other', async ({
  computer,
}) => {
  const env = await freePorts();
  const studio = computer.start({ script: 'scripts/start.mjs', env });
  // The account is read from what the script prints, so this waits until the line with address and
  // password has appeared.
  const offered = await eventually(() => /new account: (\S+), password (\S+)/.exec(studio.output()));
  const page = await studio.page();
  await page.getByLabel('Email').fill(offered[1] ?? '');
  await page.getByLabel('Password').fill(offered[2] ?? '');
  await page.keyboard.press('Enter');
  await enterStudio(page);
  await page.getByRole('button', { name: 'Account menu' }).waitFor();

  // Runs in a Node process of its own while the Studio is open, and must therefore refuse.
  const update = "(await import('./scripts/environment.mjs')).needClosedStudio()";
  const { stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', update], { encoding: 'utf8' });
  expect(stderr).toContain('Close it to update it.');

  const browsers = computer.start({ script: 'scripts/browser.mjs', env });
  const address = await eventually(() => /open at (\S+)/.exec(browsers.output())?.[1]);
  expect(await (await fetch(address)).text()).toContain(env.VARNELO_LOCAL_USER_PORT);

  // As the system does when the terminal is closed.
  await startRecording(page);
  studio.host.kill('SIGHUP');
  // The recording makes the Studio ask before it ends. "Cancel" keeps it running, so the SIGINT
  // below has something left to end.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();

  // The service was started with the Studio, and stays for as long as the browsers need it.
  studio.host.kill('SIGINT');
  expect(await studio.ended).toBe(0);
  const answer = await fetch(`http://127.0.0.1:${env.VARNELO_LOCAL_USER_PORT}/auth/get-varnelo-key`);
  expect(answer.headers.get('content-type')).toContain('json');
  browsers.host.kill('SIGINT');
  await eventually(() => computer.processes().length === 0);
});
