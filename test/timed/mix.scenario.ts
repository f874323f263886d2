import { expect } from 'vitest';
import { startSignedIn } from '../harness/signedIn';
import {
  addAudioInput,
  addComputerSound,
  largestStep,
  recordMix,
  strayDb,
  switchToMusicMode,
  toneDb,
} from '../harness/sound';
import { eventually, test } from '../harness/studio';

test('a fader thrown from end to end, and a mute, make no click', async ({ computer }) => {
  const sound = await computer.startSound();
  // A tone this low changes little from one sample to the next, so the smallest jump stands out.
  sound.play({ hertz: 200 });
  const { page } = await startSignedIn(computer);
  await addComputerSound(page);
  const fader = page.getByRole('slider', { name: 'Computer sound gain' });
  await fader.fill('100');
  const loudest = await eventually(
    () => recordMix(page, 0.5),
    (samples) => toneDb(samples, 200) > -6.2,
  );

  const recording = recordMix(page, 4);
  await fader.evaluate(async (input: HTMLInputElement) => {
    for (let step = 0; step < 100; step += 1) {
      input.value = String(Math.abs((step % 10) - 5) * 20);
      input.dispatchEvent(new Event('input', { bubbles: true }));
      await new Promise((goOn) => setTimeout(goOn, step % 5 === 0 ? 100 : 10));
    }
  });
  await fader.fill('100');
  for (const name of ['Mute', 'Unmute'])
    await page
      .getByRole('region', { name: 'Audio mixer' })
      .getByRole('button', { name: `${name} Computer sound` })
      .click();
  const thrown = await recording;
  expect(toneDb(thrown, 200)).toBeLessThan(-8);
  expect(largestStep(thrown)).toBeLessThan(largestStep(loudest) * 1.05);
});

test('a device and a program, through a card of 44.1 kHz, arrive without a drop-out', async ({ computer }) => {
  const sound = await computer.startSound({ rate: 44_100 });
  sound.addMicrophone('Desk');
  sound.addMicrophone('Piano', { hertz: 1000 });
  sound.play({ hertz: 600 });
  const { page } = await startSignedIn(computer);
  await switchToMusicMode(page);
  await addAudioInput(page, 'Piano');
  await addComputerSound(page);
  // The sound card of a test is a program too, and stutters when the computer does. The Studio must not add to that.
  const clean = await eventually(
    () => recordMix(page, 10),
    (samples) => strayDb(samples, 1000) < -70,
    45_000,
  );
  expect([toneDb(clean, 600), toneDb(clean, 1000)].map(Math.round)).toEqual([-12, -10]);
});
