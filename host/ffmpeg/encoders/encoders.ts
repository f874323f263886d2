import { join } from 'node:path';
import type { StreamStartConfig } from '../../../bridge/broadcast/ffmpegStream';
import type { EncoderPreparation, HardwareStatus } from '../../../bridge/devices/hardware';
import { messageOf } from '../../../bridge/reading';
import { createDeferred } from '../../../shell/index';
import type { Shared } from '../../shared';
import { HARDWARE_ENCODERS, SOFTWARE_ENCODER } from '../stream/encoderArguments';
import type { ChosenEncoder } from '../stream/prepare';
import { parseResolution } from '../stream/streamArguments';
import { compareWithSoftware } from './acceptance';
import { createKeptVerdicts, readCards } from './keptVerdicts';
import { PIXEL_VARIANTS } from './testArguments';
import { linesOf, testEncoder } from './testEncoder';
import { createTestRuns, type RunTest } from './testRun';
import { candidatesLine, passedOf, type Selection, type Verdict } from './verdicts';

/** Shorter tests do not need a screen of their own. */
const WORTH_TELLING_MS = 1000;
const LONGEST_PREPARATION_MS = 10_000;
/** FFmpeg may not answer in time while a disk is waking up. */
const MOST_ATTEMPTS = 3;

type Given = Pick<Shared, 'findMediaTools' | 'profileFolder' | 'env'> & {
  isBusy: () => boolean;
  tell: (line: string) => void;
  /** The page is waiting, and the tests take long. */
  onPreparing: () => void;
  runsOf?: (ffmpegPath: string, stop: AbortSignal) => RunTest;
};

const forcedBy = ({ VARNELO_FORCE_ENCODER = '' }: NodeJS.ProcessEnv): string | undefined =>
  [SOFTWARE_ENCODER, ...HARDWARE_ENCODERS].find((encoder) => encoder === VARNELO_FORCE_ENCODER.trim());

/** The encoders in FFmpeg's list, the preferred one first. The computer may not have all of them. */
export const listedEncoders = (listing: string): string[] =>
  [...HARDWARE_ENCODERS].filter((encoder) => new RegExp(`\\b${encoder}\\b`, 'i').test(listing));

