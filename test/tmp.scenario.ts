/*
 * Puts an imported film on air, minimises the active window and prints what a watcher of the clip
 * sees while the page is out of view. Nothing is asserted, so the test fails only when a step
 * throws or the 200 seconds run out.
 */
import { makeClip, watchClip } from './harness/clips';
import { answerFileDialogs } from './harness/fileDialogs';
import { take } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { chooseSourceKind, sourceRow } from './harness/sources';
import { test } from './harness/studio';

test('tmp', async ({ computer }) => {
  const dialogs = answerFileDialogs(computer);
  const film = makeClip(computer, 'countdown.mp4', { seconds: 90, size: '640x360', given: ['-an'] });
  const { page } = await startSignedIn(computer, { env: dialogs.env });
  dialogs.choose(film);
  await chooseSourceKind(page, 'Video');
  await page.getByRole('button', { name: /^Import / }).click();
  await page.getByRole('dialog', { name: 'Add a video' }).getByRole('button', { name: 'Add video' }).click();
  await sourceRow(page, 'countdown.mp4').waitFor();
  await take(page);
  const clip = await watchClip(page);
  // The film has to be running before the window is minimised, otherwise a still picture would say
  // nothing about the effect.
  await clip.until((frame) => frame > 15);
  console.log(
    String(computer.display.run('xdotool', 'search', '--name', 'VarNelo')),
    String(computer.display.run('xdotool', 'getactivewindow', 'getwindowname')),
  );
  computer.display.run('xdotool', 'getactivewindow', 'windowminimize');
  for (let i = 0; i < 8; i++) {
    await new Promise((r) => setTimeout(r, 2000));
    // This condition accepts any frame, so the call does not wait for a particular one.
    const seen = await clip.until(() => true);
    console.log(
      'AT',
      i,
      await page.evaluate(() => document.visibilityState),
      seen.length,
      seen.at(0)?.clipFrame,
      seen.at(-1)?.clipFrame,
    );
  }
}, 200_000);
