import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { type Color, type SeenFrame, watchProgram } from './program';
import type { Computer } from './studio';

const BITS = 12;
/** Each frame shows its number as black and white fields at the top, and once a second a flash at the bottom. */
const FRAMES = `color=black:s=${BITS}x2:r=30,format=yuv444p,geq=lum='if(eq(Y,0),if(bitand(N,pow(2,X)),235,16),if(lt(mod(N,30),3),235,90))':cb=128:cr=128`;
export const BEEPS = "aevalsrc='0.5*sin(2*PI*1000*t)*lt(mod(t,1),0.1)':s=48000";

/** A source for FFmpeg. */
export const numberedFrames = (size: string): string =>
  `${FRAMES},scale=${size.replace('x', ':')}:flags=neighbor,setsar=1,format=yuv420p`;

type ClipOptions = { seconds?: number; size?: string; given?: string[]; sound?: string };

/** A clip of numbered frames, with a beep for each flash or another sound. */
export const makeClip = ({ home }: Pick<Computer, 'home'>, name: string, options: ClipOptions = {}): string => {
  const { seconds = 20, size = '1280x720', given = [], sound = BEEPS } = options;
  const file = join(home, name);
  const picture = numberedFrames(size);
  const codecs = ['-c:v', 'libx264', '-preset', 'veryfast', '-g', '60', '-c:a', 'aac'];
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound, '-t', String(seconds)],
    ...(name.endsWith('.mp4') || name.endsWith('.mov') ? codecs : []),
    ...given,
    file,
  ]);
  return file;
};

const FIELDS = Array.from({ length: BITS }, (_, bit): [number, number] => [(bit + 0.5) * (960 / BITS), 135]);

/** This point is never black. */
export const BELOW: [number, number] = [480, 405];

/**
 * Watches the program of a Studio in which a clip fills the frame. Gives the number of its frame, or -1 without a clip.
 */
export const watchClip = async (page: Page) => {
  const points = Object.fromEntries([...FIELDS, BELOW].map((at, field) => [`field${field}`, at]));
  const program = await watchProgram(page, points);
  const numberIn = (seen: SeenFrame<string>): number => {
    const colors = seen as unknown as Record<string, Color>;
    const [below = 0, ...lights] = [BITS, ...FIELDS.keys()].map((field) => colors[`field${field}`]?.[0] ?? 0);
    if (below < 50) return -1;
    return lights.reduce((number, light, bit) => number + (light > 128 ? 2 ** bit : 0), 0);
  };
  return {
    /** Waits for a matching frame, and returns all frames since the last call. */
    until: async (isRight: (frameNumber: number) => boolean) =>
      (await program.until((seen) => isRight(numberIn(seen)))).map((seen) => ({
        atMs: seen.atMs,
        clipFrame: numberIn(seen),
      })),
  };
};

const raw = (file: string, ...given: string[]): Buffer =>
  execFileSync('ffmpeg', ['-v', 'fatal', '-i', file, ...given, '-'], { maxBuffer: 2 ** 30 });

/** The seconds at which a signal rises, for samples at this rate. */
const risesIn = (isUp: (sample: number) => boolean, samples: Iterable<number>, rate: number): number[] => {
  const rises: number[] = [];
  let lastUp = Number.NEGATIVE_INFINITY;
  let index = 0;
  for (const sample of samples) {
    if (isUp(sample)) {
      if (index - lastUp > rate * 0.3) rises.push(index / rate);
      lastUp = index;
    }
    index += 1;
  }
  return rises;
};

const PICTURE_RATE = 200;
const SOUND_RATE = 8000;

/** The seconds at which a film of such a clip flashes and beeps. */
export const flashesAndBeeps = (file: string): { flashes: number[]; beeps: number[] } => {
  const below = `crop=iw:ih/8:0:ih*3/4,scale=1:1:flags=area,fps=${PICTURE_RATE}:start_time=0,format=gray`;
  const light = raw(file, '-an', '-vf', below, '-f', 'rawvideo');
  const sound = raw(file, '-vn', '-af', 'aresample=first_pts=0', '-ac', '1', '-ar', String(SOUND_RATE), '-f', 'f32le');
  const samples = new Float32Array(sound.buffer, sound.byteOffset, sound.byteLength >> 2);
  return {
    flashes: risesIn((value) => value > 170, light, PICTURE_RATE),
    beeps: risesIn((value) => Math.abs(value) > 0.1, samples, SOUND_RATE),
  };
};

/** How far each beep is behind its flash, in milliseconds. */
export const beepDelays = ({ flashes, beeps }: ReturnType<typeof flashesAndBeeps>): number[] =>
  flashes.flatMap((flash) => {
    const beep = beeps.toSorted((a, b) => Math.abs(a - flash) - Math.abs(b - flash))[0];
    return beep === undefined || Math.abs(beep - flash) > 0.5 ? [] : [Math.round((beep - flash) * 1000)];
  });
