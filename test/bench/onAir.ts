import type { Page } from 'playwright-core';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { runtimeOf, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { addText } from '../harness/sources';
import type { Computer } from '../harness/studio';

/** Two cameras and a text at 1080p, on air from this page. */
export const putOnAir = async (page: Page, computer: Computer, fps: number) => {
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, rate) => actions.updateQuality({ resolution: '1920x1080', fps: rate }), fps);
  await addCamera(page, 0);
  await addCamera(page, 1);
  await addText(page, 'Harbour Nights');
  await take(page);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  return runtime;
};

/** A Studio on air, for what is measured beside a broadcast. */
export const startOnAir = async (computer: Computer, fps: number) => {
  const { page, studio } = await startSignedIn(computer, fakeCameras(2));
  return { page, runtime: await putOnAir(page, computer, fps), studio };
};
