import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished } from 'vitest';
import { addRtmpServer, endVero, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { judge } from '../harness/media/judge';
import { putSignalOnDevices } from '../harness/media/page';
import { runtimeOf, take } from '../harness/program';
import { chooseInSceneMenu, probeFilm, readFileNotice, recButton } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';

const FINISHED = { start: 0, streams: ['h264 1920x1080', 'aac 48000 Hz, 2 channels'] };

test('an armed recording starts with the broadcast and outlasts it; its end can still be saved as a clip', async ({
  computer,
}) => {
  const { page, service } = await startSignedIn(computer, fakeCameras());
  onTestFinished(service.end);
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
  await chooseInSceneMenu(page, 'Recording');
  await page.getByLabel('Record with Go Vero').check();
  await page.keyboard.press('Escape');
  expect(await recButton(page).innerText()).toContain('ARMED');

  await goVero(page);
  await sleep(20_000);
  await endVero(page);
  await chooseInSceneMenu(page, 'Save replay clip');
  const clip = (await readFileNotice(page, 'Clip saved', 'OK')).file;
  await page.keyboard.press('Control+Alt+R');
  const recording = (await readFileNotice(page, 'Recording saved')).file;

  expect(probeFilm(clip)).toMatchObject(FINISHED);
  expect(Math.abs(probeFilm(clip).seconds - 15)).toBeLessThan(3);
  expect(probeFilm(recording)).toMatchObject(FINISHED);
  expect(probeFilm(recording).seconds).toBeGreaterThan(20);
  for (const { lostPictures, offsetsMs } of [judge(recording), judge(clip)]) {
    expect(lostPictures).toBe(0);
    expect(offsetsMs.length).toBeGreaterThan(10);
    expect(Math.abs(offsetsMs.toSorted((a, b) => a - b)[offsetsMs.length >> 1] ?? Number.NaN)).toBeLessThan(150);
  }

  await chooseInSceneMenu(page, 'Clips');
  await page.getByRole('list', { name: 'Recent clips' }).getByText('VarNelo-replay-').waitFor();
});