/** Finds out which encoders this computer really has. They are tested once for each FFmpeg and each graphics card. */
export const createEncoders = ({ runsOf = createTestRuns, ...given }: Given) => {
  const { env, tell, isBusy } = given;
  const film = join(given.profileFolder, 'hw-mjpeg-fixture.mjpeg');
  const kept = createKeptVerdicts(join(given.profileFolder, 'hwEncoderCache.json'));
  const forced = forcedBy(env);
  const verdicts = new Map<string, Verdict>();
  const takesLong = createDeferred();
  const allKnown = createDeferred();
  /** Every encoder has a verdict, possibly from an earlier launch. */
  let isComplete = forced !== undefined;
  let isGivenUp = false;
  let failures = 0;
  let running: { stop: AbortController; done: Promise<void> } | undefined;
  let preparation: Promise<EncoderPreparation> | undefined;
  if (forced && forced !== SOFTWARE_ENCODER)
    verdicts.set(forced, { variant: PIXEL_VARIANTS[forced]?.[0], isCapable: true, source: 'override' });

  const hasPassed = (encoder: string) => verdicts.get(encoder)?.variant !== undefined;
  const best = (): Selection => {
    const [first] = passedOf(verdicts);
    if (first) return first;
    if (forced) return { encoder: SOFTWARE_ENCODER, source: 'override', reason: `forced ${SOFTWARE_ENCODER}` };
    const reason = isComplete ? 'no verified hardware encoder' : 'not yet verified';
    return { encoder: SOFTWARE_ENCODER, source: 'fallback', reason };
  };

  const list = async (run: RunTest) => {
    const beganAt = performance.now();
    const { exitCode, error, stderr, stdout = '' } = await run(['-encoders']);
    if (exitCode !== 0) throw new Error(`FFmpeg does not list its encoders: ${error ?? `exit ${exitCode}`}`);
    const listed = listedEncoders(stdout);
    const [, version = 'unknown'] = /ffmpeg version (\S+)/i.exec(stderr) ?? [];
    const has = (encoder: string) => listed.includes(encoder);
    tell(
      `[ffmpeg:encoder] (warm) available nvenc=${has('h264_nvenc')} qsv=${has('h264_qsv')} amf=${has('h264_amf')} ` +
        `x264=${/\blibx264\b/i.test(stdout)}; preferred=${listed[0] ?? SOFTWARE_ENCODER}; ` +
        `detectionMs=${Math.round(performance.now() - beganAt)}`,
    );
    return { listed, version };
  };

  const testAll = async (ffmpegPath: string, stop: AbortSignal) => {
    const run = runsOf(ffmpegPath, stop);
    const { listed, version } = await list(run);
    // Two builds of the same version may support different drivers.
    const identity = { ffmpegVersion: `${version} ${ffmpegPath}`, ...readCards() };
    const test = async (encoder: string, isNew: boolean) => {
      const report = await testEncoder(encoder, film, run);
      for (const line of linesOf(report)) tell(line);
      const { variant, failure } = report;
      verdicts.set(encoder, { variant, isCapable: failure?.stage !== 'capability', source: 'verified' });
      if (!variant && !isNew) return;
      try {
        kept.keep(encoder, identity, report);
      } catch (failure) {
        tell(`[ffmpeg:encoder] the verdict on ${encoder} could not be kept: ${messageOf(failure)}`);
      }
    };

    for (const encoder of listed.filter((name) => !verdicts.has(name))) {
      const known = kept.read(encoder, identity);
      if (known)
        verdicts.set(encoder, { variant: known.passed, isCapable: known.passed !== undefined, source: 'cache' });
    }
    const failedBefore = listed.filter((encoder) => verdicts.get(encoder)?.source === 'cache' && !hasPassed(encoder));
    const timer = setTimeout(takesLong.resolve, WORTH_TELLING_MS);
    try {
      for (const encoder of listed.filter((name) => !verdicts.has(name))) await test(encoder, true);
    } finally {
      clearTimeout(timer);
    }
    isComplete = true;
    allKnown.resolve();
    for (const encoder of failedBefore) await test(encoder, false);
    const { encoder, pixel, reason, source } = best();
    tell(`[ffmpeg:encoder] hardware warm complete: ${encoder} (${reason}; source=${source}).`);
    if (pixel && env.VARNELO_HW_ACCEPTANCE) tell(await compareWithSoftware(run, film, encoder, pixel));
  };

  /** Never runs during a show, because a test can use whole processor cores. */
  const start = () => {
    if (isComplete || isGivenUp || running || isBusy()) return;
    const ffmpegPath = given.findMediaTools()?.ffmpegPath;
    if (!ffmpegPath) return;
    const stop = new AbortController();
    const done = testAll(ffmpegPath, stop.signal)
      .catch((failure) => {
        const reason = stop.signal.aborted ? 'they were stopped' : messageOf(failure);
        tell(`[ffmpeg:encoder] the tests of the encoders are not complete: ${reason}`);
        if (stop.signal.aborted) return;
        failures += 1;
        if (failures === MOST_ATTEMPTS) isGivenUp = true;
      })
      .finally(() => {
        running = undefined;
        start();
      });
    running = { stop, done };
  };

  /** The next start continues where this one stopped. */
  const giveUp = () => {
    isGivenUp = true;
    running?.stop.abort();
  };

  const prepare = async (): Promise<EncoderPreparation> => {
    const beganAt = performance.now();
    let isOver = false;
    let required = false;
    void takesLong.promise.then(() => {
      if (isOver || isComplete || !running) return;
      required = true;
      given.onPreparing();
    });
    start();
    const limit = createDeferred<boolean>();
    const timer = setTimeout(() => {
      limit.resolve(true);
      giveUp();
    }, LONGEST_PREPARATION_MS);
    const done = Promise.resolve(running?.done);
    void done.then(() => clearTimeout(timer));
    // Encoders that failed before are tested again, but nobody waits for that.
    const known = Promise.race([done, allKnown.promise]).then(() => false);
    const timedOut = await Promise.race([limit.promise, known]);
    isOver = true;
    const { encoder, reason, source: origin } = best();
    const hardware = encoder !== SOFTWARE_ENCODER;
    const source = timedOut ? 'timeout' : origin;
    const durationMs = Math.round(performance.now() - beganAt);
    const failureReason = timedOut ? `timeout after ${LONGEST_PREPARATION_MS}ms` : reason;
    tell(
      `[ffmpeg:hw-prep] totalMs=${durationMs} selected=${encoder} source=${source} ` +
        `required=${required} timedOut=${timedOut} candidates=${candidatesLine(verdicts)} ` +
        `failureReason=${hardware && !timedOut ? 'none' : failureReason}`,
    );
    return { ok: true, encoder, hardware, required, timedOut, durationMs, source };
  };

  return {
    start,
    /** For a page that is about to open the Studio. Every call during a launch gets the same answer. */
    prepare: () => {
      preparation ??= prepare();
      return preparation;
    },
    /** Call it when the Studio has begun or ended its work. Interrupted tests are then repeated. */
    followWork: () => {
      if (isBusy()) running?.stop.abort();
      else start();
    },
    status: (): Omit<HardwareStatus, 'selectedEncoder'> => ({
      ready: isComplete,
      verifiedEncoders: [SOFTWARE_ENCODER, ...passedOf(verdicts).map(({ encoder }) => encoder)],
    }),
    /**
     * Takes the configured encoder if it works, otherwise the best one. The default setting is x264, which a working
     * hardware encoder therefore replaces.
     */
    choose: ({ inputMode, quality = {} }: StreamStartConfig): ChosenEncoder => {
      const { width, height } = parseResolution(quality);
      const isCaptured = inputMode === 'preview-mjpeg';
      if (isCaptured && Math.min(width, height) < 1080) return { encoder: SOFTWARE_ENCODER };
      const asked = passedOf(verdicts).find(({ encoder }) => encoder === quality.encoder);
      const { source, reason, ...chosen } = asked ?? best();
      if (isCaptured) tell(`[ffmpeg:encoder] 1080p MJPEG selection: ${chosen.encoder} (${reason}; source=${source}).`);
      return chosen;
    },
  };
};
export type Encoders = ReturnType<typeof createEncoders>;
