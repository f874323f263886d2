import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { runtimeOf, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { addText } from '../harness/sources';
import type { Computer } from '../harness/studio';

const addTwoCamerasAndText = async (page: Page) => {
  await addCamera(page, 0);
  await addCamera(page, 1);
  await addText(page, 'Harbour Nights');
};

const NAME = 'Bench';
/** The file that the audience of `putOnAir` has received so far. */
export const receivedFile = ({ home }: Computer): string => join(home, `${NAME}-1.flv`);

/** Goes on air from this page at 1080p, with two cameras and a text unless other sources are given. */
export const putOnAir = async (page: Page, computer: Computer, fps: number, addSources = addTwoCamerasAndText) => {
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, rate) => actions.updateQuality({ resolution: '1920x1080', fps: rate }), fps);
  await addSources(page);
  await take(page);
  await (await addRtmpServer(page, computer, NAME)).listen();
  await goVero(page);
  return runtime;
};

/** Starts a Studio on air, for measurements beside a broadcast. */
export const startOnAir = async (computer: Computer, fps: number) => {
  const { page, studio } = await startSignedIn(computer, fakeCameras(2));
  return { page, runtime: await putOnAir(page, computer, fps), studio };
};
