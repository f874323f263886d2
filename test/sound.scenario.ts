/*
 * Checks by measurement what is heard where: in the mix for viewers, at the speakers and by a
 * guest. Most sources get a tone of their own, so the level at each frequency tells which of them
 * is in a recording and how loud. The tests drive mixer, monitor and shared media through the page
 * or its store, while programs and microphones play on a sound server. Levels take time to settle,
 * so the checks go through helpers that expect a set of tones, and the order of steps matters:
 * each expectation builds on the faders, mutes and sources left by the steps before.
 */
import { execFileSync, spawn } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { cleanEnvironment } from './harness/cleanEnvironment';
import { makeClip } from './harness/clips';
import { test } from './harness/enter';
import { runtimeOf, take } from './harness/program';
import { shareScreen, shareWindow } from './harness/screens';
import { reload, startSignedIn } from './harness/signedIn';
import {
  addAudioInput,
  addComputerSound,
  addHummingGuest,
  expectMaster,
  expectTones,
  listenOn,
  openAudioSourceDialog,
  openPlayer,
  press,
  recordMix,
  removeInput,
  SILENT,
  strip,
  switchToMusicMode,
  toneDb,
} from './harness/sound';
import { isPipeWire } from './harness/soundDaemons';
import { RECORDED_RATE, SPEAKERS } from './harness/soundServer';
import { type Computer, eventually } from './harness/studio';

/**
 * The exact name matters: otherwise "Mute Mic" would also match "Unmute Mic".
 */
const isShown = (page: Page, name: string) =>
  page.getByRole('region', { name: 'Audio mixer' }).getByRole('button', { name, exact: true }).waitFor();
/**
 * The processes that capture sound for the Studio; a bare `parec` counts only at the start of the
 * command.
 */
const helpersOf = (computer: Computer) =>
  computer.processes().filter(({ command }) => /processAudioHelper|^parec/.test(command));

test('two inputs are mixed, lowered, soloed and muted; one is unplugged and comes back', async ({ enter }) => {
  const { page, sound, microphones } = await enter({ microphones: { Desk: 440, Piano: 1000, Bass: 200 } });
  await switchToMusicMode(page);
  for (const name of ['Piano', 'Bass']) await addAudioInput(page, name);
  // The microphone at 440 Hz is still muted, while added inputs are heard at once.
  await expectMaster(page, { 440: SILENT, 1000: -10, 200: -10 });

  const fader = page.getByRole('slider', { name: 'Piano gain' });
  // A double click resets the fader. That raises the piano from -10 to -6 dB, so an added input
  // starts 4 dB below the reset position. At 50 it falls by another 20 dB, to -26.
  await fader.dblclick();
  await expectMaster(page, { 1000: -6, 200: -10 });
  await fader.fill('50');
  await expectMaster(page, { 1000: -26, 200: -10 });

  await press(page, 'Solo Bass');
  await expectMaster(page, { 1000: SILENT, 200: -10 });
  // Mute wins over solo, and the soloed but muted bass still keeps the piano out. Only clearing
  // the solo brings the piano back.
  await press(page, 'Mute Bass');
  await expectMaster(page, { 1000: SILENT, 200: SILENT });
  await press(page, 'Clear solo on Bass');
  await expectMaster(page, { 440: SILENT, 1000: -26, 200: SILENT });
  await press(page, 'Unmute Bass');

  microphones.Bass.unplug();
  await eventually(() => page.getByRole('slider', { name: 'Bass gain' }).isDisabled());
  microphones.Bass.plugIn();
  // The bass returns by itself, with the level it had before it was unplugged.
  await expectMaster(page, { 1000: -26, 200: -10 });

  await removeInput(page, 'Piano');
  await expectMaster(page, { 1000: SILENT, 200: -10 });
  // The microphone and the bass: neither the dialog's meter nor the removed input holds a device any more.
  await eventually(
    () => sound.pactl('list', 'short', 'source-outputs'),
    (listed) => listed.match(/^\d+\t\d+\t\d+\t/gm)?.length === 2,
  );
});

