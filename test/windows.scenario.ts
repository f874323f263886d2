import { expect } from 'vitest';
import { runtimeOf } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { test } from './harness/studio';
import { openStudioWindow } from './harness/windows';

test('a fader and a mute are the same in the main window and in a window of its own', async ({ computer }) => {
  const { page } = await startSignedIn(computer);
  const mixer = await openStudioWindow(page, 'audio-mixer');
  await expect
    .poll(computer.windows)
    .toContainEqual(expect.objectContaining({ title: 'VarNelo Audio Mixer', width: 900 }));

  await mixer.getByRole('button', { name: 'Mute Master' }).click();
  await page.getByRole('button', { name: 'Unmute Master' }).click();
  await mixer.getByRole('button', { name: 'Mute Master' }).waitFor();
  const [here, there] = [page, mixer].map((each) => each.getByRole('slider', { name: 'Master gain' }));
  await there?.fill('40');
  await expect.poll(() => here?.inputValue()).toBe('40');
  expect(await (await runtimeOf(page)).evaluate(({ store }) => store.getState().channels.Master?.gain)).toBe(40);

  await mixer.evaluate(() => localStorage.setItem('varnelo-of-this-test', 'chosen in the window'));
  expect(await page.evaluate(() => localStorage.getItem('varnelo-of-this-test'))).toBe('chosen in the window');

  await mixer.getByRole('button', { name: 'Return to Studio' }).click();
  await expect.poll(() => computer.windows().length).toBe(1);
});
