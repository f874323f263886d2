/*
 * Plays speech and a film through simulated loudspeakers beside a microphone and measures how loud
 * the mix of the viewers and that of a guest become. Headphones come first, as the case where
 * nothing has to be removed, and give the level to compare with. Then the output changes to a
 * loudspeaker, where the film must vanish from the mix and the voice must stay. At the end a guest
 * is put through the same on each loudspeaker.
 */
import { expect } from 'vitest';
import { test } from '../harness/enter';
import { runtimeOf } from '../harness/program';
import { SMALL_PICTURE } from '../harness/signedIn';
import { addHummingGuest, listenOn, press, recordMix } from '../harness/sound';
import { loudnessDb, recordSpeech, SPEECH_SECONDS } from '../harness/speech';
import { eventually } from '../harness/studio';

/** On a busy computer, a voice may lose 15 dB beside a film. An echo that is not removed has -25 dB. */
const HEARD_DB = -30;
/**
 * The gap between the two limits keeps a level such as -38 dB from counting as either heard or
 * unheard.
 */
const UNHEARD_DB = -45;

test('over loudspeakers, viewers hear the operator but no film from Preview, and no guest hears themselves', {
  timeout: 300_000,
}, async ({ enter }) => {
  const { page, computer, sound } = await enter({ production: SMALL_PICTURE, microphones: {} });
  const loudspeakers = ['Laptop', 'Television'];
  for (const output of loudspeakers) {
    sound.addOutput(output);
    sound.pactl('set-sink-volume', output, '74%');
  }
  sound.addOutput('Headphones', { isHeadphones: true });
  // The microphone picks up what both loudspeakers play, but nothing from the headphones.
  sound.addMicrophone('Desk', { near: loudspeakers });
  const speech = recordSpeech(computer, 'slt', 60);
  const speak = () => sound.play({ file: speech, output: 'Desk room' });
  const film = page.getByRole('group', { name: 'Film playback' });
  // Without a guest this measures the mix for the viewers, with a name the mix which that guest
  // receives.
  const heardBy = async (guest?: string) => loudnessDb(await recordMix(page, SPEECH_SECONDS, guest));
  const heardByViewers = () => heardBy();
  const isHeard = (db: number) => db > HEARD_DB;
  const isUnheard = (db: number) => db < UNHEARD_DB;
  // Has to pass before each check for silence. Otherwise the film could be unheard merely because
  // it is not playing.
  const playsOn = (output: string) =>
    eventually(
      () => sound.record(output, SPEECH_SECONDS),
      (samples) => !isUnheard(loudnessDb(samples)),
    );

  await press(page, 'Unmute Mic');
  await listenOn(page, 'Headphones');
  let operator = speak();
  await eventually(heardByViewers, isHeard);
  const alone = await heardByViewers();
  await (await runtimeOf(page)).evaluate(
    ({ actions }, filePath) => actions.addMediaSource({ filePath, name: 'Film' }),
    recordSpeech(computer, 'awb', 60),
  );
  await film.getByRole('button', { name: 'Play' }).click();
  await playsOn('Headphones');
  // With nothing to remove, the cancellation would take 4 dB from the voice.
  expect(await heardByViewers()).toBeGreaterThan(alone - 2);
  // With the operator silent, anything that viewers still hear over the loudspeaker would be the
  // film.
  operator.stop();

  await listenOn(page, 'Laptop');
  await playsOn('Laptop');
  await eventually(heardByViewers, isUnheard);
  // The voice returns while the film plays on, which shows that the removal does not take the
  // operator away with it.
  operator = speak();
  await eventually(heardByViewers, isHeard);
  operator.stop();
  // The film is paused so that the guest is all that is left for the loudspeakers to play.
  await film.getByRole('button', { name: 'Pause' }).click();

  await addHummingGuest(page, 'Tomas', recordSpeech(computer, 'rms', 1), { isConnected: true });
  // Without the cancellation, whoever hears their own voice over loudspeakers would also send everybody an echo.
  await press(page, 'Hear Mic in your monitor');
  for (const output of loudspeakers) {
    await listenOn(page, output);
    await playsOn(output);
    await eventually(() => heardBy('Tomas'), isUnheard);
  }
});
