/*
 * Measures a received file with ffprobe and ffmpeg, so that a test can compare plain numbers. Each
 * reading is a separate, blocking pass over the file, and judge puts the results together. Most
 * passes print to standard output and go through one helper, while the count of lost pictures
 * needs the log.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { NUMBER_BITS, SQUARE } from './page';

/**
 * Throws if the program fails. The limit of 1 GiB is for raw pictures, which exceed Node's default
 * by far.
 */
const run = (program: string, given: string[]): Buffer =>
  execFileSync(program, ['-v', 'fatal', ...given], { maxBuffer: 2 ** 30, stdio: ['ignore', 'pipe', 'ignore'] });

export type Recording = {
  streams: { codec: string; width?: number; height?: number }[];
  /** When each picture is shown, its number, and whether its square is white. */
  frames: { at: number; number: number; isFlash: boolean }[];
  /** Pictures that were encoded and are not there: H.264 numbers them, whatever the encoder has left out before. */
  lostPictures: number;
  /** Picture after sound, in milliseconds, at each beep. */
  offsetsMs: number[];
};

const countLost = (file: string): number => {
  // The filter writes the headers to the log, which the helper above would silence and discard.
  const trace = spawnSync(
    'ffmpeg',
    ['-i', file, '-map', '0:v', '-c', 'copy', '-bsf:v', 'trace_headers', '-f', 'null', '-'],
    {
      maxBuffer: 2 ** 31 - 1,
    },
  ).stderr.toString('latin1');
  const bits = 4 + Number(trace.match(/log2_max_frame_num_minus4 .* = (\d+)/)?.[1]);
  const numbers = [...trace.matchAll(/ frame_num .* = (\d+)/g)].map(([, number]) => Number(number));
  // The mask handles the wrap of the counter. With 4 bits, 14 followed by 1 gives -13 & 15 = 3, so
  // two pictures are missing between them.
  const steps = numbers.slice(1).map((number, index) => (number - (numbers[index] ?? 0)) & (2 ** bits - 1));
  // A key picture begins again at 0; several parts of one picture share a number.
  return steps.reduce((sum, step, index) => sum + (numbers[index + 1] === 0 ? 0 : Math.max(0, step - 1)), 0);
};

/**
 * The first sample is no edge, because nothing shows whether it was already on before. Off, on,
 * on, off, on gives the times of the second and the fifth.
 */
const risingEdges = (samples: { at: number; isOn: boolean }[]): number[] =>
  samples.filter(({ isOn }, index) => isOn && index > 0 && !samples[index - 1]?.isOn).map(({ at }) => at);

/** Reads what a destination has received. */
export const judge = (file: string): Recording => {
  const probe = JSON.parse(run('ffprobe', ['-show_streams', '-of', 'json', file]).toString());
  const lines = (given: string[]) =>
    run('ffprobe', [...given, '-of', 'csv=p=0', file])
      .toString()
      .trim()
      .split('\n');
  const times = lines(['-select_streams', 'v', '-show_entries', 'packet=pts_time']).map(Number.parseFloat);
  const squares = NUMBER_BITS + 1;
  const filter = `crop=${squares * SQUARE}:${SQUARE}:0:0,scale=${squares}:1:flags=area,format=gray`;
  const pixels = run('ffmpeg', [
    '-i',
    file,
    '-map',
    '0:v',
    '-vf',
    filter,
    '-vsync',
    'passthrough',
    '-f',
    'rawvideo',
    '-',
  ]);
  const frames = times.map((at, index) => {
    const row = [...pixels.subarray(index * squares, (index + 1) * squares)].map((value) => value > 128);
    const number = row.slice(0, NUMBER_BITS).reduce((sum, isSet, bit) => sum + (isSet ? 1 << bit : 0), 0);
    return { at, number, isFlash: row[NUMBER_BITS] === true };
  });

  // Measures the loudness of each 240 samples separately, which is 5 ms at 48 kHz. Digital silence
  // is printed as -inf, which becomes NaN below and so does not count as on.
  const level = 'asetnsamples=240,astats=metadata=1:reset=1,ametadata=print:key=lavfi.astats.Overall.RMS_level:file=-';
  const levels = run('ffmpeg', ['-i', file, '-map', '0:a', '-af', level, '-f', 'null', '/dev/null']).toString();
  const sounds = [...levels.matchAll(/pts_time:(\S+)\s+\S+RMS_level=(\S+)/g)].map(([, at, decibels]) => ({
    at: Number(at),
    isOn: Number(decibels) > -30,
  }));
  const beeps = risingEdges(sounds);
  const flashes = risingEdges(frames.map(({ at, isFlash }) => ({ at, isOn: isFlash })));
  // A beep without a flash within 0.45 s adds nothing, so there can be fewer offsets than beeps. A
  // beep at 2.00 and a flash at 2.04 give 40.
  const offsetsMs = beeps.flatMap((beep) => {
    const flash = flashes.find((at) => Math.abs(at - beep) < 0.45);
    return flash === undefined ? [] : [Math.round((flash - beep) * 1000)];
  });
  const streams = probe.streams.map(({ codec_name: codec, width, height }: Record<string, unknown>) => ({
    codec,
    width,
    height,
  }));
  return { streams, frames, lostPictures: countLost(file), offsetsMs };
};
