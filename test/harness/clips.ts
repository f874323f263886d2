import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { type Colour, type SeenFrame, watchProgram } from './program';
import type { Computer } from './studio';

const BITS = 12;
/** Each frame shows its number in black and white fields above, and once a second a flash below. */
const FRAMES = `color=black:s=${BITS}x2:r=30,format=yuv444p,geq=lum='if(eq(Y,0),if(bitand(N,pow(2,X)),235,16),if(lt(mod(N,30),3),235,90))':cb=128:cr=128`;
const BEEPS = "aevalsrc='0.5*sin(2*PI*1000*t)*lt(mod(t,1),0.1)':s=48000";

type ClipOptions = { seconds?: number; size?: string; given?: string[] };

/** A clip of numbered frames, with a beep for each flash. */
export const makeClip = ({ home }: Pick<Computer, 'home'>, name: string, options: ClipOptions = {}): string => {
  const { seconds = 20, size = '1280x720', given = [] } = options;
  const file = join(home, name);
  const [width, height] = size.split('x');
  const picture = `${FRAMES},scale=${width}:${height}:flags=neighbor,setsar=1,format=yuv420p`;
  const codecs = ['-c:v', 'libx264', '-preset', 'veryfast', '-g', '60', '-c:a', 'aac'];
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', BEEPS, '-t', String(seconds)],
    ...(name.endsWith('.mp4') || name.endsWith('.mov') ? codecs : []),
    ...given,
    file,
  ]);
  return file;
};

const FIELDS = Array.from({ length: BITS }, (_, bit): [number, number] => [(bit + 0.5) * (960 / BITS), 135]);

/** It is never black. */
const BELOW: [number, number] = [480, 405];

/** Watches the program of a Studio in which a clip fills the frame: the number of its frame, or -1 without one. */
export const watchClip = async (page: Page) => {
  const points = Object.fromEntries([...FIELDS, BELOW].map((at, field) => [`field${field}`, at]));
  const program = await watchProgram(page, points);
  const numberIn = (seen: SeenFrame<string>): number => {
    const colours = seen as unknown as Record<string, Colour>;
    const [below = 0, ...lights] = [BITS, ...FIELDS.keys()].map((field) => colours[`field${field}`]?.[0] ?? 0);
    if (below < 50) return -1;
    return lights.reduce((number, light, bit) => number + (light > 128 ? 2 ** bit : 0), 0);
  };
  return {
    /** All frames since the last time, once such a one has come. */
    until: async (isRight: (frameNumber: number) => boolean) =>
      (await program.until((seen) => isRight(numberIn(seen)))).map((seen) => ({
        atMs: seen.atMs,
        clipFrame: numberIn(seen),
      })),
  };
};
