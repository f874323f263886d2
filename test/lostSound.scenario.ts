/*
 * Takes sound devices, helper processes and the whole sound server away from a running Studio, and
 * checks what is still heard. The inputs hum at different frequencies, so an expectation maps
 * hertz to decibels and shows which input is in the mix; SILENT marks the ones that must not be.
 * The mix and the computer's outputs are checked apart, because an input can reach one without the
 * other. Where a short slip matters, a recording is started before the fault and judged after it.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { addRtmpServer, goVero } from './harness/broadcast';
import { test } from './harness/enter';
import { take } from './harness/program';
import { chooseInSceneMenu } from './harness/recording';
import { shareWindow } from './harness/screens';
import { reload, SMALL_PICTURE } from './harness/signedIn';
import {
  addAudioInput,
  addComputerSound,
  addHummingGuest,
  expectMaster,
  expectOutput,
  openAudioSourceDialog,
  openPlayer,
  press,
  recordMix,
  SILENT,
  strip,
  switchToMusicMode,
  toneDb,
} from './harness/sound';
import { SPEAKERS } from './harness/soundServer';
import { eventually } from './harness/studio';

test('a headset that is unplugged on air is not replaced, is reported missing, and comes back', async ({ enter }) => {
  // The second microphone is there to be picked by mistake: any sound at 1000 Hz means that Webcam
  // has stepped in for Headset.
  const { page, computer, sound, microphones } = await enter({
    production: SMALL_PICTURE,
    microphones: { Headset: 440, Webcam: 1000 },
  });
  const headphones = sound.addOutput('Headphones');
  sound.pactl('set-default-sink', 'Headphones');
  await switchToMusicMode(page);
  const dialog = await openAudioSourceDialog(page);
  await dialog.getByRole('option', { name: 'Headset Already added' }).waitFor();
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('slider', { name: 'Mic gain' }).fill('60');
  for (const key of ['Unmute Mic', 'Hear Mic in your monitor', 'Monitor']) await press(page, key);
  await expectOutput(sound, 'Headphones', { 440: -12 });
  await (await addRtmpServer(page, computer, 'Hall')).listen();
  await goVero(page);

  // Not awaited here, so that the recording spans the unplugging; awaited at once, it would hold
  // just the time before.
  const pulled = recordMix(page, 2);
  microphones.Headset.unplug();
  headphones.unplug();
  expect(toneDb(await pulled, 1000)).toBeLessThan(-40);
  const alarm = page.getByText('No audio is reaching the live broadcast');
  await alarm.waitFor();
  await expectOutput(sound, SPEAKERS, { 440: SILENT });

  headphones.plugIn();
  microphones.Headset.plugIn();
  await alarm.waitFor({ state: 'detached' });
  await expectMaster(page, { 440: -12, 1000: SILENT });
  await expectOutput(sound, 'Headphones', { 440: -12 });
  // Like a headset that the system makes the default as soon as it is plugged in.
  for (const kind of ['source', 'sink']) sound.pactl(`set-default-${kind}`, kind === 'source' ? 'Webcam' : SPEAKERS);
  // The defaults of the system now point to Webcam and to the speakers, yet the mix must stay with
  // Headset, and the monitor must not move to the speakers.
  await expectMaster(page, { 440: -12, 1000: SILENT });
  await expectOutput(sound, SPEAKERS, { 440: SILENT });
});

test('another microphone takes the place of a lost one when the operator chooses it', async ({ enter }) => {
  const { page, microphones } = await enter({ production: SMALL_PICTURE, microphones: { Headset: 440, Webcam: 1000 } });
  await switchToMusicMode(page);
  await press(page, 'Unmute Mic');
  await expectMaster(page, { 440: -1, 1000: SILENT });
  microphones.Headset.unplug();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Got it' }).click();
  await chooseInSceneMenu(page, 'Audio device recovery');
  const recovery = page.getByRole('dialog', { name: 'Audio device recovery' });
  await recovery.getByRole('option', { name: 'Webcam' }).click();
  await recovery.getByRole('button', { name: 'Use replacement' }).click();
  await recovery.getByText('No disconnected microphone').waitFor();
  // The levels of before have changed places. Nobody has unmuted anything since, so Webcam has
  // also taken over that the channel is on, and its gain.
  await expectMaster(page, { 440: SILENT, 1000: -1 });
});

test('after a restart of the sound server, everything is heard again', async ({ enter }) => {
  const { page, computer, sound } = await enter({ production: SMALL_PICTURE, microphones: { Desk: 440, Piano: 1000 } });
  sound.play({ hertz: 600 });
  await switchToMusicMode(page);
  await addAudioInput(page, 'Piano');
  await addComputerSound(page);
  for (const key of ['Hear Piano in your monitor', 'Monitor']) await press(page, key);
  for (const [name, hertz] of [
    ['Ana', 1400],
    ['Tomas', 1800],
  ] as const) {
    await addHummingGuest(page, name, hertz, { isConnected: true });
    await press(page, `${name}: Broadcast - off air`);
    await page.getByRole('slider', { name: `${name} gain` }).fill('50');
  }
  // Desk has not been unmuted, so its 440 Hz must be absent before the crash and also after it.
  const heard = { 440: SILENT, 600: -12, 1000: -10, 1400: -32, 1800: -32 };
  await expectMaster(page, heard);

  // The server is still the same, so no microphone is opened again.
  const recorders = sound.pactl('list', 'short', 'source-outputs');
  // The count proves that a process was hit. With a pattern that matches nothing, the comparison
  // below would pass without a test.
  expect(computer.signal(/^pactl subscribe/)).toBeGreaterThan(0);
  await sleep(2000);
  // The short list starts its lines with the index of the stream, so a microphone that was closed
  // and opened again would change the text even if all else were equal.
  expect(sound.pactl('list', 'short', 'source-outputs')).toBe(recorders);

  sound.crash();
  // The loss has to be seen before the server starts again; otherwise the levels below could still
  // be those from before the crash.
  await eventually(async () => (await page.getByText('Source unavailable').count()) === 3);
  await sound.startAgain();
  // The tone ended with the old server and has to be started anew, unlike the inputs, which the
  // Studio must reopen by itself.
  sound.play({ hertz: 600 });
  await expectMaster(page, heard);
  await expectOutput(sound, SPEAKERS, { 1000: -10 });
});

test('a shared window keeps its sound, whichever process dies', async ({ enter }) => {
  const { page, computer, sound } = await enter({ production: SMALL_PICTURE, microphones: {} });
  sound.play({ hertz: 600 });
  openPlayer(computer, sound, 'Film', 1800);
  openPlayer(computer, sound, 'Chat', 2500);
  await shareWindow(page, 'Film', { withSound: true });
  await shareWindow(page, 'Chat', { withSound: false });
  await take(page);
  // 600 Hz belongs to no shared window and 2500 Hz to Chat, which is shared without sound, so
  // Film's 1800 Hz is all that may pass.
  const onlyTheFilm = { 600: SILENT, 1800: -18, 2500: SILENT };
  await expectMaster(page, onlyTheFilm);

  const afterwards = recordMix(page, 3);
  expect(computer.signal(/processAudioHelper/)).toBe(1);
  const samples = await afterwards;
  // Neither foreign tone may slip in while the helper is replaced. Film's own tone is not judged
  // here, as it is expected again just below.
  expect([600, 2500].map((hertz) => toneDb(samples, hertz) < -60)).toEqual([true, true]);
  await expectMaster(page, onlyTheFilm);
  expect(computer.signal(/captureHelper/)).toBe(2);
  // Silence is awaited first, because the next expectation could otherwise be met by sound from
  // before the helpers died.
  await expectMaster(page, { ...onlyTheFilm, 1800: SILENT });
  await expectMaster(page, onlyTheFilm);

  await press(page, 'Mute Screen Share');
  await reload(page);
  await strip(page, 'Screen Share').getByText('Off air').waitFor();
  await press(page, 'Unmute Screen Share');
  await take(page);
  await expectMaster(page, onlyTheFilm);
});