test('computer sound contains other programs on any output, but never the Studio’s own sound', async ({ enter }) => {
  const { page, computer, sound } = await enter({ microphones: {} });
  sound.addOutput('Television');
  sound.play({ hertz: 600 });
  await addComputerSound(page);
  await addHummingGuest(page, 'Tomas', 1400);
  await page.getByRole('button', { name: 'Turn on' }).click();
  await press(page, 'Tomas: Broadcast - off air');
  // The speakers carry both the other program and the guest, so a plain capture of that output
  // would contain the guest twice. The mix must have him once.
  await expectTones(() => sound.record(SPEAKERS, 1), { 600: -12, 1400: -12 });
  await expectMaster(page, { 600: -12, 1400: -12 });
  // Recorded for Tomas, the mix leaves out his own voice, or he would hear himself.
  await expectTones(() => recordMix(page, 0.5, 'Tomas'), { 600: -12, 1400: SILENT });

  // If his voice returned through the speakers, it would not match his fader exactly.
  await page.getByRole('slider', { name: 'Tomas gain' }).fill('50');
  await expectMaster(page, { 600: -12, 1400: -32 });

  // Starts after the capture and on another output, and is then moved to the speakers while it
  // plays. It must stay in the mix at the same level throughout.
  const late = sound.play({ hertz: 2200, output: 'Television' });
  await expectMaster(page, { 600: -12, 2200: -12 });
  // The last line of the listing is taken as the newest stream; its first column is the number
  // that `move-sink-input` needs.
  const [stream = ''] = sound.pactl('list', 'short', 'sink-inputs').trim().split('\n').at(-1)?.split('\t') ?? [];
  sound.pactl('move-sink-input', stream, SPEAKERS);
  await expectMaster(page, { 600: -12, 2200: -12 });
  late.stop();
  await expectMaster(page, { 600: -12, 2200: SILENT });

  await reload(page);
  await expectMaster(page, { 600: -12 });
  await removeInput(page, 'Computer sound');
  // Removing the input must also end the processes that captured for it.
  await eventually(() => helpersOf(computer).length === 0);
});

// Beside PipeWire, a virtual output plays a film up to 4 % too high for half a minute.
test.skipIf(isPipeWire)(
  'with "Monitor" off, the desk hears a film and nobody else, and the key leaves no gap in it',
  {
    timeout: 300_000,
  },
  async ({ enter }) => {
    const { page, computer, sound } = await enter({ microphones: { Desk: 440 } });
    await switchToMusicMode(page);
    await page.getByRole('slider', { name: 'Mic gain' }).fill('60');
    for (const key of ['Unmute Mic', 'Hear Mic in your monitor']) await press(page, key);
    await addHummingGuest(page, 'Tomas', 1400);
    // As long as the test's timeout, so the film cannot run out before the test ends.
    const film = makeClip(computer, 'film.mp4', { seconds: 300, size: '320x180', sound: 'sine=200,volume=6dB' });
    const runtime = await runtimeOf(page);
    const phase = () => runtime.evaluate(({ store }) => store.getState().outputMonitoring.phase);
    await runtime.evaluate(({ actions }, filePath) => actions.addMediaSource({ filePath, name: 'Film' }), film);
    await page.getByRole('group', { name: 'Film playback' }).getByRole('button', { name: 'Play' }).click();
    const atDesk = (tones: Record<number, number>) => expectTones(() => sound.record(SPEAKERS, 0.5), tones);
    await atDesk({ 440: SILENT, 1400: SILENT, 200: -12 });
    // The film has not been taken to Vero, so the desk hears it and viewers do not.
    await expectMaster(page, { 200: SILENT });
    await page.getByRole('slider', { name: 'Film gain' }).fill('50');
    await atDesk({ 440: SILENT, 1400: SILENT, 200: -32 });
    await page.getByRole('slider', { name: 'Film gain' }).dblclick();
    await press(page, 'Mute Film');
    await atDesk({ 200: SILENT });
    await press(page, 'Unmute Film');
    await atDesk({ 200: -12 });
    // The film is audible although monitoring counts as off; the two must not be confused.
    expect(await phase()).toBe('off');

    // The output stays open, so the film goes on without a gap.
    const playing = () => sound.pactl('list', 'short', 'sink-inputs');
    // The listing is compared as text. A stream that was closed and opened again would get a new
    // number and show up as a difference.
    const before = playing();
    await press(page, 'Monitor');
    await atDesk({ 440: -12, 1400: -12, 200: -12 });
    expect([await phase(), playing()]).toEqual(['active', before]);
    await press(page, 'Monitor');
    await atDesk({ 440: SILENT, 1400: SILENT, 200: -12 });
    // Two presses for two steps: the first hides only the picture, the second ends the sound as
    // well.
    await page.getByRole('button', { name: 'Hide the picture, keep the sound' }).click();
    await page.getByRole('button', { name: 'Switch off the sound, too' }).click();
    await atDesk({ 200: SILENT });

    await runtime.evaluate(({ actions }) => actions.setDeviceSetupOpen(true));
    const setup = page.getByRole('dialog', { name: 'Device setup' });
    await setup.getByText('You do not hear your guests.').waitFor();
    // Choosing the speakers here has to switch monitoring on, since it was off until now.
    await setup.getByLabel('Speakers').selectOption({ label: `${SPEAKERS} (default)` });
    await setup.getByText('Monitoring active').waitFor();
  },
);

