/*
 * Checks the files that recordings and replay clips leave behind, both during a broadcast and
 * around its start and end. A shared start puts a test signal on the devices, takes the camera,
 * sets clips to 15 s and begins to count media recorders; only then do the tests go on air. The
 * files are probed for format and length and analysed for lost pictures and for the offset between
 * sound and picture.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { addRtmpServer, endVero, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { analyze } from '../harness/media/analyze';
import { putSignalOnDevices } from '../harness/media/page';
import { runtimeOf, take } from '../harness/program';
import { chooseInSceneMenu, probeFilm, readFileNotice, recButton, startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { type Computer, test } from '../harness/studio';

/**
 * The length is absent because it differs by file; toMatchObject ignores what is not named here.
 */
const FINISHED = { start: 0, streams: ['h264 1920x1080', 'aac 48000 Hz, 2 channels'] };

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

const startWithSignal = async (computer: Computer) => {
  const { page } = await startSignedIn(computer, fakeCameras());
  await putSignalOnDevices(page);
  await addCamera(page);
  await (await runtimeOf(page)).evaluate(async ({ actions }) => {
    await actions.startMicrophone();
    actions.updateChannel('Mic', { muted: false });
  });
  await take(page);
  await (await addRtmpServer(page, computer, 'Hall')).listen();

  await chooseInSceneMenu(page, 'Clips');
  await page.getByRole('radio', { name: '15 s' }).click();
  await page.keyboard.press('Escape');
  // start is wrapped so that recorders begun later in this page are remembered. It has to happen
  // before the broadcast, and the handle keeps the list in the page, where the recorders live.
  const recorders = await page.evaluateHandle(() => {
    const started: MediaRecorder[] = [];
    const { start } = MediaRecorder.prototype;
    MediaRecorder.prototype.start = function (everyMs) {
      started.push(this);
      start.call(this, everyMs);
    };
    return started;
  });
  // Stopped recorders stay in the list, so the state is read at each call.
  return { page, encoders: () => recorders.evaluate((all) => all.filter(({ state }) => state === 'recording').length) };
};

test('an armed recording starts with the broadcast and continues after it, and its end can still be saved as a clip', async ({
  computer,
}) => {
  const { page, encoders } = await startWithSignal(computer);
  await chooseInSceneMenu(page, 'Recording');
  await page.getByLabel('Record with Go Vero').check();
  await page.keyboard.press('Escape');
  expect(await recButton(page).innerText()).toContain('ARMED');

  await goVero(page);
  // Twenty seconds are more than a clip holds, so the clip can be full and the recording has to be
  // longer than it.
  await sleep(20_000);
  // One recorder has to serve both the recording and the clips.
  expect(await encoders()).toBe(1);
  await endVero(page);
  await chooseInSceneMenu(page, 'Save replay clip');
  const clip = (await readFileNotice(page, 'Clip saved', 'Got it')).file;
  await page.keyboard.press('Control+Alt+R');
  const recording = (await readFileNotice(page, 'Recording saved')).file;

  expect(probeFilm(clip)).toMatchObject(FINISHED);
  expect(Math.abs(probeFilm(clip).seconds - 15)).toBeLessThan(3);
  expect(probeFilm(recording)).toMatchObject(FINISHED);
  expect(probeFilm(recording).seconds).toBeGreaterThan(20);
  for (const { lostPictures, offsetsMs } of [analyze(recording), analyze(clip)]) {
    expect(lostPictures).toBe(0);
    expect(offsetsMs.length).toBeGreaterThan(10);
    expect(Math.abs(median(offsetsMs))).toBeLessThan(150);
  }

  await chooseInSceneMenu(page, 'Clips');
  await page.getByRole('list', { name: 'Recent clips' }).getByText('VarNelo-replay-').waitFor();
});

test('the start and the end of a recording do not interrupt the clips, with one encoder for both', async ({
  computer,
}) => {
  const { page, encoders } = await startWithSignal(computer);
  const saveClip = async () => {
    await chooseInSceneMenu(page, 'Save replay clip');
    return (await readFileNotice(page, 'Clip saved', 'Got it')).file;
  };
  await goVero(page);
  await sleep(15_000);
  await startRecording(page);
  // The three clips are saved during a recording, after its end, and after the broadcast while a
  // second recording runs.
  const clips = [await saveClip()];
  await sleep(2000);
  expect(await encoders()).toBe(1);
  await page.keyboard.press('Control+Alt+R');
  const recording = (await readFileNotice(page, 'Recording saved')).file;
  clips.push(await saveClip());
  expect(await encoders()).toBe(1);
  await startRecording(page);
  await sleep(2000);
  await endVero(page);
  clips.push(await saveClip());

  expect(analyze(recording).lostPictures).toBe(0);
  for (const clip of clips) {
    const { times, shown, offsetsMs, lostPictures } = analyze(clip);
    expect(probeFilm(clip)).toMatchObject(FINISHED);
    expect(Math.abs(probeFilm(clip).seconds - 15)).toBeLessThan(2);
    expect([shown.length, lostPictures]).toEqual([times.length, 0]);
    // A picture that is repeated or missing at a seam shifts everything after it against the clip's own time.
    const shifts = times.map((at, index) => (((shown[index] ?? 0) - (shown[0] ?? 0) + 60) % 60) - at);
    // Displayed seconds wrap at 60: 58 at the start and 2 later give (2 - 58 + 60) % 60 = 4, which
    // for a frame at 4 s is a shift of 0. The median of each second hides single uneven frames,
    // while a faulty seam moves all seconds after it.
    const bySecond = offsetsMs.map((_, second) =>
      median(shifts.filter((_, at) => Math.floor(times[at] ?? 0) === second)),
    );
    expect(Math.max(...bySecond) - Math.min(...bySecond)).toBeLessThan(0.2);
    expect(offsetsMs.length).toBeGreaterThan(12);
    expect(offsetsMs.filter((offset) => Math.abs(offset) > 150).length).toBeLessThan(2);
  }
});
