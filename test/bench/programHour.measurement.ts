/*
 * Follows the memory of a Studio that stays on air while its layers keep changing. The driver sets
 * up the scene, starts the changes and then disconnects; from there on everything is read from
 * outside, by way of the processes and the received file. It prints one line a minute and judges
 * nothing.
 */
import { statSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { comeAndGo, pageMegabytes, runtimeOf, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';
import { megabytesOf, percentile } from './figures';

const minutes = Number(process.env.SOAK_MINUTES ?? 60);
const LOOKS_PER_MINUTE = 12;

test('on air while layers come and go', { timeout: (minutes + 3) * 60_000 }, async ({ computer }) => {
  const { page } = await startSignedIn(computer, fakeCameras());
  await addCamera(page);
  await take(page);
  const { file } = await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  // This call has no end, so it is not awaited. Closing the connection below makes it fail, which
  // the catch absorbs.
  (await runtimeOf(page)).evaluate(comeAndGo, { from: 0, to: Number.POSITIVE_INFINITY }).catch(() => {});
  // Gives the call time to reach the page before the connection closes.
  await sleep(1000);
  // For an attached driver, the browser keeps every picture that the page has loaded.
  await page.context().browser()?.close();

  // Garbage comes and goes, so the minimum of a minute shows how much memory is really held.
  for (let minute = 1; minute <= minutes; minute += 1) {
    const ofPage: number[] = [];
    const ofAll: number[] = [];
    while (ofPage.length < LOOKS_PER_MINUTE) {
      await sleep(60_000 / LOOKS_PER_MINUTE);
      ofPage.push(pageMegabytes(computer));
      ofAll.push(megabytesOf(computer.processes().map(({ id }) => id)));
    }
    // Shares 0 and 1 are the smallest and the largest of the twelve looks.
    const span = (sizes: number[]) => [0, 1].map((share) => percentile(sizes, share).toFixed()).join(' to ');
    const sent = Math.round(statSync(file).size / 2 ** 20);
    console.info(`minute ${minute}: page ${span(ofPage)} MB, all processes ${span(ofAll)} MB, broadcast ${sent} MB`);
  }
});
