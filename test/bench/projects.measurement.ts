/*
 * Measures how much saving a project with many large pictures disturbs a broadcast and a
 * recording. The scene, the project and the name of the preset are prepared first, so that a
 * single click is left to start the save. Lost frames and the delays of the host are taken once
 * before that click and once around it, and the table sets them side by side.
 */
import { statSync } from 'node:fs';
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { localMediaUrl } from '../../src/config/localMedia';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { runtimeOf, take } from '../harness/program';
import { startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { paintPicture } from '../harness/sources';
import { test } from '../harness/studio';
import { watchHost } from './hostDelays';
import { countLostFrames } from './lostFrames';

const PICTURES = 20;
const FPS = 30;
const SECONDS = 10;
const SETTLED_AFTER_MS = 4000;

/** Ten megabytes each, and all different. */
const paint = (index: number) =>
  [`picture-${index}.png`, `testsrc=s=1920x2380,noise=alls=100:all_seed=${index + 1}`] as const;

test(`projects: ${PICTURES} pictures are saved on air at 1080p${FPS}`, async ({ computer }) => {
  const [load] = loadavg();
  // Without a sound server the host looks for one every few seconds.
  await computer.startSound();
  // Comes before the start of the Studio, which needs the environment that this returns.
  const host = watchHost(computer);
  const { page, studio } = await startSignedIn(computer, { ...fakeCameras(1), env: host.env });
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, fps) => actions.updateQuality({ resolution: '1920x1080', fps }), FPS);
  await addCamera(page);

  const files = Array.from({ length: PICTURES }, (_, index) => paintPicture(computer, ...paint(index)));
  // A grid of five columns and four rows: picture 7 stands in column 2 of row 1, at x 380 and y
  // 130.
  const pictures = files.map((file, index) => ({
    id: `picture-${index}`,
    name: `Picture ${index}`,
    url: localMediaUrl(file),
    assetPath: file,
    x: (index % 5) * 190,
    y: Math.floor(index / 5) * 130,
    w: 120,
    h: 108,
    visible: true,
    enabled: true,
  }));
  await runtime.evaluate(
    ({ store }, imageLayers) => store.update((state) => ({ ...state, imageLayers, layerOrder: [] })),
    pictures,
  );
  await take(page);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  await startRecording(page);
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Projects' }).click();
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('New project');
  await page.getByLabel('Project name').fill('Bench');
  await press('Create project');
  await press('Save preset');
  await page.getByLabel('Preset name').fill('Evening');
  await sleep(SETTLED_AFTER_MS);

  const measure = { fps: FPS, seconds: SECONDS };
  // Awaited in full, so the quiet count is over before the save begins.
  const lostBefore = await runtime.evaluate(countLostFrames, measure);
  const before = await host.worstDelays(studio);
  // Not awaited yet: the count has to run during the save. It covers a fixed number of frames, so
  // it may end before or after the save does.
  const counting = runtime.evaluate(countLostFrames, measure);
  const pressedAt = Date.now();
  await press('Save');
  // The save counts as done when the page names the full number of pictures.
  await page.getByText(`(${PICTURES} assets in the project folder)`).waitFor();
  const tookMs = Date.now() - pressedAt;
  // Read before waiting for the rest of the frame count, so that the quiet time after a quick save
  // stays out of it.
  const delays = await host.worstDelays(studio);
  const lost = await counting;

  /** The number of frames is fixed, so each lost one has made the wait longer. */
  const fpsWithout = (frames: number) => (FPS * FPS * SECONDS) / (FPS * SECONDS + frames);
  // With 300 frames counted, 30 lost ones give 9000 / 330, about 27.3 frames a second.
  console.table({
    'megabytes in all': files.reduce((sum, file) => sum + statSync(file).size / 1e6, 0),
    'until they are saved, ms': tookMs,
    'program, frames a second before': fpsWithout(lostBefore),
    'program, frames a second meanwhile': fpsWithout(lost),
    'host late at worst before, ms': before.late,
    'host late at worst meanwhile, ms': delays.late,
    'the same, without waiting for a processor': delays.own,
    'load of the computer before': load,
  });
});
