/*
 * Measures eight DAW tracks that feed the Studio's mix, against the same broadcast without them
 * and again after a long run. A ninth track made here carries clicks whose writing times are
 * noted; the page notes when they come out of the mix, and the difference is the delay from ring
 * to mix. The order matters: the tracks are added in the page after the driver has left, and the
 * measurement begins once they have settled. The driver then returns to fetch the result from the
 * window.
 */
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { createRing, meetingFolder } from '../../service/daw/ring';
import { startDaw } from '../harness/daws';
import { runtimeOf, type StudioInPage } from '../harness/program';
import { NO_SOUND_SERVER } from '../harness/soundServer';
import { eventually, type Studio, test } from '../harness/studio';
import { frameFigures, percentile, processorSeconds } from './figures';
import { startOnAir } from './onAir';

const TRACKS = 8;
const RATE = 96_000;
const FPS = 30;
const SECONDS = 12;
/**
 * Has to lie between the driver's leaving and the end of the 10 seconds of settling, so that the
 * sockets open unobserved and are steady when measuring begins.
 */
const ADDED_AFTER_MS = 4000;
const SETTLED_AFTER_MS = 10_000;
const minutes = Number(process.env.SOAK_MINUTES ?? 10);

/**
 * At 96 kHz this is 5 ms of sound.
 */
const BLOCK_FRAMES = 480;
const CLICK_MS = 100;
const CLICKS_EVERY_MS = 1000;

/** One more track, which notes when its clicks were written. */
const startClicks = (home: string) => {
  const ring = createRing(meetingFolder({ XDG_RUNTIME_DIR: home }), 'Clicks');
  const clickedAtMs: number[] = [];
  const startedAtMs = Date.now();
  let made = 0;
  ring.begin(RATE);
  const timer = setInterval(() => {
    // Counts the frames that should exist by now and writes all blocks up to there, so a late
    // timer delays sound but loses none. After 20 ms, 1,920 frames are due, which is four blocks.
    const due = ((Date.now() - startedAtMs) * RATE) / 1000;
    for (; made + BLOCK_FRAMES <= due; made += BLOCK_FRAMES) {
      const isClick = ((made * 1000) / RATE) % CLICKS_EVERY_MS < CLICK_MS;
      // Looks at the preceding block, so that a click of 100 ms, 20 blocks long, is noted once at
      // its beginning. At frame 96,000 the position is 0 and the one before 995, so a click starts
      // there. For the very first block the remainder is -5, which passes as a click, and nothing
      // is noted.
      const before = (((made - BLOCK_FRAMES) * 1000) / RATE) % CLICKS_EVERY_MS < CLICK_MS;
      if (isClick && !before) clickedAtMs.push(Date.now());
      // Two samples for each frame, one for each channel.
      ring.write(new Float32Array(BLOCK_FRAMES * 2).fill(isClick ? 0.5 : 0));
    }
  }, 2);
  const end = () => {
    clearInterval(timer);
    ring.remove();
  };
  // The caller gets the live list, which keeps growing while a measurement is under way.
  return { clickedAtMs, end };
};

/**
 * Runs in the page. The sockets open after the driver has left, because the browser reports every message of a socket
 * that opened while it was attached. The tones are muted, since the clicks could not be found among them, but take the
 * same way.
 */
const addAll = ({ store, sound, actions }: StudioInPage, afterMs: number) => {
  setTimeout(async () => {
    for (const instance of sound.dawInstances.getState() ?? []) await actions.addDawAudioSource(instance);
    for (const [name, { type }] of Object.entries(store.getState().channels))
      if (type === 'daw-audio' && !name.includes('Clicks')) actions.updateChannel(name, { muted: true });
  }, afterMs);
};

type Measured = { arrivals: number[]; heardAtMs: number[]; audioGaps: number; clockLostMs: number };
type Measuring = typeof window & {
  measured: Promise<Measured>;
  varneloSessionReport: () => Pick<Measured, 'audioGaps' | 'clockLostMs'>;
};

