import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { createRing, meetingFolder } from '../../service/daw/ring';
import { startDaw } from '../harness/daws';
import type { StudioInPage } from '../harness/program';
import { eventually, test } from '../harness/studio';
import { frameFigures, percentile, processorSeconds } from './figures';
import { startOnAir } from './onAir';

const TRACKS = 8;
const RATE = 96_000;
const FPS = 30;
const SECONDS = 12;
const SETTLED_AFTER_MS = 5000;
const minutes = Number(process.env.SOAK_MINUTES ?? 10);

const BLOCK_FRAMES = 480;
const [CLICK_MS, CLICKS_EVERY_MS] = [100, 1000];

/** One more track, which says when its clicks were written. */
const startClicks = (home: string) => {
  const ring = createRing(meetingFolder({ XDG_RUNTIME_DIR: home }), 'Clicks');
  const clickedAtMs: number[] = [];
  const startedAtMs = Date.now();
  let made = 0;
  ring.begin(RATE);
  const timer = setInterval(() => {
    const due = ((Date.now() - startedAtMs) * RATE) / 1000;
    for (; made + BLOCK_FRAMES <= due; made += BLOCK_FRAMES) {
      const isClick = ((made * 1000) / RATE) % CLICKS_EVERY_MS < CLICK_MS;
      const before = (((made - BLOCK_FRAMES) * 1000) / RATE) % CLICKS_EVERY_MS < CLICK_MS;
      if (isClick && !before) clickedAtMs.push(Date.now());
      ring.write(new Float32Array(BLOCK_FRAMES * 2).fill(isClick ? 0.5 : 0));
    }
  }, 2);
  const end = () => {
    clearInterval(timer);
    ring.remove();
  };
  return { clickedAtMs, end };
};

/** Runs in the page. The tones are muted, and take the same way as the clicks, which would not be found among them. */
const addAll = async ({ store, sound, actions }: StudioInPage) => {
  for (const instance of sound.dawInstances.getState() ?? []) await actions.addDawAudioSource(instance);
  for (const [name, { type }] of Object.entries(store.getState().channels))
    if (type === 'daw-audio' && !name.includes('Clicks')) actions.updateChannel(name, { muted: true });
};

type Reporting = typeof window & { varneloSessionReport: () => Record<'audioGaps' | 'clockLostMs', number> };

/** Runs in the page: when clicks came out of the mix. */
const hearClicks = async ({ sound }: StudioInPage, seconds: number) => {
  const tap = sound.tapMaster('test');
  const reader = new MediaStreamTrackProcessor<AudioData>({ track: tap.track }).readable.getReader();
  const heardAtMs: number[] = [];
  let samples = new Float32Array();
  let wasLoud = true;
  for (const end = Date.now() + seconds * 1000; Date.now() < end; ) {
    const { value } = await reader.read();
    if (!value) break;
    if (samples.length < value.numberOfFrames) samples = new Float32Array(value.numberOfFrames);
    value.copyTo(samples, { planeIndex: 0 });
    const first = samples.findIndex((sample) => Math.abs(sample) > 0.2);
    if (first >= 0 && !wasLoud) heardAtMs.push(Date.now() - ((value.numberOfFrames - first) * 1000) / value.sampleRate);
    wasLoud = first >= 0;
    value.close();
  }
  tap.dispose();
  return heardAtMs;
};

/** Runs in the page. */
const timeFrames = async ({ program }: StudioInPage, given: { fps: number; seconds: number }) => {
  const view = program.createProgramRenderer({ width: 480, height: 270, fps: given.fps });
  const reader = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 8 }).readable.getReader();
  const arrivals: number[] = [];
  for (const end = performance.now() + given.seconds * 1000; performance.now() < end; ) {
    const { value } = await reader.read();
    arrivals.push(performance.now());
    value?.close();
  }
  view.stop();
  return arrivals;
};

test(`daw tracks, ${TRACKS} at ${RATE / 1000} kHz`, { timeout: (minutes + 5) * 60_000 }, async ({ computer }) => {
  const [load] = loadavg();
  const sound = await computer.startSound();
  const { runtime } = await startOnAir(computer, FPS);
  const framesPerSecond = async () =>
    frameFigures(await runtime.evaluate(timeFrames, { fps: FPS, seconds: SECONDS }))['program, frames a second'];
  const alone = await framesPerSecond();

  const tracks = Array.from({ length: TRACKS }, (_, index) =>
    startDaw(computer, sound, 200 + index * 100, `Track ${index}`),
  );
  for (const track of tracks) track.type(`rate ${RATE}`);
  const clicks = startClicks(computer.home);
  await runtime.evaluate(({ actions }) => actions.refreshDawInstances());
  await eventually(
    () => runtime.evaluate(({ sound: { dawInstances } }) => dawInstances.getState()?.length),
    (count) => count === TRACKS + 1,
  );
  await runtime.evaluate(addAll);
  await sleep(SETTLED_AFTER_MS);

  const delayMs = async () => {
    const heard = await runtime.evaluate(hearClicks, SECONDS);
    const delays = heard.map((atMs) => atMs - (clicks.clickedAtMs.findLast((clicked) => clicked < atMs) ?? 0));
    return Math.round(percentile(delays, 0.5));
  };
  const report = () => runtime.evaluate(() => (window as Reporting).varneloSessionReport());
  const atFirst = await delayMs();
  const before = await report();
  const helper = computer.processes().flatMap(({ id, command }) => (command.includes('dawAudioHost') ? id : []));
  const used = processorSeconds(helper);
  const withTracks = await framesPerSecond();
  const helperCores = (processorSeconds(helper) - used) / SECONDS;
  await sleep(minutes * 60_000);
  const after = await report();
  const atLast = await delayMs();
  clicks.end();
  console.table({
    'program alone, frames a second': alone,
    'program with the tracks, frames a second': withTracks,
    'helper, cores': helperCores,
    gaps: after.audioGaps - before.audioGaps,
    'time that the mix has lost, ms': after.clockLostMs - before.clockLostMs,
    'from ring to mix, ms': atFirst,
    [`the same after ${minutes} minutes, ms`]: atLast,
    'load of the computer before': load,
  });
});
