/*
 * Measures what broadcasting from a browser tab costs and delivers: picture rate, processor load,
 * gaps at the receiver, pictures on a full-screen monitor and the time to first paint. Counters
 * are read in the page before and after a waiting period, during which the driver may let go of
 * the browser, and their differences become the figures. The first two tests put their rows into
 * one shared object that the second prints, so the comparison needs both to run, in that order, in
 * one process. The other two print tables of their own.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { fakeCameras } from '../harness/cameras';
import type { Display } from '../harness/display';
import { analyze } from '../harness/media/analyze';
import { test as onTwoDisplays } from '../harness/onTwoDisplays';
import { startService } from '../harness/service';
import { signIn, startSignedIn } from '../harness/signedIn';
import { type Computer, test } from '../harness/studio';
import { studioWindow } from '../harness/windows';
import { percentile, processorSeconds } from './figures';
import { putOnAir, receivedFile } from './onAir';
import { figuresOf, measureInPage, namedFigures, notePeers } from './programFigures';

const FPS = 30;
const SETTLED_AFTER_MS = 5000;
/**
 * An unset or empty variable gives 6 minutes, which is 360,000 ms.
 */
const HIDDEN_MS = Number(process.env.HIDDEN_MINUTES || 6) * 60_000;

type Measured = typeof window & { peers: RTCPeerConnection[]; varneloSessionReport: () => { clockLostMs: number } };

/** Runs in the page: reads how much its publisher has encoded so far, and how much of the sound was never made. */
const readPublished = async () => {
  const { peers, varneloSessionReport } = window as Measured;
  const reports = [...((await peers.at(-1)?.getStats())?.values() ?? [])];
  // Without a video report this destructuring throws, so a page that publishes nothing fails here
  // instead of yielding a rate of zero.
  const { framesEncoded, timestamp } = reports.find((one) => one.type === 'outbound-rtp' && one.kind === 'video');
  const { clockLostMs } = varneloSessionReport();
  // The report's own timestamp travels with its frame count, so the rate does not depend on how
  // long the driver's call takes: 10,800 more frames over 360,000 ms make 30 a second.
  return { frames: Number(framesEncoded), atMs: Number(timestamp), clockLostMs };
};

const measure = async (computer: Computer, page: Page, whileAway: () => Promise<Page>) => {
  // The ids are fixed before the wait, so both readings cover the same processes, and one that
  // starts in between is not counted.
  const ids = computer.processes().map(({ id }) => id);
  const before = await page.evaluate(readPublished);
  const usedBefore = processorSeconds(ids);
  const startedAt = performance.now();
  // The callback hands back the page to read from, because the old page object is of no use once
  // the driver has let go of the browser.
  const after = await (await whileAway()).evaluate(readPublished);
  const seconds = (performance.now() - startedAt) / 1000;
  // Processor seconds over seconds of wall clock: 90 used in 360 make 0.25 cores.
  const cores = (processorSeconds(ids) - usedBefore) / seconds;
  const { pictureGapMs, soundGapMs } = analyze(receivedFile(computer));
  return {
    'published, frames a second': ((after.frames - before.frames) * 1000) / (after.atMs - before.atMs),
    'processor time, cores': cores,
    'received, longest gap in the picture, ms': pictureGapMs,
    'received, longest gap in the sound, ms': soundGapMs,
    'time that the mix has lost, ms': after.clockLostMs - before.clockLostMs,
  };
};

/**
 * Outlives the single tests, so that the hidden tab and the desktop Studio end up in one table.
 */
const figures: Record<string, object> = {};

const startOnAir = async (computer: Computer) => {
  const service = await startService();
  const [camera = ''] = fakeCameras(2).browserSwitches;
  const browser = await computer.startInBrowser({
    env: service.studioEnvironment,
    browserSwitches: [camera, '--use-fake-ui-for-media-stream'],
  });
  const page = await browser.page();
  await signIn(page, await service.createAccount());
  await page.locator('.cover').waitFor({ state: 'detached' });
  // Has to come before going on air, since readPublished looks for the publishing connection among
  // the noted peers and takes the last.
  await page.evaluate(notePeers);
  const runtime = await putOnAir(page, computer, FPS);
  await sleep(SETTLED_AFTER_MS);
  return { browser, page, runtime };
};

