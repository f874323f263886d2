/**
 * `npm run bench` runs the measurements with "1080p" in their title. The main one runs everything at once, and compares
 * it with FFmpeg. The others are `projects`, `support` and `contributor`. `npm run bench -- NAME` runs one of these:
 *
 * - `1080p60`: the program at this rate only. With `--memory` it stays on air for ten minutes, and measures the memory.
 * - `projects`: saving a project with large pictures on air.
 * - `support`: sending tickets with large screenshots on air.
 * - `contributor`: the program in another show, and the time until its host sees the first frame.
 * - `mixer`: 32 channels with their meters.
 * - `hour`: the mix for an hour (`SOAK_MINUTES` shortens it).
 * - `layers`: the memory during an hour on air (`SOAK_MINUTES` shortens it).
 * - `log`: the event log on air, and saving many sessions of it.
 * - `filters`: three cameras with filters on air, and the cost of each filter.
 * - `chat`: a hundred comments a second beside a broadcast for ten minutes (`SOAK_MINUTES` shortens it).
 * - `guests:`: the cost of guests, their delay to each other, and the memory after 50 have left.
 * - `webinar`: 99 people in a webinar beside a broadcast, and their delay.
 * - `stage`: sixteen guests who talk in turn on a webinar's stage, and how fast it follows.
 * - `overlays`: the cost and the delay of web pages over the picture.
 * - `windows`: the cost of windows beside the main one, and the memory that they leave behind.
 * - `teleprompter`: how evenly the text moves on the presenter's screen, and whether it keeps its speed.
 * - `stream`: ten minutes of a stream by FFmpeg, and whether picture and sound stay in sync (`SOAK_MINUTES`, too).
 * - `usage`: the cost of reporting the Studio's use, with twenty presses a second on air.
 * - `browser`: a broadcast from an ordinary browser with its tab hidden for six minutes (`HIDDEN_MINUTES` shortens it),
 *   the same in the desktop Studio, and the cost of a full-screen monitor, a clip and a library of pictures.
 * - `clips`: two clips in the program, the start of a clip, picture and sound in a loop (`CLIP_MINUTES` shortens it),
 *   the memory after a hundred starts, and the change from two screens to one with ten films. `two screens` measures only
 *   this.
 * - `daw`: eight tracks of DAWs beside a broadcast for ten minutes (`SOAK_MINUTES` shortens it), and their delay.
 * - `encoder`: an outside encoder on Vero, and the delay of its picture and sound, even after 20 minutes with a clock
 *   that is too fast (`ENCODER_MINUTES` shortens this).
 */

import { spawnSync } from 'node:child_process';
import { needPackages, needPrograms, TWO_DISPLAYS } from './environment.mjs';

needPrograms({
  chromium: 'chromium',
  ffmpeg: 'ffmpeg',
  Xvfb: 'xvfb',
  openbox: 'openbox',
  wmctrl: 'wmctrl',
  pulseaudio: 'pulseaudio',
  pactl: 'pulseaudio-utils',
  sox: 'sox',
});
needPackages();
await (await import('./build.mjs')).needBuild();

const given = process.argv.slice(2);
const rate = given.find((word) => !word.startsWith('--')) ?? '1080p';
if (['windows', 'teleprompter', 'browser'].includes(rate)) needPrograms(TWO_DISPLAYS);
const { status } = spawnSync('node_modules/.bin/vitest', ['run', '--config', 'vitest.bench.config.ts', '-t', rate], {
  stdio: 'inherit',
  env: { ...process.env, ...(given.includes('--memory') && { BENCH_SECONDS: '600' }) },
});
process.exit(status ?? 1);