test('the microphone is heard on the chosen output only, and keeps its settings after a restart', async ({ enter }) => {
  const { page, sound, microphones } = await enter({ microphones: { Headset: 440 } });
  for (const name of ['A', 'B']) sound.addOutput(name);
  // Stores the device by its id, which only the browser knows. The page reads the choice when it
  // loads, hence the reload below.
  await page.evaluate(async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    localStorage.setItem(
      'varnelo:selected-microphone:v1',
      devices.find(({ label }) => label === 'Headset')?.deviceId ?? '',
    );
  });
  await switchToMusicMode(page);
  await reload(page);
  const meter = page.getByRole('meter', { name: 'Mic level' });
  // The meter moves while the microphone is still muted, so the operator sees that it works before
  // anyone hears it.
  await eventually(async () => Number(await meter.getAttribute('aria-valuenow')) > 80);
  await expectMaster(page, { 440: SILENT });

  await page.getByRole('slider', { name: 'Mic gain' }).fill('60');
  await press(page, 'Unmute Mic');
  await press(page, 'Hear Mic in your monitor');
  await listenOn(page, 'A');
  // The second choice replaces the first: afterwards only B may carry the microphone, neither A
  // nor the speakers.
  await listenOn(page, 'B');
  await expectTones(() => sound.record('B', 1), { 440: -12 });
  for (const output of ['A', SPEAKERS]) await expectTones(() => sound.record(output, 0.5), { 440: SILENT });
  await listenOn(page, 'Off');
  await expectTones(() => sound.record('B', 0.5), { 440: SILENT });

  const notice = page.getByText('Microphone Disconnected');
  // Waits for the notice to appear before plugging in again, and for both messages to go, so that
  // the next check does not measure the gap.
  const pullAndPlug = async () => {
    microphones.Headset.unplug();
    await notice.waitFor();
    microphones.Headset.plugIn();
    await notice.waitFor({ state: 'detached' });
    await page.getByText('Source unavailable').waitFor({ state: 'detached' });
  };
  // Done once unmuted and once muted: the microphone must come back in the state in which it was
  // lost.
  await pullAndPlug();
  await expectMaster(page, { 440: -12 });
  await press(page, 'Mute Mic');
  await pullAndPlug();
  await expectMaster(page, { 440: SILENT });
  await isShown(page, 'Unmute Mic');
});

test('a microphone that another program uses is named, and opens automatically once it is free', async ({ enter }) => {
  const { page, computer, sound } = await enter({ microphones: { Desk: 440 } });
  await switchToMusicMode(page);
  const env = { ...cleanEnvironment, HOME: computer.home };
  // Really records from the device, so the server lists a program of this name that the notice can
  // mention.
  const holder = spawn('parec', ['-s', sound.address, '-d', 'Desk', '--client-name=Dictaphone'], {
    env,
    stdio: 'ignore',
  });
  // A sound server shares its devices, so the refusal of a sound card is simulated where the page opens it.
  await page.addInitScript(() => {
    // Bound to its object, because the browser refuses `getUserMedia` when it is called without
    // it.
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = (wanted) =>
      'isFree' in window
        ? open(wanted)
        : Promise.reject(new DOMException('Could not start audio source', 'NotReadableError'));
  });
  await reload(page);
  const notice = page.getByText('Your microphone is being used by Dictaphone.');
  await notice.waitFor();

  // Both are needed: the kill removes the program from the server's list, and the flag lets the
  // page open the device. Only the presence of `isFree` counts.
  holder.kill();
  await page.evaluate(() => Object.assign(window, { isFree: true }));
  await notice.waitFor({ state: 'detached' });
  await eventually(
    async () => Number(await page.getByRole('meter', { name: 'Mic level' }).getAttribute('aria-valuenow')) > 80,
  );
  // Nobody has unmuted it.
  await isShown(page, 'Unmute Mic');
});

