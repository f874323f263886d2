/*
 * Plays one long scenario in which two DAWs send tones of different pitch into a signed-in Studio.
 * The steps build on each other: the sources are added, computer sound comes and goes, both DAWs
 * crash and return, an export runs in silence, and at last the account changes. Levels are checked
 * by frequency in the master, so a tone that is missing, or mixed in twice, shows as a wrong
 * number.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { addDaw, startDaw } from './harness/daws';
import { reload, signIn, signOut, startSignedIn } from './harness/signedIn';
import { addComputerSound, expectMaster, recordMix, removeInput, SILENT, strip } from './harness/sound';
import { eventually, test } from './harness/studio';

const KEYS = 'Keys (Little DAW)';

test('a DAW is heard once, comes back on its channel, exports in silence, and uses the account of the Studio', async ({
  computer,
}) => {
  const sound = await computer.startSound();
  const meeting = join(computer.home, 'varnelo');
  // The folder is filled before the Studio starts, so the nonsense and the link to an endless
  // device are there from its first moment. The levels below must come out right in spite of both.
  mkdirSync(meeting, { mode: 0o700 });
  writeFileSync(join(meeting, 'broken.ring'), 'nonsense');
  symlinkSync('/dev/zero', join(meeting, 'endless.ring'));
  const { page, service } = await startSignedIn(computer);
  let bass = startDaw(computer, sound, 600, 'Bass');
  let keys = startDaw(computer, sound, 1000, 'Keys');
  for (const track of ['Bass', 'Keys']) await addDaw(page, track);
  await expectMaster(page, { 600: -12, 1000: -12 });

  sound.play({ hertz: 2200 });
  await addComputerSound(page);
  // The DAWs stay at -12 while the computer sound is mixed in as well. A second copy of their
  // tones would change these levels.
  await expectMaster(page, { 600: -12, 1000: -12, 2200: -12 });
  await reload(page);
  await expectMaster(page, { 600: -12, 1000: -12, 2200: -12 });
  await removeInput(page, 'Computer sound');

  // This setting takes 20 dB off: after the restart below, the tone is expected at -32 instead of
  // -12.
  await page.getByRole('slider', { name: `${KEYS} gain` }).fill('50');
  keys.crash();
  await strip(page, KEYS).getByText('Source unavailable').waitFor();
  await expectMaster(page, { 600: -12, 1000: SILENT, 2200: SILENT });
  // Once every DAW is closed, nothing needs the helper.
  bass.crash();
  await eventually(async () => (await page.getByText('DAW closed').count()) === 2);
  computer.signal(/dawAudioHelper/);
  // Neither DAW is added again, so the levels can return only through the channels that were there
  // before.
  bass = startDaw(computer, sound, 600, 'Bass');
  keys = startDaw(computer, sound, 1000, 'Keys');
  await expectMaster(page, { 600: -12, 1000: -32 });

  keys.type('stop');
  bass.type('stop');
  // The rest of the music is still playing when the rows change.
  await eventually(async () => (await page.getByText('DAW stopped').count()) === 2);
  await expectMaster(page, { 600: SILENT, 1000: SILENT });
  // The promise is not awaited yet, so that the export begins while the mix is being recorded.
  const exporting = recordMix(page, 4);
  bass.type('export');
  expect((await exporting).every((sample) => Math.abs(sample) < 0.001)).toBe(true);

  bass.type('pair');
  await eventually(() => bass.output().includes('Paired with Studio Operator.'));
  await signOut(page);
  await eventually(() => bass.output().includes('Nobody is signed in to the Studio.'));
  expect(await service.requests('plugin/logout-device')).toHaveLength(1);
  // No second pairing is typed. The DAW has to follow the new account by itself.
  await signIn(page, await service.createAccount({ fullName: 'Ines Moreau' }));
  await eventually(() => bass.output().includes('Paired with Ines Moreau.'));
});
