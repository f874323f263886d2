/*
 * Simulates a computer that sleeps during a live broadcast with a recording running, and checks
 * what the operator finds afterwards. A small module, loaded into the host at its start, makes the
 * uptime jump by 120 seconds once a marker file exists; the test writes that file when everything
 * is running.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { addRtmpServer, goVero } from './harness/broadcast';
import { startSignedIn } from './harness/signedIn';
import { strip } from './harness/sound';
import { eventually, test } from './harness/studio';

/** Loaded into the host. The clock that also runs during a sleep moves on when the file "slept" appears. */
const SLEEPER = `
import os from 'node:os';
import { existsSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
const { uptime } = os;
os.uptime = () => uptime() + (existsSync(process.env.HOME + '/slept') ? 120 : 0);
syncBuiltinESMExports();
`;

test('the computer sleeps on air: the show and its recording have ended, and nobody is heard until the operator presses', async ({
  computer,
}) => {
  // Must be written before the start, because `--import` loads it then.
  const sleeper = join(computer.home, 'sleeper.mjs');
  writeFileSync(sleeper, SLEEPER);
  await computer.startSound();
  const { page } = await startSignedIn(computer, { env: { NODE_OPTIONS: `--import ${sleeper}` } });
  const unmute = strip(page, 'Mic').getByRole('button', { name: 'Unmute Mic' });
  await unmute.click();
  const hall = await addRtmpServer(page, computer, 'Hall');
  const before = await hall.listen();
  await page.getByLabel('Stream Title').fill('Chess club');
  await goVero(page);
  await before.arrives();
  await page.getByRole('button', { name: 'Start local recording' }).click();
  await page.getByRole('button', { name: 'Stop local recording' }).waitFor();
  await page.waitForTimeout(2000);

  writeFileSync(join(computer.home, 'slept'), '');
  await page.getByText(/“Chess club” ended on \w+ at \d\d:\d\d\./).waitFor();
  await before.closes();
  // The button offers to unmute again, so the microphone was muted without anyone pressing it.
  await unmute.waitFor();
  // The names are joined with commas and the pattern allows none, so exactly one file may be left,
  // with its final name.
  await eventually(() =>
    readdirSync(join(computer.home, 'Videos', 'VarNelo Studio'))
      .join()
      .match(/^[^,]*Z\.mp4$/),
  );

  // It stands in the corner, below the dialog.
  await page.getByText('Recording stopped', { exact: true }).waitFor();
  // The first connection has closed, so the restarted broadcast needs a new listener, ready before
  // the button is pressed.
  const after = await hall.listen();
  await page.getByRole('button', { name: 'Restart Broadcast' }).click();
  await after.arrives();
});
