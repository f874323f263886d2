/*
 * Sends one broadcast from a signed-in page, with a fake camera and an unmuted microphone, to an
 * RTMP server and judges the file that arrives there. The signal has to be on the devices and
 * taken to the program before the broadcast starts, and the server has to listen by then. The file
 * is analysed only after the reception has closed.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { addRtmpServer, destinationChips, endVero, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { analyze } from '../harness/media/analyze';
import { putSignalOnDevices } from '../harness/media/page';
import { runtimeOf, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';

/** `MEASURE_SECONDS=600 npm run scenarios goVero` measures for minutes, with figures. */
const measureSeconds = Number(process.env.MEASURE_SECONDS ?? 0);
const seconds = measureSeconds || 10;

/**
 * Of an even count this takes the upper middle, so 1, 2, 3, 4 give 3; an empty list gives NaN,
 * which fails the comparisons below.
 */
const middle = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

test('camera and microphone arrive at an RTMP server, complete and in sync', {
  tags: ['main'],
  timeout: (seconds * 2 + 90) * 1000,
}, async ({ computer }) => {
  await computer.startSound();
  const { page } = await startSignedIn(computer, fakeCameras());
  await putSignalOnDevices(page);
  await addCamera(page);
  await (await runtimeOf(page)).evaluate(async ({ actions }) => {
    await actions.startMicrophone();
    actions.updateChannel('Mic', { muted: false });
  });
  await take(page);
  const reception = await (await addRtmpServer(page, computer, 'Hall')).listen();

  await goVero(page);
  await sleep(seconds * 1000);
  expect(await destinationChips(page)).toEqual(['Vero']);
  await endVero(page);
  await reception.closes();

  const { streams, times, lostPictures, soundGapMs, offsetsMs } = analyze(reception.file);
  // Up to 30 offsets, both slices hold the same values, so the start and the end can differ only
  // in longer runs.
  const offsetMs = { atStart: middle(offsetsMs.slice(0, 30)), atEnd: middle(offsetsMs.slice(-30)) };
  // The intervals between frames are counted, not the frames: 301 times over 10 s are 300 / 10 =
  // 30 per second.
  const shownPerSecond = (times.length - 1) / ((times.at(-1) ?? 0) - (times[0] ?? 0));
  if (measureSeconds) console.log({ shownPerSecond, lostPictures, soundGapMs, beeps: offsetsMs.length, offsetMs });
  expect(streams).toEqual([{ codec: 'h264', width: 1920, height: 1080 }, { codec: 'aac' }]);
  expect(lostPictures).toBe(0);
  expect(offsetsMs.length).toBeGreaterThan(seconds * 0.7);
  // A gap during the busy start leaves up to 120 ms more sound in the buffer, which takes minutes to reduce.
  expect(offsetMs.atEnd).toBeGreaterThan(seconds >= 600 ? -60 : -60 - 120);
  expect(offsetMs.atEnd).toBeLessThan(60);
});