/** Runs in the page: notes when frames of the program arrived, and when clicks came out of the mix. */
const measureInPage = ({ program, sound }: StudioInPage, given: { fps: number; seconds: number; afterMs: number }) => {
  const timeFrames = async (endMs: number) => {
    const view = program.createProgramRenderer({ width: 480, height: 270, fps: given.fps });
    const reader = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 8 }).readable.getReader();
    const arrivals: number[] = [];
    while (Date.now() < endMs) {
      const { value } = await reader.read();
      arrivals.push(performance.now());
      // Frames hold on to scarce buffers, and the stream would stall if they were not closed.
      value?.close();
    }
    view.stop();
    return arrivals;
  };
  const hearClicks = async (endMs: number) => {
    const tap = sound.tapMaster('test');
    const reader = new MediaStreamTrackProcessor<AudioData>({ track: tap.track }).readable.getReader();
    const heardAtMs: number[] = [];
    // Starts as loud, so that a click already sounding when listening begins is not mistaken for
    // the start of one.
    let wasLoud = true;
    while (Date.now() < endMs) {
      const { value } = await reader.read();
      if (!value) break;
      const samples = new Float32Array(value.numberOfFrames);
      value.copyTo(samples, { planeIndex: 0 });
      value.close();
      // The threshold lies well below the 0.5 of a click and above silence.
      const first = samples.findIndex((sample) => Math.abs(sample) > 0.2);
      // The buffer arrives when its last sample is there, so the click is dated back by the
      // samples from its start to the end, at 48 a millisecond. With 480 samples and the first
      // loud one at 96, that is 8 ms.
      if (first >= 0 && !wasLoud) heardAtMs.push(Date.now() - (samples.length - first) / 48);
      wasLoud = first >= 0;
    }
    tap.dispose();
    return heardAtMs;
  };
  const measure = async (): Promise<Measured> => {
    const { varneloSessionReport: report } = window as Measuring;
    const before = report();
    const endMs = Date.now() + given.seconds * 1000;
    // Both run side by side to the same end, so that frames and clicks are taken under the same
    // load.
    const [arrivals, heardAtMs] = await Promise.all([timeFrames(endMs), hearClicks(endMs)]);
    const { audioGaps, clockLostMs } = report();
    return {
      arrivals,
      heardAtMs,
      audioGaps: audioGaps - before.audioGaps,
      clockLostMs: clockLostMs - before.clockLostMs,
    };
  };
  (window as Measuring).measured = new Promise((later) => setTimeout(later, given.afterMs)).then(measure);
};

/** Measures without the driver, which would get a copy of every message on the page's sockets. */
const measure = async (studio: Studio, clickedAtMs: readonly number[]) => {
  const page = await studio.page();
  await (await runtimeOf(page)).evaluate(measureInPage, { fps: FPS, seconds: SECONDS, afterMs: SETTLED_AFTER_MS });
  // Must happen before the 4 seconds of addAll are over.
  await page.context().browser()?.close();
  await sleep(SETTLED_AFTER_MS + SECONDS * 1000);
  const measured = await (await studio.page()).evaluate(() => (window as Measuring).measured);
  // Pairs a heard click with the last one written before it: written at 5,000 and heard at 5,040
  // makes 40 ms. With one click a second, this holds for delays below a second. Both times come
  // from the same computer's clock.
  const delays = measured.heardAtMs.map((atMs) => atMs - (clickedAtMs.findLast((clicked) => clicked < atMs) ?? 0));
  return {
    'program, frames a second': frameFigures(measured.arrivals)['program, frames a second'],
    'from ring to mix, ms': percentile(delays, 0.5),
    gaps: measured.audioGaps,
    'time that the mix has lost, ms': measured.clockLostMs,
  };
};

test(`daw tracks, ${TRACKS} at ${RATE / 1000} kHz`, { timeout: (minutes + 5) * 60_000 }, async ({ computer }) => {
  console.info(`load of the computer before: ${loadavg()[0]}`);
  const { studio } = await startOnAir(computer, FPS);
  // No clicks exist yet, hence the empty list.
  const alone = await measure(studio, []);

  const clicks = startClicks(computer.home);
  for (let track = 1; track <= TRACKS; track += 1)
    startDaw(computer, { address: NO_SOUND_SERVER }, track * 100, `Track ${track}`).type(`rate ${RATE}`);
  const runtime = await runtimeOf(await studio.page());
  const countDaws = () =>
    runtime.evaluate(async ({ sound, actions }) => {
      await actions.refreshDawInstances();
      return sound.dawInstances.getState()?.length;
    });
  // The eight DAWs and the track with the clicks.
  await eventually(countDaws, (count) => count === TRACKS + 1);
  await runtime.evaluate(addAll, ADDED_AFTER_MS);

  const helper = () =>
    computer.processes().flatMap(({ id, command }) => (command.includes('dawAudioHelper') ? id : []));
  const usedBefore = processorSeconds(helper());
  const atMs = performance.now();
  const withTracks = await measure(studio, clicks.clickedAtMs);
  // Divides by the real time that passed, which includes the settling and the driver's return.
  const helperCores = (processorSeconds(helper()) - usedBefore) / ((performance.now() - atMs) / 1000);
  await sleep(minutes * 60_000);
  const later = await measure(studio, clicks.clickedAtMs);
  clicks.end();
  console.table({ 'without DAWs': alone, 'with eight tracks': withTracks, [`after ${minutes} minutes`]: later });
  console.info(`the helper takes ${(helperCores * 100).toFixed(1)} % of a core`);
});
