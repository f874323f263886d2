/*
 * Tests one encoder in two stages and turns the result into log lines. A plain test with a
 * generated picture comes first; only if it passes is the encoder tried on a film of JPEGs, with
 * one pixel format after another until one works. A failed run becomes part of the report, whereas
 * a rejected `run` passes through to the caller, so stopped tests give no report at all.
 */
import { existsSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { filmMaking, filmTest, PIXEL_VARIANTS, type PixelVariant, plainTest } from './testArguments';
import { driverHint, judgeRun, type RunTest, tailOf, type Verdict } from './testRun';

export type EncoderReport = {
  encoder: string;
  durationMs: number;
  /** The working pixel format, if the encoder has passed. */
  variant?: PixelVariant;
  /**
   * From the film test that passed, or from the last failed run. It is 0 if FFmpeg reported no
   * speed.
   */
  speed: number;
  reason: string;
  failure?: {
    stage: 'capability' | 'mjpeg-path';
    exitCode: number;
    stderrTail: string;
    command: string;
    hint?: string;
  };
};

/**
 * Creates the test film once, for all encoders and launches. It gets its final name only when complete, because half a
 * film would pass, too.
 */
export const makeFilm = async (run: RunTest, film: string): Promise<void> => {
  if (existsSync(film)) return;
  const unfinished = `${film}.part`;
  const { exitCode } = await run(filmMaking(unfinished));
  // If the film cannot be made or renamed, nothing is thrown. The film tests then fail for lack of
  // input, and the next encoder tries to make it again.
  if (exitCode === 0) await rename(unfinished, film).catch(() => {});
};

type Tested = Omit<EncoderReport, 'encoder' | 'durationMs'>;
type Stage = NonNullable<EncoderReport['failure']>['stage'];

const testEach = async (encoder: string, film: string, run: RunTest): Promise<Tested> => {
  const attempt = async (stage: Stage, given: string[]): Promise<Verdict & Pick<EncoderReport, 'failure'>> => {
    const result = await run(given);
    const verdict = judgeRun(result);
    if (verdict.isGood) return verdict;
    const { exitCode, stderr } = result;
    // The hint explains a message about the nvenc driver, so other encoders do not get one.
    const hint = encoder === 'h264_nvenc' ? driverHint(stderr) : undefined;
    const command = ['ffmpeg', ...given].join(' ');
    return { ...verdict, failure: { stage, exitCode, stderrTail: tailOf(stderr), command, ...(hint && { hint }) } };
  };

  const plain = await attempt('capability', plainTest(encoder));
  // Without this return, an encoder that does not work at all would go through every pixel format,
  // each run taking up to its time limit.
  if (!plain.isGood) return { ...plain, reason: `capability: ${plain.reason}` };
  await makeFilm(run, film);
  let last: Tested = { speed: 0, reason: 'no variants for encoder' };
  for (const variant of PIXEL_VARIANTS[encoder] ?? []) {
    const tried = await attempt('mjpeg-path', filmTest(encoder, variant, film));
    if (tried.isGood) return { variant, speed: tried.speed, reason: `mjpeg-path via ${variant.label}` };
    // Each failure replaces the one before. If all three formats of `h264_amf` fail, the report
    // describes `nv12-filter`, the last one.
    last = { ...tried, reason: `mjpeg-path: all variants failed (${variant.label}: ${tried.reason})` };
  }
  return last;
};

/** Tests whether this computer has an encoder that FFmpeg lists, and which pixel format it needs. */
export const testEncoder = async (encoder: string, film: string, run: RunTest): Promise<EncoderReport> => {
  const beganAt = performance.now();
  const tested = await testEach(encoder, film, run);
  // For the encoder that first needs the film, the duration includes making it.
  return { encoder, ...tested, durationMs: Math.round(performance.now() - beganAt) };
};

/**
 * A pass gives two lines. A failure gives two as well, or three with a driver hint between them.
 */
export const linesOf = ({ encoder, variant, durationMs, reason, failure }: EncoderReport): string[] => {
  const told = variant ? `verified via ${variant.label}` : reason;
  const probe = `[encoder-hw-probe] encoder=${encoder} available=true usable=${variant !== undefined} reason="${told}"`;
  if (variant)
    return [probe, `[ffmpeg:hw-verify] encoder=${encoder} PASS variant=${variant.label} durationMs=${durationMs}`];
  const { stage = 'capability', exitCode = -1, stderrTail = '', command = '', hint } = failure ?? {};
  return [
    probe,
    ...(hint ? [`[encoder-hw-probe] ${hint}`] : []),
    `[ffmpeg:hw-verify] encoder=${encoder} FAIL stage=${stage} capabilityOk=${stage !== 'capability'} ` +
      `exitCode=${exitCode} durationMs=${durationMs} reason="${reason}" stderr="${stderrTail}" cmd="${command}"`,
  ];
};
