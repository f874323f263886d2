/*
 * Runs one ffmpeg process that builds two scenes from the display, two generated cameras and a
 * picture file, and returns its frame rate, processor time and memory. The filter graph names its
 * inputs by number, so it depends on the order of the inputs in the spawn call. A tiny grey copy
 * of the mix comes back over stdout as a clock, and its arrival times become the frame figures.
 * What arrives during the warm-up is thrown away.
 */
import { spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Box } from '../../src/studio/composition';
import { frameFigures, megabytesOf, processorSeconds } from './figures';

export type Scene = { cameras: [Box, Box][]; picture: Box & { file: string }; title: string };

const WARM_UP_MS = 3000;
const PIXELS_PER_UNIT = 2;

const scaledTo = ({ w, h }: Box) => `scale=${w * PIXELS_PER_UNIT}:${h * PIXELS_PER_UNIT}:flags=bilinear`;
const laidAt = ({ x, y }: Box) => `overlay=${x * PIXELS_PER_UNIT}:${y * PIXELS_PER_UNIT}`;

/**
 * The graph can consume a label once, so the inputs are split for the two scenes, and `cameras`
 * must hold two pairs to fill scene0 and scene1. The mix shows for the first 0.4 s of every 5 s;
 * in between, blend passes scene0 on.
 */
const filtersOf = ({ cameras, picture, title }: Scene): string =>
  [
    '[0:v]format=yuv420p,split[screen0][screen1]',
    '[1:v]split[first0][first1]',
    '[2:v]split[second0][second1]',
    `[3:v]${scaledTo(picture)},split[picture0][picture1]`,
    ...cameras.flatMap(([first, second], scene) => [
      `[first${scene}]${scaledTo(first)}[a${scene}]`,
      `[second${scene}]${scaledTo(second)}[b${scene}]`,
      `[screen${scene}][a${scene}]${laidAt(first)}[c${scene}]`,
      `[c${scene}][b${scene}]${laidAt(second)}[d${scene}]`,
      `[d${scene}][picture${scene}]${laidAt(picture)},drawtext=text=${title}:fontsize=96:fontcolor=white:x=400:y=800[scene${scene}]`,
    ]),
    "[scene0][scene1]blend=all_opacity=0.5:enable='lt(mod(t,5),0.4)',split=5[out0][out1][out2][watched][counted]",
    '[watched]fps=30,scale=960:540:flags=bilinear[monitor]',
    '[counted]crop=2:2,format=gray[tick]',
  ].join(';');

/**
 * Does the same work with FFmpeg's own filters: both scenes, their mix, three H.264 copies and the monitor's JPEGs. It
 * reads the same display. The browser's test cameras exist only in the browser, so two of FFmpeg's replace them. It has
 * no window, no sound and no network to serve.
 */
export const measureFfmpeg = async (scene: Scene, display: string, fps: number, seconds: number) => {
  // Without -re the generated cameras would run as fast as the processor allows, not at 30 frames
  // a second.
  const camera = ['-re', '-f', 'lavfi', '-i', 'testsrc2=size=1920x1080:rate=30'];
  const h264 = [
    '-c:v',
    'libx264',
    '-preset',
    'ultrafast',
    '-tune',
    'zerolatency',
    '-b:v',
    '6M',
    '-f',
    'null',
    '/dev/null',
  ];
  const ffmpeg = spawn(
    'ffmpeg',
    [
      ...['-v', 'fatal', '-y', '-f', 'x11grab', '-framerate', String(fps), '-i', display],
      ...[...camera, ...camera, '-i', scene.picture.file, '-filter_complex', filtersOf(scene)],
      ...[0, 1, 2].flatMap((copy) => ['-map', `[out${copy}]`, ...h264]),
      ...['-map', '[monitor]', '-c:v', 'mjpeg', '-q:v', '4', '-f', 'null', '/dev/null'],
      ...['-map', '[tick]', '-fps_mode', 'passthrough', '-flush_packets', '1', '-f', 'rawvideo', '-'],
    ],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  const ids = [ffmpeg.pid ?? 0];
  let arrivals: number[] = [];
  // A grey frame of 2 by 2 pixels is 4 bytes, so a chunk of 12 bytes notes three arrivals at the
  // same time.
  ffmpeg.stdout.on('data', (bytes: Buffer) => arrivals.push(...Array(bytes.length / 4).fill(performance.now())));

  await sleep(WARM_UP_MS);
  arrivals = [];
  const usedBefore = processorSeconds(ids);
  await sleep(seconds * 1000);
  const figures = {
    ...frameFigures(arrivals),
    'processor time, cores': (processorSeconds(ids) - usedBefore) / seconds,
    'memory at the end, MB': megabytesOf(ids),
  };
  // The figures come from /proc, so they must be complete before the process ends.
  ffmpeg.kill('SIGKILL');
  return figures;
};
