/*
 * Drives a media server directly, with a real browser as publisher, and checks what ffmpeg
 * forwards to RTMP destinations. Each test gets its own server, home directory and browser; the
 * home also serves to find the processes that belong to it. The first test breaks one of two
 * destinations and brings it back while the other has to stay complete, and the second kills the
 * server itself. Both go live through the same helper, which returns only when there is a
 * forwarder for each destination.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
import { test as base, expect } from 'vitest';
import type { MediaEvent, RtmpDestination } from '../../service/media';
import { analyze } from '../harness/media/analyze';
import { publish, senderStatistics, view } from '../harness/media/page';
import { freePort, portOf, type StartedMediaServer, startDestination, startMediaServer } from '../harness/media/server';
import { processesOf } from '../harness/processes';
import { launchBrowser } from '../harness/sourceServer';
import { eventually } from '../harness/studio';

/** `MEASURE_SECONDS=180 MEASURE_FRAME_RATE=60 npm run scenarios mediaServer` measures for minutes, with figures. */
const measureSeconds = Number(process.env.MEASURE_SECONDS ?? 0);
const seconds = measureSeconds || 6;
const frameRate = Number(process.env.MEASURE_FRAME_RATE ?? 30);
const VIDEO = { width: 1920, height: 1080, frameRate, maxBitrateKbps: 8000 };
const SWITCHES = [
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
];

type Studio = { server: StartedMediaServer; browser: Browser };

const test = base.extend<{ studio: Studio }>({
  // biome-ignore lint/correctness/noEmptyPattern: vitest reads the names of the fixtures here.
  studio: async ({}, use) => {
    const home = mkdtempSync(join(tmpdir(), 'varnelo-media-'));
    const server = await startMediaServer(home);
    const browser = await launchBrowser(SWITCHES);
    await use({ server, browser });
    await browser.close();
    // The kill comes before the removal of the home, and SIGKILL ends the server even if it no
    // longer answers.
    server.process.kill('SIGKILL');
    rmSync(home, { recursive: true, force: true });
  },
});

const forwarders = (home: string) => processesOf(home).filter(({ command }) => command.startsWith('ffmpeg'));
const middle = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

const goLive = async ({ server, browser }: Studio, destinations: RtmpDestination[]): Promise<Page> => {
  // The show is opened before the page publishes into it, and two destinations mean waiting for
  // two ffmpeg processes.
  await server.call('open', 'show', VIDEO, destinations);
  const page = await browser.newPage();
  await publish(page, async (offer) => (await server.call('publish', 'show', offer)).answer, VIDEO);
  await eventually(() => forwarders(server.home).length === destinations.length);
  return page;
};
/**
 * Only the newest event counts, so this waits on while another kind is last and would not find an
 * event that another has already followed.
 */
const lastEvent = ({ events }: StartedMediaServer, kind: MediaEvent['kind']): Promise<MediaEvent> =>
  eventually(
    () => events.at(-1),
    (event) => event?.kind === kind,
  );

test('a program reaches its destinations complete and in sync, even if one of them fails', {
  timeout: (seconds * 2 + 60) * 1000,
}, async ({ studio }) => {
  const { server, browser } = studio;
  const steadyFile = join(server.home, 'steady.flv');
  const brokenFile = join(server.home, 'broken.flv');
  // The process is split off because the rest is spread into the destination that the media server
  // receives.
  const { process: _steady, ...steady } = await startDestination(await freePort(), steadyFile);
  const brokenPort = await freePort();
  const { process: breaking, ...broken } = await startDestination(brokenPort, brokenFile);
  const page = await goLive(studio, [
    { destinationId: 'steady', ...steady },
    { destinationId: 'broken', ...broken },
  ]);
  // This pause and the later one divide the run: for 6 s they are 2400 ms and 3600 ms.
  await sleep(seconds * 400);

  const audience = await browser.newPage();
  const waitedMs = await view(audience, async (offer) => (await server.call('view', 'show', offer)).answer);
  expect(waitedMs).toBeLessThan(1000);
  await audience.close();

  breaking.kill('SIGKILL');
  expect(await lastEvent(server, 'destination-failed')).toMatchObject({ destinationId: 'broken' });
  // The same port makes the new process answer at the address the forwarder already has.
  await startDestination(brokenPort, brokenFile);
  expect(await lastEvent(server, 'destination-recovered')).toMatchObject({ destinationId: 'broken' });
  await sleep(seconds * 600);

  // The statistics and the load are read while the show is open, since closing it ends what they
  // measure.
  const sent = await senderStatistics(page);
  const load = await server.call('load');
  await server.call('close', 'show');
  expect(forwarders(server.home)).toEqual([]);
  // The exact list also rules out a failure of the steady destination and a second start of the
  // broken one.
  expect(server.events.map(({ kind }) => kind)).toEqual([
    'media-started',
    'destination-started',
    'destination-started',
    'destination-failed',
    'destination-recovered',
  ]);

  const { streams, times, lostPictures, soundGapMs, offsetsMs } = analyze(steadyFile);
  const half = offsetsMs.length >> 1;
  const offsetMs = { atStart: middle(offsetsMs.slice(0, half)), atEnd: middle(offsetsMs.slice(half)) };
  const shownPerSecond = (times.length - 1) / ((times.at(-1) ?? 0) - (times[0] ?? 0));
  if (measureSeconds)
    console.log({ sent, load, waitedMs, shown: times.length, shownPerSecond, lostPictures, soundGapMs, offsetMs });
  expect(streams).toEqual([{ codec: 'h264', width: 1920, height: 1080 }, { codec: 'aac' }]);
  expect({ packetsLost: sent.packetsLost, lostPictures }).toEqual({ packetsLost: 0, lostPictures: 0 });
  expect(soundGapMs).toBeLessThan(60);
  expect(Math.abs(offsetMs.atStart)).toBeLessThan(60);
  expect(Math.abs(offsetMs.atEnd)).toBeLessThan(60);
  expect(analyze(brokenFile).streams).toEqual(streams);
});

test('a media server that is killed leaves no forwarding behind, not even one that hangs', async ({ studio }) => {
  const { server } = studio;
  // This server accepts connections but never answers, so the forwarder's RTMP handshake cannot
  // finish and ffmpeg hangs.
  const silent = createServer().listen(0, '127.0.0.1');
  await once(silent, 'listening');
  await goLive(studio, [
    { destinationId: 'silent', server: `rtmp://127.0.0.1:${portOf(silent)}/live`, streamKey: 'key' },
  ]);
  await once(silent, 'connection');
  server.process.kill('SIGKILL');
  await eventually(() => forwarders(server.home).length === 0);
  silent.close();
});