test("a shared window brings its own program's sound, and only once it is on Vero", async ({ enter }) => {
  const { page, computer, sound } = await enter({ microphones: {} });
  // A program outside the shared window. Its tone must not come along with the window.
  sound.play({ hertz: 600 });
  openPlayer(computer, sound, 'Player', 1800);
  await shareWindow(page, 'Player', { withSound: true });
  // The level already moves on Preview, while the mix stays silent until the take.
  await eventually(
    async () =>
      Number(await page.getByRole('meter', { name: 'Screen Share level' }).getAttribute('aria-valuenow')) > 40,
  );
  await page.getByText('Screen · audio included').waitFor();
  await expectMaster(page, { 600: SILENT, 1800: SILENT });
  await take(page);
  await expectMaster(page, { 600: SILENT, 1800: -18 });

  // Computer sound already contains the player, so the window's own strip goes away and 1800 Hz
  // stays at -18 dB instead of doubling. Removing the input gives the window its sound back.
  await addComputerSound(page);
  await strip(page, 'Screen Share').waitFor({ state: 'detached' });
  await expectMaster(page, { 600: -12, 1800: -18 });
  await removeInput(page, 'Computer sound');
  await expectMaster(page, { 600: SILENT, 1800: -18 });

  // The shared screen brings all programs, but only after its take. Until then the mix keeps just
  // the sound of the window on Vero.
  await shareScreen(page, { withSound: true });
  await page.getByRole('button', { name: 'Hide Screen Share 1' }).click();
  await expectMaster(page, { 600: SILENT, 1800: -18 });
  await take(page);
  await expectMaster(page, { 600: -12, 1800: -18 });
});

test('all shared windows on Vero are heard, even with a silent one among them', async ({ computer }) => {
  const sound = await computer.startSound();
  openPlayer(computer, sound, 'Slides', 0);
  openPlayer(computer, sound, 'Film', 1800);
  openPlayer(computer, sound, 'Radio', 600);
  const { page } = await startSignedIn(computer);
  // The slides are silent on purpose.
  await page.evaluate(() => localStorage.setItem('varnelo.silentShareAudioNotice.hidden', '1'));
  const runtime = await runtimeOf(page);
  // Finds the window by its exact title and passes null when there is none.
  const share = (name: string) =>
    runtime.evaluate(async ({ actions }, title) => {
      const sources = (await window.varnelo?.desktop?.listSourceNames?.()) ?? [];
      await actions.startScreenShare(sources.find((source) => source.name === title)?.id ?? null);
    }, name);
  for (const name of ['Slides', 'Film', 'Radio']) await share(name);
  await expectMaster(page, { 600: SILENT, 1800: SILENT });
  await take(page);
  await expectMaster(page, { 600: -18, 1800: -18 });

  // The whole screen includes all windows, but nobody hears them twice.
  await share('Entire screen');
  await take(page);
  await expectMaster(page, { 600: -18, 1800: -18 });
});

test('without a sound server the Studio says what is missing, and a broadcast gets silence', async ({ enter }) => {
  const { page } = await enter();
  const dialog = await openAudioSourceDialog(page);
  await dialog.getByText('No audio inputs detected').waitFor();
  await dialog.getByRole('button', { name: 'Computer sound' }).click();
  await page.getByText('No sound server (PulseAudio or PipeWire) answers on this computer.').waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  await strip(page, 'Mic').getByText('Source unavailable').waitFor();
  // Half a second at 48,000 samples per second gives 24,000. Each must be exactly zero, so even
  // faint noise would fail.
  expect(await recordMix(page, 0.5)).toEqual(new Float32Array(24_000));
});

