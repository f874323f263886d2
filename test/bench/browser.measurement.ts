import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { fakeCameras } from '../harness/cameras';
import { startService } from '../harness/service';
import { signIn, startSignedIn } from '../harness/signedIn';
import { type Computer, test } from '../harness/studio';
import { processorSeconds } from './figures';
import { putOnAir } from './onAir';
import { notePeers } from './programFigures';

const FPS = 30;
const SETTLED_AFTER_MS = 5000;
const HIDDEN_MS = Number(process.env.HIDDEN_MINUTES || 6) * 60_000;

/** Runs in the page: what its publisher has encoded so far. */
const readPublished = async () => {
  const { peers } = window as typeof window & { peers: RTCPeerConnection[] };
  const reports = [...((await peers.at(-1)?.getStats())?.values() ?? [])];
  const { framesEncoded, timestamp } = reports.find((one) => one.type === 'outbound-rtp' && one.kind === 'video');
  return { frames: Number(framesEncoded), atMs: Number(timestamp) };
};

const measure = async (computer: Computer, page: Page, whileAway: () => Promise<Page>) => {
  const ids = computer.processes().map(({ id }) => id);
  const [before, usedBefore, startedAt] = [
    await page.evaluate(readPublished),
    processorSeconds(ids),
    performance.now(),
  ];
  const after = await (await whileAway()).evaluate(readPublished);
  const seconds = (performance.now() - startedAt) / 1000;
  return {
    'published, frames a second': ((after.frames - before.frames) * 1000) / (after.atMs - before.atMs),
    'processor time, cores': (processorSeconds(ids) - usedBefore) / seconds,
  };
};

const figures: Record<string, object> = {};

test('browser: a tab that is hidden on air', async ({ computer }) => {
  const service = await startService();
  const [camera = ''] = fakeCameras(2).browserSwitches;
  const browser = await computer.startInBrowser({
    env: service.studioEnvironment,
    browserSwitches: [camera, '--use-fake-ui-for-media-stream'],
  });
  const page = await browser.page();
  await signIn(page, await service.createAccount());
  await page.locator('.cover').waitFor({ state: 'detached' });
  await page.evaluate(notePeers);
  await putOnAir(page, computer, FPS);
  await sleep(SETTLED_AFTER_MS);
  figures['in a hidden tab'] = await measure(computer, page, async () => {
    await browser.letGo();
    await browser.openTab();
    await sleep(HIDDEN_MS);
    return browser.page();
  });
});

test('browser: the desktop Studio beside it', async ({ computer }) => {
  const { page } = await startSignedIn(computer, fakeCameras(2));
  await page.evaluate(notePeers);
  await putOnAir(page, computer, FPS);
  await sleep(SETTLED_AFTER_MS);
  figures['in the desktop Studio'] = await measure(computer, page, async () => {
    await sleep(HIDDEN_MS);
    return page;
  });
  console.table(figures);
});
