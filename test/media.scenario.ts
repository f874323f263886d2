/*
 * Sends a program from a Chromium page through a real media server to RTMP receivers, and judges
 * the files that they wrote. The fixture gives a test its own folder, server and browser, and the
 * folder also tells which ffmpeg processes belong to that server. A broadcast is opened with its
 * destinations, then published, and the calls share the id "show". The server's events are
 * gathered in order, so their list proves what happened and what did not.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, chromium } from 'playwright-core';
import { test as base, expect } from 'vitest';
import { judge } from './harness/media/judge';
import { publish, senderStatistics, view } from './harness/media/page';
import { type StartedMediaServer, startDestination, startMediaServer } from './harness/media/server';
import { processesOf } from './harness/processes';
import { eventually } from './harness/studio';

/** `MEASURE_SECONDS=180 MEASURE_FRAME_RATE=60 npm run scenarios media` measures for minutes and prints the numbers. */
const measureSeconds = Number(process.env.MEASURE_SECONDS ?? 0);
/**
 * Unset or 0 means 10 seconds; measureSeconds itself stays 0 then, which keeps the numbers from
 * being printed at the end.
 */
const seconds = measureSeconds || 10;
const frameRate = Number(process.env.MEASURE_FRAME_RATE ?? 30);
const VIDEO = { width: 1920, height: 1080, frameRate, maxBitrateKbps: 8000 };
/**
 * The publishing page may go to the background when the audience's page opens, and Chromium must
 * not slow it down there.
 */
const SWITCHES = [
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
];

type Studio = { home: string; server: StartedMediaServer; browser: Browser };

const test = base.extend<{ studio: Studio }>({
  // biome-ignore lint/correctness/noEmptyPattern: vitest reads the names of the fixtures here.
  studio: async ({}, use) => {
    const home = mkdtempSync(join(tmpdir(), 'varnelo-media-'));
    const server = await startMediaServer(home);
    const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: SWITCHES });
    // What follows runs after the test. The folder goes last, when the server that was started in
    // it has been killed.
    await use({ home, server, browser });
    await browser.close();
    server.process.kill('SIGKILL');
    rmSync(home, { recursive: true, force: true });
  },
});

const freePort = async (): Promise<number> => {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  // Read before the server closes, as a closed one has no address. Port 0 lets the system choose;
  // nothing reserves the number afterwards, so callers use it soon.
  const address = server.address();
  server.close();
  return typeof address === 'object' && address ? address.port : 0;
};
const forwarders = (home: string) => processesOf(home).filter(({ command }) => command.startsWith('ffmpeg'));
/**
 * With an even count this takes the upper of the two middle values: [4, 1, 3, 2] gives 3. An empty
 * list gives NaN, which fails any comparison with a limit.
 */
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

// The usual 10 seconds give a timeout of (10 * 2 + 60) * 1000 = 80,000 ms. They are split into 4
// seconds before the failure and 6 after the recovery.
test('a program reaches its destinations whole and in step, whatever becomes of one of them', {
  timeout: (seconds * 2 + 60) * 1000,
}, async ({ studio: { home, server, browser } }) => {
  const files = { steady: join(home, 'steady.flv'), broken: join(home, 'broken.flv') };
  const steady = await startDestination(await freePort(), files.steady);
  const brokenPort = await freePort();
  const broken = await startDestination(brokenPort, files.broken);
  await server.call('open', 'show', VIDEO, [
    { destinationId: 'steady', url: steady.url },
    { destinationId: 'broken', url: broken.url },
  ]);
  const page = await browser.newPage();
  await publish(page, async (offer) => (await server.call('publish', 'show', offer)).answer, {
    ...VIDEO,
    bitrateKbps: VIDEO.maxBitrateKbps,
  });
  await eventually(
    () => server.events,
    ([first]) => first?.kind === 'media-started',
  );
  await eventually(
    () => forwarders(home),
    ({ length }) => length === 2,
  );
  await sleep(seconds * 400);

  const audience = await browser.newPage();
  const waitedMs = await view(audience, async (offer) => (await server.call('view', 'show', offer)).answer);
  expect(waitedMs).toBeLessThan(1000);
  await audience.close();

  broken.process.kill('SIGKILL');
  const failed = { kind: 'destination-failed', broadcastId: 'show', destinationId: 'broken' };
  await eventually(
    () => server.events.at(-1),
    (event) => event?.kind === 'destination-failed',
  );
  expect(server.events.at(-1)).toMatchObject(failed);
  // Started on the same port, because the server still has the URL from "open" and must find the
  // destination there again.
  await startDestination(brokenPort, files.broken);
  await eventually(
    () => server.events.at(-1),
    (event) => event?.kind === 'destination-recovered',
  );
  await sleep(seconds * 600);

  const sent = await senderStatistics(page);
  const load = await server.call('load');
  await server.call('close', 'show');
  // Checked without waiting: when "close" has answered, the forwarders must already be gone.
  expect(forwarders(home)).toEqual([]);
  // The exact list also shows that the steady destination never failed while the other one did.
  expect(server.events.map(({ kind }) => kind)).toEqual([
    'media-started',
    'destination-failed',
    'destination-recovered',
  ]);

  // Nothing may be lost on the way to the server, or a lost picture in the file would say little
  // about the forwarding.
  expect(sent.packetsLost).toBe(0);
  const { streams, frames, lostPictures, offsetsMs } = judge(files.steady);
  expect(streams).toEqual([{ codec: 'h264', width: 1920, height: 1080 }, { codec: 'aac' }]);
  expect(lostPictures).toBe(0);
  // Two halves reveal a drift. An offset that grows evenly from 0 to 200 ms has medians near 50
  // and 150, so the second check fails.
  const half = offsetsMs.length >> 1;
  const [atStart, atEnd] = [median(offsetsMs.slice(0, half)), median(offsetsMs.slice(half))];
  expect(Math.abs(atStart)).toBeLessThan(60);
  expect(Math.abs(atEnd)).toBeLessThan(60);
  expect(judge(files.broken).frames.length).toBeGreaterThan(0);
  const shownSeconds = (frames.at(-1)?.at ?? 0) - (frames[0]?.at ?? 0);
  if (measureSeconds)
    console.log({
      sent,
      load,
      waitedMs,
      atStart,
      atEnd,
      frames: frames.length,
      frameRate: frames.length / shownSeconds,
    });
});

test('a media server that is killed leaves no forwarding behind', async ({ studio: { home, server, browser } }) => {
  const { url } = await startDestination(await freePort(), join(home, 'killed.flv'));
  await server.call('open', 'show', VIDEO, [{ destinationId: 'only', url }]);
  const page = await browser.newPage();
  await publish(page, async (offer) => (await server.call('publish', 'show', offer)).answer, {
    ...VIDEO,
    bitrateKbps: VIDEO.maxBitrateKbps,
  });
  await eventually(
    () => forwarders(home),
    ({ length }) => length === 1,
  );
  // SIGKILL cannot be caught, so the server has no chance to clean up, and the forwarders have to
  // end without its help.
  server.process.kill('SIGKILL');
  await eventually(
    () => forwarders(home),
    ({ length }) => length === 0,
    2000,
  );
});
