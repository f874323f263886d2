/*
 * Puts a clip with countable frames on air and reads back which of them the program showed and how
 * far each beep is from its flash. The first half records a TAKE, the second changes the same clip
 * into a fast loop while it is on air. `program` goes on collecting frames between the calls of
 * `until`, so each call must follow the action that it judges.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { beepDelays, flashesAndBeeps, makeClip, watchClip } from '../harness/clips';
import { runtimeOf, take } from '../harness/program';
import { readFileNotice, startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';

const FPS = 30;

test('a TAKE begins with the in point, picture and sound stay together, and a loop shows nothing else', async ({
  computer,
}) => {
  const filePath = makeClip(computer, 'clip.mp4', { seconds: 30 });
  const { page } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  const id = await runtime.evaluate(async ({ store, actions }, file) => {
    await actions.addMediaSource({ filePath: file, settings: { startSec: 2 } });
    const [clip] = store.getState().mediaSources;
    // The preview stands at 12 seconds and plays, so a TAKE that went on from there would not
    // begin with the in point at 2 seconds.
    actions.sendMediaCommand(clip?.id ?? '', { type: 'seek', positionSec: 12 });
    // What the operator watches on Preview is neither seen nor heard on Vero.
    actions.sendMediaCommand(clip?.id ?? '', { type: 'play' });
    return clip?.id ?? '';
  }, filePath);
  await startRecording(page);
  const program = await watchClip(page);
  await take(page);
  const seen = await program.until((frame) => frame > 5 * FPS);
  // Frames from before the clip came on air have a negative number and are skipped. The rest must
  // begin with frame 60, which is 2 seconds at 30 per second, and never go back.
  const shown = seen.slice(seen.findIndex(({ clipFrame }) => clipFrame >= 0)).map(({ clipFrame }) => clipFrame);
  expect([shown[0], shown]).toEqual([2 * FPS, shown.toSorted((a, b) => a - b)]);
  await sleep(5000);
  await page.getByRole('button', { name: 'Stop local recording' }).click();
  const delays = beepDelays(flashesAndBeeps((await readFileNotice(page, 'Recording saved')).file));
  console.info(`Each beep is behind its flash by ${delays.join(', ')} ms.`);
  // The median is judged, so a single late beep does no harm. Without any beep the value is NaN,
  // and the check fails.
  expect(Math.abs(delays.toSorted((a, b) => a - b)[delays.length >> 1] ?? Number.NaN)).toBeLessThan(40);

  await runtime.evaluate(
    ({ actions }, clip) => actions.updateMediaSourceSettings(clip, { endSec: 3, loop: true, rate: 2 }),
    id,
  );
  // Frame 60 comes again only when the clip has jumped back, so what is collected from here on
  // belongs to the loop.
  await program.until((frame) => frame === 2 * FPS);
  await sleep(6000);
  const looped = (await program.until(() => true)).map(({ clipFrame }) => clipFrame);
  expect([Math.min(...looped), Math.max(...looped) <= 3 * FPS]).toEqual([2 * FPS, true]);
  // Each step to a lower frame is one round. From second 2 to 3 at double rate takes half a
  // second, so 6 seconds hold about 12 rounds, and more than 8 are asked for.
  const rounds = looped.filter((frame, index) => frame < (looped[index - 1] ?? 0)).length;
  expect(rounds).toBeGreaterThan(8);
});
