import { type HwPixel, SOFTWARE_ENCODER } from '../stream/encoderArguments';
import { filmTest } from './testArguments';
import { makeFilm } from './testEncoder';
import { lastNumber, type RunTest, type TestRun } from './testRun';

/** A hardware encoder must save this much processor time to be worth its risks. */
const WANTED_PERCENT = 50;
const SOFTWARE_PIXEL: HwPixel = { preInput: [], filter: [], pixFmt: 'yuv420p' };

const processorSeconds = ({ stderr }: TestRun): number | undefined => {
  const [, user, system] = /bench: utime=([\d.]+)s stime=([\d.]+)s/.exec(stderr) ?? [];
  return user === undefined ? undefined : Number(user) + Number(system);
};

/** For developers: measures how much processor time the encoder saves compared with x264, on the same film. */
export const compareWithSoftware = async (run: RunTest, film: string, encoder: string, pixel: HwPixel) => {
  await makeFilm(run, film);
  const measure = (name: string, taken: HwPixel) => run(['-benchmark', ...filmTest(name, taken, film)]);
  const withCard = await measure(encoder, pixel);
  const hardware = processorSeconds(withCard);
  const software = processorSeconds(await measure(SOFTWARE_ENCODER, SOFTWARE_PIXEL));
  if (hardware === undefined || !software)
    return '[ffmpeg:encoder-acceptance] the processor time could not be measured.';
  const saved = Math.round((1 - hardware / software) * 100);
  return (
    `[ffmpeg:encoder-acceptance] hwCpu=${hardware.toFixed(2)}s libx264Cpu=${software.toFixed(2)}s ` +
    `cpuReductionPct=${saved} meetsTarget=${saved >= WANTED_PERCENT} ` +
    `hwSpeed=${lastNumber(withCard.stderr, 'speed')}x hwFps=${lastNumber(withCard.stderr, 'fps')}`
  );
};
