import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { makeClip } from '../harness/clips';
import { answerFileDialogs } from '../harness/fileDialogs';
import { runtimeOf, take } from '../harness/program';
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
import { chooseSourceKind, sourceRow } from '../harness/sources';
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

/** The strength of both tones in each half second of the recording, where 1 is the whole film. */
const strengthsIn = (samples: Float32Array, tones: readonly [number, number], full: readonly [number, number]) => {
  const step = 12_000;
  const parts = Array.from({ length: Math.floor(samples.length / step) - 1 }, (_, at) =>
    samples.subarray(at * step, (at + 2) * step),
  );
  return parts.map((part) => tones.map((hertz, at) => 10 ** ((toneDb(part, hertz) - (full[at] ?? 0)) / 20)));
};

test('two films mix as slowly as their pictures, also after one has played for a while', async ({ computer }) => {
  const dialogs = answerFileDialogs(computer);
  const tones = [400, 1000] as const;
  const { page } = await startSignedIn(computer, { env: dialogs.env });
  const addFilm = async (on: Page, hertz: number) => {
    dialogs.choose(
      makeClip(computer, `${hertz}.mp4`, { seconds: 120, size: '640x360', sound: `sine=f=${hertz}:r=48000` }),
    );
    await chooseSourceKind(on, 'Video');
    await on.getByRole('button', { name: 'Import video' }).click();
    await on.getByRole('dialog', { name: 'Add a video' }).getByRole('button', { name: 'Add video' }).click();
    await sourceRow(on, `${hertz}.mp4`).waitFor();
  };
  await addFilm(page, tones[0]);
  await page.getByRole('button', { name: 'Add scene' }).first().click();
  await addFilm(page, tones[1]);
  const runtime = await runtimeOf(page);
  const choose = (scene: number) =>
    runtime.evaluate(({ store, actions }, at) => actions.setActiveScene(store.getState().scenes[at]?.id ?? ''), scene);
  const full = [0, 0] as [number, number];
  for (const scene of [1, 0]) {
    await choose(scene);
    await take(page);
    const level = async () => toneDb(await recordMix(page, 0.5), tones[scene] ?? 0);
    await eventually(level, (db) => db > -40);
    full[scene] = await level();
  }

  await runtime.evaluate(({ actions }) => actions.setFadeSeconds(3));
  for (const scene of [1, 0]) {
    await choose(scene);
    const recording = recordMix(page, 6);
    await take(page, 'Fade');
    const samples = await recording;
    const strengths = strengthsIn(samples, tones, full);
    const mixed = strengths.filter(([one = 0, other = 0]) => Math.min(one, other) > 0.1);
    expect(mixed.length).toBeGreaterThan(6);
    // The new film starts with its picture, which may take a moment.
    for (const [one = 0, other = 0] of strengths) expect(Math.abs(one + other - 1)).toBeLessThan(0.25);
    const leaving = strengths.map((both) => both[1 - scene] ?? 0);
    // The fade may have begun just before the recording.
    expect(leaving[0]).toBeGreaterThan(0.8);
    expect(leaving.at(-1)).toBeLessThan(0.05);
    expect(largestStep(samples)).toBeLessThan(0.03);
  }

  // A cut ends a fade for the picture and for both films.
  await runtime.evaluate(({ actions }) => actions.setFadeSeconds(20));
  await choose(1);
  await take(page, 'Fade');
  await page.waitForTimeout(1000);
  await take(page, 'Cut');
  const after = await recordMix(page, 1);
  expect(toneDb(after.subarray(24_000), tones[1])).toBeGreaterThan(full[1] - 1);
  expect(toneDb(after.subarray(24_000), tones[0])).toBeLessThan(-60);
});
