/**
 * `npm run bench`: how fast the program is with everything running, beside FFmpeg, and while a project with large pictures
 * is saved (`npm run bench -- projects`). `npm run bench -- 1080p60` measures one rate only; `--memory` stays on air for
 * ten minutes and tells what that has done to the memory.
 * `npm run bench -- mixer` measures 32 channels with their meters instead, `npm run bench -- hour` listens to the mix
 * for an hour, and `npm run bench -- air` watches the memory for an hour on air (`SOAK_MINUTES` shortens both).
 * `npm run bench -- log` tells what the event log costs on air, and what it takes to save many sessions of it.
 * `npm run bench -- filters` goes on air with three cameras and their filters, and tells what each filter costs.
 * `npm run bench -- chat` puts a hundred comments a second beside a broadcast for ten minutes (`SOAK_MINUTES`, too).
 * `npm run bench -- guests` tells what guests cost a broadcast, how late they hear each other, and what 50 leave behind.
 * `npm run bench -- webinar` brings 99 people to a webinar beside a broadcast, and tells how late they see it.
 * `npm run bench -- stage` lets sixteen guests talk in turn on a webinar's stage, and tells how fast it follows.
 * `npm run bench -- contributor` sends the program into another show instead, and tells when its host sees the first frame.
 * `npm run bench -- overlays` tells what web pages over the picture cost, and how fast they follow.
 * `npm run bench -- windows` tells what windows beside the main one cost the program, and what they leave behind,
 * `npm run bench -- teleprompter` how evenly a text moves before the speaker, and whether it keeps its speed.
 * `npm run bench -- stream` sends a picture and a sound by FFmpeg for ten minutes, and tells whether they stay together
 * (`SOAK_MINUTES` shortens it).
 * `npm run bench -- support` sends tickets with large screenshots on air, and tells what that costs the program.
 * `npm run bench -- usage` presses twenty times a second on air, and tells what it costs that the service learns of it.
 * `npm run bench -- browser` goes on air from an ordinary browser, hides its tab for six minutes (`HIDDEN_MINUTES` shortens
 * them), does the same in the desktop Studio, and tells what a full-screen monitor, a clip and a library of pictures cost
 * there.
 * `npm run bench -- clips` measures the program with two clips in it, how a clip starts, whether its picture and its sound
 * stay together in a loop, and what a hundred starts leave in memory (`CLIP_MINUTES` shortens the loop).
 * `npm run bench -- daw` puts eight tracks of DAWs beside a broadcast for ten minutes (`SOAK_MINUTES`, too), and tells what
 * they cost and how late they are heard.
 * `npm run bench -- encoder` puts an outside encoder on Vero beside a broadcast, and tells how late its picture is and how
 * far from its sound, also after 20 minutes with a clock that is too fast (`ENCODER_MINUTES` shortens them).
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
