/*
 * Compares sending the program to an RTMP server with contributing it to a second Studio, at the
 * same size and frame rate. One function measures both, one after the other, while a recording
 * runs and the second Studio is already open, so what differs is the way out. It also times how
 * long the host waits between admitting the contributor and having their first frame.
 */
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import type { JSHandle } from 'playwright-core';
import { addRtmpServer, endVero, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { joinProduction } from '../harness/contributor';
import { createGuestLink } from '../harness/guests';
import { runtimeOf, type StudioInPage, take } from '../harness/program';
import { startRecording } from '../harness/recording';
import { startSecondStudio } from '../harness/secondStudio';
import { startSignedIn } from '../harness/signedIn';
import { addText } from '../harness/sources';
import { eventually, test } from '../harness/studio';
import { coresOf } from './figures';
import { figuresOf, measureInPage, notePeers } from './programFigures';

const SECONDS = 10;
const FPS = 30;
/** The time that the encoder and its bandwidth estimate need to settle. */
const SETTLED_AFTER_MS = 6000;

/** Runs in the host's page: the time from admitting a guest to their first frame. */
const admit = async ({ store, actions, feeds }: StudioInPage) => {
  // Somebody must already be waiting, which the test makes sure of with isSomebodyWaiting.
  const guest = store.getState().relays.find(({ admissionStatus }) => admissionStatus === 'pending');
  const pressedAt = performance.now();
  await actions.setGuestAdmission(guest?.id ?? '', 'approved');
  // A feed without a size has no picture yet. Looking every 5 ms makes the result late by about
  // that much at most while the page is idle.
  while (!feeds.sources.getState()[`remote:${guest?.id}`]?.size) await new Promise((later) => setTimeout(later, 5));
  return performance.now() - pressedAt;
};
const isSomebodyWaiting = (hosting: JSHandle<StudioInPage>) =>
  hosting.evaluate(({ store }) => store.getState().relays.some((one) => one.admissionStatus === 'pending'));

test(`contributor: 1080p${FPS} beside a recording`, async ({ computer }) => {
  const [othersLoad] = loadavg();
  const { page, studio, service } = await startSignedIn(computer, fakeCameras(2));
  const runtime = await runtimeOf(page);
  // Fixes size and rate before either way of sending starts, so that both carry the same picture.
  await runtime.evaluate(({ actions }, fps) => actions.updateQuality({ resolution: '1920x1080', fps }), FPS);
  await addCamera(page, 0);
  await addCamera(page, 1);
  await addText(page, 'Harbour Nights');
  await take(page);
  // Placed before the first connection, so that the one used for contributing can be noted when it
  // is made.
  await page.evaluate(notePeers);
  // The recording runs in both measurements, so that they can be compared.
  const hosting = await runtimeOf((await startSecondStudio(service)).page);
  await startRecording(page);

  const measure = async () => {
    await sleep(SETTLED_AFTER_MS);
    // No delay in the page, because the 6 seconds have just passed out here. The processor time is
    // then taken over the same 10 seconds as the frames.
    await runtime.evaluate(measureInPage, { fps: FPS, seconds: SECONDS, afterMs: 0 });
    const cores = await coresOf(computer, SECONDS);
    const { publishedFps, publishedLines } = await figuresOf(studio);
    return {
      'frames a second': Number(publishedFps.toFixed(1)),
      lines: publishedLines,
      cores: Number(cores.toFixed(2)),
    };
  };
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  const broadcast = await measure();
  // The broadcast has to end first, or its encoder would be counted in the second measurement.
  await endVero(page);

  await joinProduction(page, await createGuestLink(hosting, 1));
  // Joining alone does not admit anybody: the request has to reach the host's list before it can
  // be approved.
  await eventually(() => isSomebodyWaiting(hosting));
  const firstFrameMs = await hosting.evaluate(admit);
  const contribution = await measure();

  console.info(`load before: ${othersLoad?.toFixed(1)}`);
  console.table({ broadcast, contribution });
  console.table({ "from the approval to the host's first frame, ms": Math.round(firstFrameMs) });
});