test('whoever sings to music from the Studio is heard in time with it', async ({ enter }) => {
  const { page, computer, sound } = await enter({ microphones: {} });
  // The singer repeats what the headphones play, without any delay.
  const singer = ['source_name=Singer', `master=${SPEAKERS}.monitor`];
  // Turns what the speakers play into a microphone. As the default source it becomes the Studio's
  // "Mic".
  sound.pactl('load-module', 'module-remap-source', ...singer, "source_properties=device.description='Singer'");
  sound.pactl('set-default-source', 'Singer');
  await switchToMusicMode(page);
  const song = join(computer.home, 'song.wav');
  // A burst of 1500 Hz lasting 5 ms at the start of every second, with silence between.
  const beats = "aevalsrc='0.4*sin(2*PI*1500*t)*lt(mod(t,1),0.005)':s=48000";
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', beats, '-t', '60', song]);
  // The song must reach the speakers, or the singer has nothing to repeat.
  await press(page, 'Monitor');
  await press(page, 'Unmute Mic');
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, filePath) => actions.addMediaSource({ filePath }), song);
  await take(page);

  /** How long each beat lasts, with the singer's. */
  const beatsMs = (samples: Float32Array): number[] => {
    // Positions of the samples above a small threshold, in rising order.
    const loud = [...samples.keys()].filter((at) => Math.abs(samples[at] ?? 0) > 0.02);
    // A beat ends where the next loud sample is more than a third of a second away, and starts
    // where the previous one is. The infinite defaults make the very first loud sample a start and
    // the very last an end, so both lists have the same length. A burst at 0 to 5 ms with its echo
    // at 30 to 35 ms counts as one beat of 35 ms.
    const ends = loud.filter((at, index) => (loud[index + 1] ?? Number.POSITIVE_INFINITY) - at > RECORDED_RATE / 3);
    const starts = loud.filter((at, index) => at - (loud[index - 1] ?? Number.NEGATIVE_INFINITY) > RECORDED_RATE / 3);
    return ends.map((end, index) => Math.round((end - (starts[index] ?? 0)) / (RECORDED_RATE / 1000)));
  };
  // The first and last beat may be cut by the recording and are dropped. The song alone lasts
  // about 5 ms per beat, so more than 6 shows that the singer is in the mix, and less than 80
  // limits the delay to about 75 ms.
  await eventually(
    async () => beatsMs(await recordMix(page, 5)).slice(1, -1),
    (lengths) => lengths.length >= 3 && lengths.every((ms) => ms > 6 && ms < 80),
    40_000,
  );
});

test('viewers hear music from its start, and nothing of the place at which it played on Preview', async ({ enter }) => {
  const { page, computer } = await enter({ microphones: {} });
  const song = join(computer.home, 'song.wav');
  // 500 Hz for the first four seconds and 3000 Hz after that, so the pitch tells which part of the
  // song is heard.
  const tones = "aevalsrc='0.3*sin(2*PI*t*if(lt(t,4),500,3000))':s=48000";
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tones, '-t', '60', song]);
  await (await runtimeOf(page)).evaluate(async ({ store, actions }, filePath) => {
    await actions.addMediaSource({ filePath });
    // The default gives an empty id when the list has no source, which keeps the types simple.
    const [{ id } = { id: '' }] = store.getState().mediaSources;
    actions.sendMediaCommand(id, { type: 'seek', positionSec: 10 });
    actions.sendMediaCommand(id, { type: 'play' });
  }, song);
  await sleep(1000);
  // Begins before the take, so the recording contains the switch itself. About half a second of
  // its three passes first; the rest is shorter than the four seconds of 500 Hz, so a song played
  // from its start cannot reach 3000 Hz.
  const mix = recordMix(page, 3);
  await sleep(500);
  await take(page);
  const heard = await mix;
  expect(toneDb(heard, 500)).toBeGreaterThan(-20);
  // Second 10, where it played on Preview, would sound at 3000 Hz. Even a short remainder at the
  // switch would lift this level.
  expect(toneDb(heard, 3000)).toBeLessThan(-70);
});
