/*
 * Measures how evenly and how exactly the teleprompter moves its text on a second display during a
 * broadcast, and what that costs. The movement is judged from outside, by pictures of the display,
 * while the position comes from the speaker's page. Processor use is read once with the text
 * standing and once with it moving. One long reading spans all of this, so the drift at the end
 * covers the measurements in between as well.
 */
import { execFile } from 'node:child_process';
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { test } from '../harness/onTwoDisplays';
import type { Computer } from '../harness/studio';
import { openStudioWindow } from '../harness/windows';
import { processorSeconds } from './figures';
import { countLostFrames } from './lostFrames';
import { startOnAir } from './onAir';

/** How long the speaker reads. */
const READING_SECONDS = Number(process.env.BENCH_SECONDS ?? 300);
const SECONDS = 10;
const FPS = 30;
const SETTLED_AFTER_MS = 4000;
/**
 * A setting of 20 is expected to move the text by 360 pixels a second; the drift is measured
 * against this.
 */
const SPEED = { setting: 20, pixelsPerSecond: 20 * 6 * 3 };
const WORDS = 'Good evening from Pier 9, and welcome to Harbour Nights. ';

/**
 * Counts how often the text moves on the second display. It takes twice as many pictures as the display shows, of a
 * column that is higher than the gap between two rows.
 */
const movesPerSecond = async ({ display }: Computer) => {
  const view = ['-framerate', '120', '-video_size', '160x900', '-i', `${display.name}+2700,120`];
  const given = ['-v', 'error', '-f', 'x11grab', ...view, '-t', `${SECONDS}`, '-fps_mode', 'passthrough'];
  const { stdout } = await promisify(execFile)('ffmpeg', [...given, '-f', 'framemd5', '-']);
  // Lines that begin with "0," describe one picture each and end with its checksum. The header
  // lines are dropped.
  const pictures = stdout.split('\n').flatMap((line) => (line.startsWith('0,') ? [line.split(',').at(-1)] : []));
  // Counts pictures that differ from the one before: checksums A A B B C hold two moves. With 600
  // moves in 10 s the result is 60.
  return pictures.filter((picture, index) => index > 0 && picture !== pictures[index - 1]).length / SECONDS;
};

const coresInUse = async (computer: Computer) => {
  const browser = computer.processes().flatMap(({ id, command }) => (command.includes('chromium') ? id : []));
  const before = processorSeconds(browser);
  await sleep(SECONDS * 1000);
  // Processor time divided by elapsed time: 5 s used within 10 s are 0.5 cores.
  return (processorSeconds(browser) - before) / SECONDS;
};

/** How far the text has come, in pixels. */
const readingOf = (speaker: Page) =>
  speaker.locator('.reading__flow').evaluate((flow) => ({
    atSeconds: performance.now() / 1000,
    top: -Number.parseFloat(getComputedStyle(flow).translate.split(' ')[1] ?? ''),
  }));

test('teleprompter on a second display', async ({ computer }) => {
  const [load] = loadavg();
  const { page, runtime } = await startOnAir(computer, FPS);

  // 200 lines of 227 characters and their line breaks make 45,599 characters, cut to 40,000. The
  // text must not run out: 300 s at full speed cover 108,000 pixels, or about 234 rows.
  const text = Array.from({ length: 200 }, () => WORDS.repeat(4).trim())
    .join('\n')
    .slice(0, 40_000);
  await runtime.evaluate(
    ({ teleprompter }, given) => {
      teleprompter.saveScript({ id: 'evening', name: 'Evening', text: given.text });
      teleprompter.setSettings({ speed: given.speed, fontSize: 96 });
    },
    { text, speed: SPEED.setting },
  );
  const speaker = await openStudioWindow(page, 'teleprompter', { displayId: 'DUMMY1', mode: 'fullscreen' });
  await sleep(SETTLED_AFTER_MS);
  const coresWhileStanding = await coresInUse(computer);
  await runtime.evaluate(({ teleprompter }) => teleprompter.setPlaying(true));
  // Time and position are read together in the speaker's page, so a slow start or a slow driver
  // does not count as drift.
  const start = await readingOf(speaker);

  const lost = await runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
  const coresWhileMoving = await coresInUse(computer);
  const moves = await movesPerSecond(computer);
  const busy = await page.evaluateHandle(() =>
    setInterval(() => {
      // Spins on purpose: a timer would leave the page's thread free.
      const until = performance.now() + 100;
      while (performance.now() < until);
    }, 1000),
  );
  const movesWhileBusy = await movesPerSecond(computer);
  await busy.evaluate((timer) => clearInterval(timer));
  const now = await readingOf(speaker);
  // The measurements above are part of the reading, so only what is left is waited for, and
  // nothing if they took longer.
  await sleep(Math.max(0, READING_SECONDS - (now.atSeconds - start.atSeconds)) * 1000);
  const end = await readingOf(speaker);
  const seconds = end.atSeconds - start.atSeconds;

  // The drift is the distance covered minus the distance expected, in rows of 96 * 3 * 1.6 = 460.8
  // pixels. Text that is 46 pixels behind shows as about -0.1.
  console.table({
    [`frames lost in ${SECONDS} s on air`]: lost,
    'the text moves, times a second': moves,
    'the same, with the page held up for 100 ms each second': movesWhileBusy,
    [`after ${Math.round(seconds)} s it is off by, rows`]:
      (end.top - start.top - seconds * SPEED.pixelsPerSecond) / (96 * 3 * 1.6),
    'cores in use on air, while the text stands': coresWhileStanding,
    'the same, while it moves': coresWhileMoving,
    'load of the computer before': load,
  });
});
