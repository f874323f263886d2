import { execFileSync, spawnSync } from 'node:child_process';
import { SQUARE, TIME_BITS } from './page';

const run = (program: string, given: string[]): Buffer =>
  execFileSync(program, ['-v', 'fatal', ...given], { maxBuffer: 2 ** 30, stdio: ['ignore', 'pipe', 'ignore'] });

export type Recording = {
  streams: { codec: string; width?: number; height?: number }[];
  /** When each picture is shown, in seconds. */
  times: number[];
  /** When each picture was drawn, in seconds within the minute. */
  shown: number[];
  /**
   * Pictures that were encoded but are missing. H.264 numbers them, and does not count those that the encoder skipped.
   */
  lostPictures: number;
  /** The longest time between two pictures and between two pieces of sound, in milliseconds. */
  pictureGapMs: number;
  soundGapMs: number;
  /** How much later than its sound the picture comes, in milliseconds, at each beep. */
  offsetsMs: number[];
};

const packetTimes = (file: string, stream: 'a' | 'v'): number[] => {
  const lines = run('ffprobe', ['-select_streams', stream, '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', file]);
  // A packet with a new header has a second, empty line.
  return [...lines.toString().matchAll(/^[\d.]+/gm)].map(([time]) => Number(time));
};

const longestGapMs = (times: readonly number[]): number =>
  Math.max(...times.slice(1).map((at, index) => at - (times[index] ?? 0))) * 1000;

const countLost = (file: string): number => {
  const given = ['-i', file, '-map', '0:v', '-c', 'copy', '-bsf:v', 'trace_headers', '-f', 'null', '-'];
  const trace = spawnSync('ffmpeg', given, { maxBuffer: 2 ** 31 - 1 }).stderr.toString('latin1');
  const bits = 4 + Number(trace.match(/log2_max_frame_num_minus4 .* = (\d+)/)?.[1]);
  const numbers = [...trace.matchAll(/ frame_num .* = (\d+)/g)].map(([, number]) => Number(number));
  const steps = numbers.slice(1).map((number, index) => (number - (numbers[index] ?? 0)) & (2 ** bits - 1));
  // A key picture starts again at 0. Several parts of one picture share a number.
  return steps.reduce((sum, step, index) => sum + (numbers[index + 1] === 0 ? 0 : Math.max(0, step - 1)), 0);
};

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

const beepsIn = (file: string): number[] => {
  const level = 'asetnsamples=240,astats=metadata=1:reset=1,ametadata=print:key=lavfi.astats.Overall.RMS_level:file=-';
  const levels = run('ffmpeg', ['-i', file, '-map', '0:a', '-af', level, '-f', 'null', '/dev/null']).toString();
  const sounds = [...levels.matchAll(/pts_time:(\S+)\s+\S+RMS_level=(\S+)/g)];
  const isLoud = sounds.map(([, , decibels]) => Number(decibels) > -30);
  return sounds.flatMap(([, at], index) => (index > 0 && isLoud[index] && !isLoud[index - 1] ? [Number(at)] : []));
};

/** The time that the squares of each picture show, in seconds within the minute. */
const shownTimes = (file: string): number[] => {
  const filter = `crop=${TIME_BITS * SQUARE}:${SQUARE}:0:0,scale=${TIME_BITS}:1:flags=area,format=gray`;
  const raw = ['-vsync', 'passthrough', '-f', 'rawvideo', '-'];
  const pixels = run('ffmpeg', ['-i', file, '-map', '0:v', '-vf', filter, ...raw]);
  return Array.from({ length: pixels.length / TIME_BITS }, (_, index) => {
    const bits = [...pixels.subarray(index * TIME_BITS, (index + 1) * TIME_BITS)];
    return bits.reduce((sum, value, bit) => sum + (value > 128 ? 2 ** bit : 0), 0) / 1000;
  });
};

/** Analyzes the file that a destination has received. */
export const analyze = (file: string): Recording => {
  const probe = JSON.parse(run('ffprobe', ['-show_streams', '-of', 'json', file]).toString());
  const times = packetTimes(file, 'v');
  const shown = shownTimes(file);
  const offsetsMs = beepsIn(file).map((beep) => {
    const around = times.flatMap((at, index) => {
      const inSound = shown[index] ?? Number.NaN;
      // Beeps are at full seconds, so a picture near one shows how far it is from a full second.
      return Math.abs(at - beep) < 0.3 ? [at - beep - (inSound - Math.round(inSound - (at - beep)))] : [];
    });
    return Math.round(median(around) * 1000);
  });
  const streams = probe.streams.map(({ codec_name: codec, width, height }: Record<string, unknown>) => ({
    codec,
    width,
    height,
  }));
  const gaps = { pictureGapMs: longestGapMs(times), soundGapMs: longestGapMs(packetTimes(file, 'a')) };
  return { streams, times, shown, lostPictures: countLost(file), ...gaps, offsetsMs };
};
