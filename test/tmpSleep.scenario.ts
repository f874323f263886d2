/*
 * Imitates a computer that slept during a broadcast and a local recording, by letting the system
 * uptime jump in the Node process of the started Studio. The module that does so is written to
 * disk first and loaded through NODE_OPTIONS; the jump happens when a marker file appears, after
 * both outputs are running.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { addRtmpServer, airClock, goVero } from './harness/broadcast';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

/**
 * os.uptime gains 120 s once the marker exists, so 5000 becomes 5120. syncBuiltinESMExports
 * carries the replaced function over to named imports of node:os.
 */
const SLEEPER = `
import os from 'node:os';
import { existsSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
const { uptime } = os;
os.uptime = () => uptime() + (existsSync(process.env.HOME + '/slept') ? 120 : 0);
syncBuiltinESMExports();
`;

test('sleep try', async ({ computer }) => {
  const sleeper = join(computer.home, 'sleeper.mjs');
  writeFileSync(sleeper, SLEEPER);
  await computer.startSound();
  const { page } = await startSignedIn(computer, {
    env: { NODE_OPTIONS: `--import ${sleeper}` },
    browserSwitches: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  });
  const hall = await addRtmpServer(page, computer, 'Hall');
  const reception = await hall.listen();
  // The button may be absent, and then the click's failure is swallowed.
  await page.getByRole('button', { name: /Close|Done/ }).first().click().catch(() => {});
  await goVero(page);
  await reception.arrives();
  await page.getByRole('button', { name: 'Start local recording' }).click();
  await page.getByRole('button', { name: 'Stop local recording' }).waitFor();
  await page.waitForTimeout(4000);
  writeFileSync(join(computer.home, 'slept'), '');
  await airClock(page).waitFor({ state: 'detached' });
  await page.waitForTimeout(3000);
  await page.screenshot({ path: '/tmp/onair/slept.png' });
  await reception.closes();
  await eventually(() => computer.log().includes('slept for'));
  expect(await page.getByRole('dialog').or(page.getByRole('alertdialog')).allInnerTexts()).toEqual(['x']);
});
