/*
 * Gives each microphone, film and guest a tone of its own and finds out who is heard by measuring
 * those tones. Sound is taken where it arrives: in the file that stands for the viewers, in Ben's
 * recording, and in the headphones. The first scenario works the mixer's keys on air and then
 * again in a recording alone; the second follows guests from their approval to backstage and back.
 * Changes take time to arrive, so the last second is measured again and again until it matches.
 */
import { execFileSync, spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { addRtmpServer, goVero } from './harness/broadcast';
import { test } from './harness/enter';
import { createGuestLink, decodeSound, letIn } from './harness/guests';
import { runtimeOf, showPatches, take } from './harness/program';
import { recorded, recordingFolder, startRecording } from './harness/recording';
import { SMALL_PICTURE } from './harness/signedIn';
import { addAudioInput, press, soundAlert, strip, switchToMusicMode, toneDb } from './harness/sound';
import { RECORDED_RATE, SPEAKERS } from './harness/soundServer';
import { type Computer, eventually } from './harness/studio';

/**
 * Frequencies in hertz. The order counts too: namesIn lists the names in it, so expected strings
 * have to keep the order 'mic piano film ada ben'.
 */
const TONES = { mic: 300, piano: 1000, film: 2600, ada: 1700, ben: 3600 };

/**
 * The film lasts 400 seconds, as long as the scenario may run, so its tone does not end in the
 * middle.
 */
const makeFilm = ({ home }: Computer): string => {
  const file = join(home, 'film.mp4');
  const inputs = ['color=black:s=64x36:r=5', `sine=${TONES.film}:r=48000`].flatMap((one) => ['-f', 'lavfi', '-i', one]);
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-af', 'volume=6dB', '-t', '400', '-c:a', 'aac', file]);
  return file;
};

/** Decodes a film while it is being written. The returned function gives the last second of its sound. */
const listenTo = (file: string): (() => Float32Array) => {
  const given = ['-v', 'fatal', '-i', '-', '-vn', '-ac', '1', '-ar', String(RECORDED_RATE), '-f', 'f32le', '-'];
  // Reads from the first byte and goes on as the file grows. With --pid, tail ends by itself if
  // the test process dies.
  const writer = spawn('tail', ['--bytes=+1', '--follow', `--pid=${process.pid}`, file], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const decoder = spawn('ffmpeg', given, { stdio: [writer.stdout, 'pipe', 'ignore'] });
  onTestFinished(() => void writer.kill());
  const second = RECORDED_RATE * Float32Array.BYTES_PER_ELEMENT;
  let heard = Buffer.alloc(0);
  decoder.stdout.on('data', (part: Buffer) => {
    heard = Buffer.concat([heard, part]);
    // Cuts back to one second once more than two have gathered. The mask rounds the cut down to a
    // multiple of four bytes, 10 to 8 for example, because a cut inside a float would garble the
    // samples that follow.
    if (heard.length > 2 * second) heard = heard.subarray((heard.length - second) & ~3);
  });
  // Copies into a fresh buffer, since a Float32Array may not start at an arbitrary offset, and
  // drops an unfinished last sample. Early on, the result is shorter than a second.
  return () => new Float32Array(new Uint8Array(heard.subarray(0, heard.length & ~3)).buffer).slice(-RECORDED_RATE);
};

/**
 * A tone counts as heard above -42 dB. If none does, the result is an empty string, which is how
 * silence is expected below.
 */
const namesIn = (heard: Float32Array): string =>
  Object.entries(TONES)
    .flatMap(([name, hertz]) => (toneDb(heard, hertz) > -42 ? name : []))
    .join(' ');

/**
 * Two ways to the viewers' sound. Each gives the path of a file that is still being written, which
 * listenTo can follow.
 */
const putOut = {
  'on air': async (page: Page, computer: Computer) => {
    const { file, arrives } = await (await addRtmpServer(page, computer, 'Hall')).listen();
    await goVero(page);
    await arrives();
    return file;
  },
  'in a recording alone': async (page: Page, computer: Computer) => {
    await startRecording(page);
    return recorded(recordingFolder(computer), 2);
  },
};

test.for(Object.keys(putOut) as (keyof typeof putOut)[])(
  '%s, each key of the mixer changes what viewers, guests and the headphones hear, as it should',
  { timeout: 400_000 },
  async (where, { enter }) => {
    const { page, service, computer, sound } = await enter({
      production: SMALL_PICTURE,
      microphones: { Desk: TONES.mic, Piano: TONES.piano },
    });
    const runtime = await runtimeOf(page);
    await switchToMusicMode(page);
    await addAudioInput(page, 'Piano');
    await press(page, 'Unmute Mic');
    await press(page, 'Monitor');
    const [ada, ben] = await letIn(runtime, service, await createGuestLink(runtime, 2), [
      { name: 'Ada', toneHz: TONES.ada },
      { name: 'Ben', toneHz: TONES.ben },
    ]);
    if (!ada || !ben) throw new Error('Nobody has come.');
    await page.getByRole('button', { name: 'Ada, Backstage. Move or route' }).click();
    await page.getByRole('menuitem', { name: 'Move to On stage' }).click();
    // He waits backstage, out of the picture.
    await runtime.evaluate(({ actions }, id) => actions.toggleRemoteSource(`remote:production:${id}`), ben.id);
    await runtime.evaluate(({ actions }, filePath) => actions.addMediaSource({ filePath }), makeFilm(computer));
    await take(page, 'Cut');
    const viewersHear = listenTo(await putOut[where](page, computer));

    /** Waits until these are heard by viewers, by Ben, and in the headphones. */
    const expectHeard = async (viewers: string, guest: string, headphones: string) => {
      const wanted = { viewers, guest, headphones };
      // The keys stand in the same order as in wanted, because the two are compared as JSON text.
      const listen = async () => ({
        viewers: namesIn(viewersHear()),
        guest: namesIn((await decodeSound(await ben.recording())).slice(-RECORDED_RATE)),
        headphones: namesIn(await sound.record(SPEAKERS, 1)),
      });
      await eventually(listen, (heard) => JSON.stringify(heard) === JSON.stringify(wanted), 60_000);
    };
    const all = 'mic piano film ada';
    // The host's own microphones are missing in the headphones, and Ben, who waits backstage, is
    // heard nowhere else.
    await expectHeard(all, all, 'film ada ben');

    await page.getByRole('button', { name: 'Mute Vero audio' }).click();
    await soundAlert(page, /^Vero is muted\. (Ada and Ben|Ben and Ada) still hear the room\.$/).waitFor();
    await expectHeard('', all, 'film ada ben');
    await page.getByRole('button', { name: 'Unmute Vero audio' }).click();

    await press(page, 'Solo Video 1');
    await expectHeard('film', 'film', 'film');
    await page.getByRole('button', { name: 'Add scene' }).last().click();
    await take(page, 'Cut');
    // The film went with its scene, and its solo no longer silences Ada. The microphones are muted
    // at this point, so they are unmuted next.
    await expectHeard('ada', 'ada', 'ada ben');
    for (const name of ['Mic', 'Piano']) await press(page, `Unmute ${name}`);
    await expectHeard('mic piano ada', 'mic piano ada', 'ada ben');

    await press(page, 'Hear Piano in your monitor');
    await press(page, 'Mute Mic');
    await page.getByRole('button', { name: 'Hold to talk to Backstage' }).hover();
    await page.mouse.down();
    await soundAlert(page, '“Piano” is still heard.').waitFor();
    // While the button is held, Ben hears Mic although it is muted, and viewers do not. Piano
    // stays open to them, as the alert says.
    await expectHeard('piano ada', 'mic piano ada', 'piano ada ben');
    await page.mouse.up();

    await press(page, 'Piano: Broadcast - on air');
    await soundAlert(page, 'Your microphone is muted. Only your guests are heard.').waitFor();
    // Off the broadcast, Piano is lost to viewers alone; Ben and the headphones keep it.
    await expectHeard('ada', 'piano ada', 'piano ada ben');
    await eventually(() => strip(page, 'Piano').getByRole('button', { name: 'Solo Piano' }).isDisabled());
  },
);

test('viewers hear whoever was let in and shown, on two screens and on one, until the host takes the voice', {
  timeout: 400_000,
}, async ({ enter }) => {
  const { page, service, computer } = await enter({ production: SMALL_PICTURE, microphones: {} });
  const runtime = await runtimeOf(page);
  await switchToMusicMode(page);
  const { file, arrives } = await (await addRtmpServer(page, computer, 'Hall')).listen();
  await showPatches(page, ['#336699', 0, 0, 960, 540]);
  await take(page, 'Cut');
  await goVero(page);
  await arrives();
  const lastSecond = listenTo(file);
  const link = await createGuestLink(runtime, 3);
  const approve = async (name: string, toneHz: number) => {
    const guest = await service.joinGuest(link, { name, toneHz });
    const request = page.getByRole('dialog', { name: `${name} wants to join` });
    const text = await request.innerText();
    await request.getByRole('button', { name: 'Approve' }).click();
    return { guest, text };
  };
  const viewersHear = (wanted: string) =>
    eventually(
      () => namesIn(lastSecond()),
      (heard) => heard === wanted,
      60_000,
    );
  // Exact, because 'On Vero' is also the beginning of 'On Vero, not heard'.
  const expectCard = (name: string, status: string) =>
    page.getByRole('article', { name }).getByText(status, { exact: true }).waitFor();
  const openRoom = () => page.getByRole('button', { name: 'Guest room' }).first().click();

  const ada = await approve('Ada', TONES.ada);
  expect(ada.text).toContain('Viewers see and hear them once you take them to Vero.');
  await openRoom();
  await expectCard('Ada', 'In Preview');
  await page.keyboard.press('Escape');
  await take(page, 'Cut');
  await viewersHear('ada');

  await page.getByRole('radio', { name: '1 Screen' }).click();
  const ben = await approve('Ben', TONES.ben);
  expect(ben.text).toContain('If you approve, viewers see and hear them immediately.');
  // On one screen no take is needed: the approval alone puts Ben on air.
  await viewersHear('ada ben');

  // The picture changes, and they go on talking.
  await page.getByRole('button', { name: 'Add scene' }).last().click();
  await showPatches(page, ['#c02020', 0, 0, 960, 540]);
  await openRoom();
  await expectCard('Ada', 'Heard, not in the picture');
  await viewersHear('ada ben');

  // She reloads her page: nobody is asked.
  await service.stopDiffering('fresh');
  await ada.guest.leave();
  // Joins directly and not through approve, which would wait for a dialog that must not come.
  await service.joinGuest(link, { name: 'Ada', toneHz: TONES.ada });
  await viewersHear('ada ben');
  await page.getByRole('button', { name: 'Take Ben out of the picture' }).click();
  await page.getByRole('button', { name: 'Mute audio for Ada' }).click();
  // Ben is out of the picture and still heard; with Ada muted, his tone is the only one left.
  await viewersHear('ben');
  await page.getByRole('button', { name: 'Restore audio for Ada' }).click();
  await page.keyboard.press('Escape');
  await viewersHear('ada ben');

  await page.getByRole('button', { name: 'Ben, On stage. Move or route' }).click();
  await page.getByRole('menuitem', { name: 'Move to Backstage' }).click();
  // Backstage, unlike being out of the picture, takes his voice from viewers.
  await viewersHear('ada');
  await openRoom();
  await expectCard('Ben', 'Backstage');
  await page.getByRole('button', { name: 'Bring Ben into the picture' }).click();
  await expectCard('Ben', 'On Vero');
  await viewersHear('ada ben');
  await ben.guest.change({ hasMicrophone: false });
  await expectCard('Ben', 'On Vero, not heard');
});
