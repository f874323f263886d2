/*
 * Measures what the event log costs during a broadcast, and how the page and the host cope with
 * 200 saved sessions of 8 MiB. The page is first measured on air without the log window, then
 * again with the window open and 40 lines a second arriving; the differences are the cost of the
 * log. After the lines have stopped, one saved session is opened and all are saved into a bundle,
 * while the host's memory and delays are watched. The watcher's environment has to be passed in
 * when the Studio starts, so it is prepared before that.
 */
import { linkSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { addCamera, fakeCameras } from '../harness/cameras';
import { answerFileDialogs } from '../harness/fileDialogs';
import type { StudioInPage } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { eventually, test } from '../harness/studio';
import { openStudioWindow } from '../harness/windows';
import { watchHost } from './hostDelays';
import { countLostFrames } from './lostFrames';
import { putOnAir } from './onAir';
import { watchThreadTime } from './threadTime';

const FPS = 30;
const SECONDS = 15;
const LINES_A_SECOND = 40;
const SESSIONS = 200;
const SESSION_BYTES = 8 * 1024 * 1024;
const SETTLED_AFTER_MS = 4000;

/** Runs in the page. */
const logOften = ({ addLog }: StudioInPage, linesASecond: number) => {
  let line = 0;
  return setInterval(() => {
    line += 1;
    addLog(`[stream] frame=${line * 30} bitrate=6049 kbps speed=1.00x destination=Hall state=publishing`);
  }, 1000 / linesASecond);
};

/** Runs in the page: the longest delay of its thread. */
const watchThread = (_studio: StudioInPage, seconds: number) =>
  new Promise<number>((done) => {
    // A tick is due every 10 ms, and whatever goes beyond that is delay: a tick 60 ms after the
    // last one counts as 50 ms late.
    const end = performance.now() + seconds * 1000;
    const step = 10;
    let last = performance.now();
    let worst = 0;
    const timer = setInterval(() => {
      const now = performance.now();
      worst = Math.max(worst, now - last - step);
      last = now;
      if (now < end) return;
      clearInterval(timer);
      done(worst);
    }, step);
  });

/** Writes the logs of earlier launches: one content under many names. */
const writeSessions = (folder: string) => {
  mkdirSync(folder, { recursive: true });
  const line = (number: number) =>
    `20:00:00 [stream] line ${number} rtmp://127.0.0.1:1935/live/secret-key-${number} bitrate=6049 kbps speed=1.00x\n`;
  // The numbers keep six digits, so the lines are equally long. At 105 bytes a line, 8 MiB gives
  // 79,891 lines, as Array.from drops the fraction.
  const content = Array.from({ length: SESSION_BYTES / line(100_000).length }, (_, number) => line(100_000 + number));
  const name = (number: number) =>
    join(
      folder,
      `varnelo-session-2025-01-01_00-${String(Math.floor(number / 60)).padStart(2, '0')}-${String(number % 60).padStart(2, '0')}.log`,
    );
  writeFileSync(name(0), content.join(''));
  // Hard links give each session its own name while the disk holds the content once. Number 199
  // becomes 00-03-19.
  for (let number = 1; number < SESSIONS; number += 1) linkSync(name(0), name(number));
};

/**
 * Counts anonymous memory alone, so pages mapped from files do not show up as growth. The kernel
 * reports kB. Without an RssAnon line the result is NaN.
 */
const megabytesOf = (id = 0) => Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]) / 1024;

test('log: lines on air, and the logs of earlier launches', async ({ computer }) => {
  const [load] = loadavg();
  // Without a sound server the host looks for one every few seconds.
  await computer.startSound();
  const host = watchHost(computer);
  const dialogs = answerFileDialogs(computer);
  const env = { ...host.env, ...dialogs.env };
  const { page, studio } = await startSignedIn(computer, { ...fakeCameras(1), env });
  writeSessions(join(computer.home, 'Documents', 'VarNelo Studio', 'logs'));
  const runtime = await putOnAir(page, computer, FPS, addCamera);
  await sleep(SETTLED_AFTER_MS);

  const workedMs = await watchThreadTime(page);
  const measure = async () => {
    const workedBefore = await workedMs();
    const startedAt = Date.now();
    // Not awaited yet, so that the delays and the lost frames are measured over the same seconds.
    const late = runtime.evaluate(watchThread, SECONDS);
    const lost = await runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
    return {
      lost,
      late: await late,
      workedEachSecond: ((await workedMs()) - workedBefore) / ((Date.now() - startedAt) / 1000),
    };
  };
  const quiet = await measure();
  const log = await openStudioWindow(page, 'event-log');
  // The timer lives in the page, so the test keeps a handle to it in order to stop it there later.
  const lines = await runtime.evaluateHandle(logOften, LINES_A_SECOND);
  await sleep(SETTLED_AFTER_MS);
  const busy = await measure();
  // The lines stop first, so that they do not slow down the opening of a saved session.
  await lines.evaluate((timer) => clearInterval(timer));

  const earlier = log.getByRole('listbox', { name: 'Sessions' }).getByRole('option').nth(2);
  const pressedAt = Date.now();
  await earlier.click();
  // Lines logged live read "[stream] frame=", so this text appears only once a saved session is
  // shown.
  await log.waitForFunction(() => document.querySelector('.log-line')?.textContent?.includes('[stream] line'));
  const shownAfterMs = Date.now() - pressedAt;

  const bundle = join(computer.home, 'bundle.txt');
  dialogs.choose(bundle);
  const memoryBefore = megabytesOf(studio.host.pid);
  let memory = memoryBefore;
  // The peak lies somewhere during the saving, so memory is sampled ten times a second and the
  // highest value kept. It starts from the value before, so the growth cannot be negative.
  const watching = setInterval(() => {
    memory = Math.max(memory, megabytesOf(studio.host.pid));
  }, 100);
  const savedAt = Date.now();
  await log.getByRole('button', { name: 'Save logs for support' }).click();
  // Accepts any name that begins with bundle.txt, so the writing counts as begun even under a
  // longer name.
  await eventually(() => readdirSync(computer.home).some((name) => name.startsWith('bundle.txt')));
  // This reading is dropped. It starts a new period, so that the next one covers the saving and
  // not what came before.
  await host.worstDelays(studio);
  await log.getByText(/^Saved \d+ sessions/).waitFor({ timeout: 300_000 });
  const savedAfterMs = Date.now() - savedAt;
  clearInterval(watching);
  const delays = await host.worstDelays(studio);
  rmSync(bundle);

  console.table({
    [`frames lost in ${SECONDS} s on air, without the log`]: quiet.lost,
    [`the same, with ${LINES_A_SECOND} lines a second in sight`]: busy.lost,
    'page thread late at worst, without the log, ms': quiet.late,
    'the same, with the log, ms': busy.late,
    // On air the lines of a second are shown together, so this is also how late they make the page.
    'work of the page thread for each second of lines, ms': busy.workedEachSecond - quiet.workedEachSecond,
    'until a saved session of 8 MiB is shown, ms': shownAfterMs,
    [`until ${SESSIONS} of them are saved for support, s`]: savedAfterMs / 1000,
    'host late at worst meanwhile, ms': delays.late,
    'the same, without waiting for a processor': delays.own,
    'host grows by, MB': memory - memoryBefore,
    'load of the computer before': load,
  });
});
