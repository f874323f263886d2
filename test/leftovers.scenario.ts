import type { Page, Route } from 'playwright-core';
import { addCamera, fakeCameras } from './harness/cameras';
import { test } from './harness/enter';
import { captureHelpers, shareScreen } from './harness/screens';
import { addText, deleteSource } from './harness/sources';
import { eventually } from './harness/studio';

/** Counts the video tracks that are still in memory, of those that the page uses from now on. */
const countTracks = async (page: Page) => {
  const tracks = await page.evaluateHandle(() => {
    const seen: WeakRef<MediaStreamTrack>[] = [];
    const { getVideoTracks } = MediaStream.prototype;
    MediaStream.prototype.getVideoTracks = function () {
      const found = getVideoTracks.call(this);
      seen.push(...found.map((track) => new WeakRef(track)));
      return found;
    };
    return seen;
  });
  return async () => {
    await page.requestGC();
    return tracks.evaluate((seen) => new Set(seen.flatMap((track) => track.deref() ?? [])).size);
  };
};

test('a camera and a screen leave nothing behind, even when removed before their first picture', async ({ enter }) => {
  const { page, computer } = await enter(fakeCameras(1));
  const tracksInMemory = await countTracks(page);
  const workers = async () => {
    const names = await Promise.all(page.workers().map((worker) => worker.evaluate('name').catch(() => 'ended')));
    return names.filter((name) => name === 'intake' || name === 'screen').length;
  };

  await addCamera(page);
  await shareScreen(page);
  await eventually(async () => (await tracksInMemory()) >= 2);
  await eventually(workers, (count) => count === 3);
  await deleteSource(page, 'Camera 1');
  await deleteSource(page, 'Screen Share 1');

  // As on a busy computer, the worker that reads the camera starts only after the camera has been removed.
  const held: Route[] = [];
  await page.route('**/intakeWorker*', (route) => void held.push(route));
  await addCamera(page);
  const start = await eventually(() => held[0]);
  await deleteSource(page, 'Camera 1');
  await start.continue();

  await eventually(workers, (count) => count === 0);
  await eventually(() => captureHelpers(computer).length === 0);
  // React keeps the last state of a removed component until the next rendering.
  await addText(page, 'Next');
  await eventually(tracksInMemory, (count) => count === 0, 30_000);
});