test('browser: a tab that is hidden on air', async ({ computer }) => {
  const { browser, page } = await startOnAir(computer);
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

const MONITOR = 'VarNelo Vero Monitor';
const WATCHED = { fps: FPS, seconds: 15, afterMs: SETTLED_AFTER_MS };
/**
 * The settling time, the watched seconds and a margin of the same 5 seconds: 25,000 ms in all.
 */
const WATCHED_MS = WATCHED.afterMs + WATCHED.seconds * 1000 + SETTLED_AFTER_MS;
/**
 * A little more than the 30 seconds of the clip, so that there is enough program to save.
 */
const BUFFERED_MS = 32_000;

/** Counts the pictures a second on the right display, while the program never stands still. */
const countShown = ({ name, run }: Display, seconds: number): number => {
  // Samples at 60 pictures a second, twice the program's 30, so that a change is not missed
  // between two grabs.
  const grabbed = ['-f', 'x11grab', '-framerate', '60', '-video_size', '640x280', '-i', `${name}+2560+400`];
  // Drops grabbed pictures that hardly differ from the one before, and the variable rate keeps
  // ffmpeg from filling the holes with copies. What remains is the number of changes.
  const changed = ['-vf', 'mpdecimate=hi=64:lo=64:frac=0.001', '-vsync', 'vfr', '-f', 'null', '-'];
  const told = run('ffmpeg', '-v', 'error', '-progress', 'pipe:1', ...grabbed, '-t', String(seconds), ...changed);
  // The progress output repeats a running total, so the last match counts: 450 pictures in 15
  // seconds make 30. Without a match the result is NaN.
  return Number([...told.matchAll(/frame=(\d+)/g)].at(-1)?.[1]) / seconds;
};

onTwoDisplays('browser: a full-screen monitor beside a hidden tab, and a clip', async ({ computer }) => {
  const { browser, page, runtime } = await startOnAir(computer);
  const { run } = computer.display;
  await sleep(BUFFERED_MS);
  const measure = async (whileAway: () => Promise<number>) => {
    // Starts the page's own measurement first, so that whatever the callback does falls into the
    // watched time.
    await runtime.evaluate(measureInPage, WATCHED);
    return whileAway();
  };
  const savedMs = await measure(() =>
    runtime.evaluate(async ({ recording }) => {
      // Watching begins after 5 seconds, so the clip is asked for about 3 seconds into the 15 that
      // are watched.
      await new Promise((later) => setTimeout(later, 8000));
      const pressedAt = performance.now();
      await recording.actions.saveReplayClip();
      return performance.now() - pressedAt;
    }),
  );
  // The callback has already used up 8 of the 25 seconds, which leaves 17 before the figures are
  // read.
  await sleep(WATCHED_MS - 8000);
  const withClip = namedFigures(await figuresOf(browser));

  await page.getByRole('button', { name: 'Vero Monitor', exact: true }).click();
  const monitor = await studioWindow(page, 'program');
  await monitor.getByRole('img', { name: 'Vero output' }).waitFor();
  const shown = await measure(async () => {
    // A window cannot fill a display while the driver is attached.
    await browser.letGo();
    // Moves the window to x 2000 before F11, because it fills the display that it is on, and
    // countShown grabs from x 2560.
    run('wmctrl', '-r', MONITOR, '-e', '0,2000,100,960,640');
    run('wmctrl', '-a', MONITOR);
    run('xdotool', 'key', 'F11');
    await browser.openTab();
    // Waits as long as the page does before it starts to watch, so that both count during roughly
    // the same 15 seconds.
    await sleep(WATCHED.afterMs);
    const count = countShown(computer.display, WATCHED.seconds);
    await sleep(SETTLED_AFTER_MS);
    return count;
  });
  const beside = namedFigures(await figuresOf(browser));
  console.table({ 'while a clip is saved': withClip, 'with a full-screen monitor, its tab hidden': beside });
  console.table({
    'the monitor shows, pictures a second': shown,
    'until a clip of 30 seconds is handed over, ms': savedMs,
  });
});

const STARTS = 9;

/** Runs in the page: stores pictures like those of a camera where the page keeps its own. */
const fillLibrary = async () => {
  // Opened without a version, so the database stays at the one that the page has made. The page
  // must have created the store by then, or the transaction below throws.
  const opening = indexedDB.open('varnelo-studio-pictures');
  await new Promise((done) => opening.addEventListener('success', done));
  // One transaction for each picture, awaited before the next. The 100 files of 1.5 MB add up to
  // 150 MB.
  for (let number = 0; number < 100; number += 1) {
    const file = new File([new Uint8Array(1_500_000).fill(number)], `${number}.png`, { type: 'image/png' });
    const { name, size: bytes } = file;
    const writing = opening.result.transaction('files', 'readwrite');
    writing.objectStore('files').put({ name, filePath: name, bytes, createdAt: '2026', file, isListed: true });
    await new Promise((done) => writing.addEventListener('complete', done));
  }
  opening.result.close();
};

test('browser: a start with 100 pictures', async ({ computer }) => {
  const { studioEnvironment: env } = await startService();
  const page = await (await computer.startInBrowser({ env })).page();
  const startMs = async () => {
    const found: number[] = [];
    for (let start = 0; start < STARTS; start += 1) {
      await page.reload();
      await page.getByLabel('Email').waitFor();
      // The entry's start time counts from the start of the navigation, so neither the wait for
      // the form nor the driver's call is part of it.
      const [paint] = await page.evaluate(() =>
        performance.getEntriesByName('first-contentful-paint').map(({ startTime }) => startTime),
      );
      found.push(paint ?? Number.NaN);
    }
    return percentile(found, 0.5);
  };
  // Must be measured before the library is filled, since the pictures stay in the browser's
  // storage across reloads.
  const withNone = await startMs();
  await page.evaluate(fillLibrary);
  console.table({ 'until something is shown, ms': { 'with none': withNone, 'with 100 pictures': await startMs() } });
});
