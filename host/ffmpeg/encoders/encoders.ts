import { join } from 'node:path';
import type { StreamStartConfig } from '../../../bridge/ffmpegStream';
import type { EncoderPreparation, HardwareStatus } from '../../../bridge/hardware';
import { messageOf } from '../../../bridge/reading';
import { createDeferred } from '../../../shell/index';
import type { Shared } from '../../shared';
import { HARDWARE_ENCODERS } from '../stream/encoderArguments';
import type { ChosenEncoder } from '../stream/prepare';
import { parseResolution } from '../stream/streamArguments';
import { compareWithSoftware } from './acceptance';
import { createKeptVerdicts, readCards } from './keptVerdicts';
import { PIXEL_VARIANTS, type PixelVariant } from './testArguments';
import { linesOf, testEncoder } from './testEncoder';
import { createTestRuns, type RunTest } from './testRun';

const SOFTWARE = 'libx264';
/** A test that is over sooner is not worth a screen of its own. */
const WORTH_TELLING_MS = 1000;
const LONGEST_PREPARATION_MS = 10_000;

type Given = Pick<Shared, 'findMediaTools' | 'profileFolder' | 'env'> & {
  isBusy: () => boolean;
  tell: (line: string) => void;
  /** Somebody waits, and the tests take their time. */
  onPreparing: () => void;
  runsOf?: (ffmpegPath: string, stop: AbortSignal) => RunTest;
};

const forcedBy = ({ VARNELO_FORCE_ENCODER = '' }: NodeJS.ProcessEnv): string | undefined =>
  [SOFTWARE, ...HARDWARE_ENCODERS].find((encoder) => encoder === VARNELO_FORCE_ENCODER.trim());

/** Those that an FFmpeg was built with, the preferred first. Whether the computer has them is another question. */
export const listedEncoders = (listing: string): string[] =>
  [...HARDWARE_ENCODERS].filter((encoder) => new RegExp(`\\b${encoder}\\b`, 'i').test(listing));

/** Which encoders this computer really has. They are tested once for each FFmpeg and each card. */
export const createEncoders = ({ runsOf = createTestRuns, ...given }: Given) => {
  const { env, tell, isBusy } = given;
  const film = join(given.profileFolder, 'hw-mjpeg-fixture.mjpeg');
  const kept = createKeptVerdicts(join(given.profileFolder, 'hwEncoderCache.json'));
  const forced = forcedBy(env);
  /** By name; without a variant it has failed. */
  const verdicts = new Map<string, PixelVariant | undefined>();
  const takesLong = createDeferred();
  let isComplete = forced !== undefined;
  let isGivenUp = false;
  let running: { stop: AbortController; done: Promise<void> } | undefined;
  let preparation: Promise<EncoderPreparation> | undefined;
  if (forced && forced !== SOFTWARE) verdicts.set(forced, PIXEL_VARIANTS[forced]?.[0]);

  const passed = () =>
    [...HARDWARE_ENCODERS].flatMap((encoder) => {
      const pixel = verdicts.get(encoder);
      return pixel ? [{ encoder, pixel }] : [];
    });

  const testAll = async (ffmpegPath: string, stop: AbortSignal) => {
    const run = runsOf(ffmpegPath, stop);
    const beganAt = performance.now();
    const { stderr, stdout = '' } = await run(['-encoders']);
    const listed = listedEncoders(stdout);
    const [, version = 'unknown'] = /ffmpeg version (\S+)/i.exec(stderr) ?? [];
    const detectionMs = Math.round(performance.now() - beganAt);
    tell(`[ffmpeg:encoder] (warm) available ${listed.join(', ') || 'none'}; detectionMs=${detectionMs}`);
    // Two programs of one version may have been built with different drivers.
    const identity = { ffmpegVersion: `${version} ${ffmpegPath}`, ...readCards() };
    let timer: NodeJS.Timeout | undefined;
    try {
      for (const encoder of listed.filter((name) => !verdicts.has(name))) {
        const known = kept.read(encoder, identity);
        if (known?.passed) {
          verdicts.set(encoder, known.passed);
          continue;
        }
        if (!known) timer ??= setTimeout(takesLong.resolve, WORTH_TELLING_MS);
        const report = await testEncoder(encoder, film, run);
        for (const line of linesOf(report)) tell(line);
        verdicts.set(encoder, report.variant);
        if (report.variant || !known) kept.keep(encoder, identity, report);
      }
    } finally {
      clearTimeout(timer);
    }
    isComplete = true;
    const [best] = passed();
    tell(`[ffmpeg:encoder] hardware warm complete: ${best?.encoder ?? SOFTWARE}`);
    if (best && env.VARNELO_HW_ACCEPTANCE) tell(await compareWithSoftware(run, film, best.encoder, best.pixel));
  };

  /** Never beside a show: an encoder that is tested takes whole cores. */
  const start = () => {
    if (isComplete || isGivenUp || running || isBusy()) return;
    const ffmpegPath = given.findMediaTools()?.ffmpegPath;
    if (!ffmpegPath) return;
    const stop = new AbortController();
    const done = testAll(ffmpegPath, stop.signal)
      .catch((failure) => {
        const reason = stop.signal.aborted ? 'they were stopped' : messageOf(failure);
        tell(`[ffmpeg:encoder] the tests of the encoders are not complete: ${reason}`);
        if (!stop.signal.aborted) isGivenUp = true;
      })
      .finally(() => {
        running = undefined;
        start();
      });
    running = { stop, done };
  };

  const prepare = async (): Promise<EncoderPreparation> => {
    const beganAt = performance.now();
    let isOver = false;
    let required = false;
    void takesLong.promise.then(() => {
      if (isOver || !running) return;
      required = true;
      given.onPreparing();
    });
    start();
    const limit = createDeferred<boolean>();
    const timer = setTimeout(limit.resolve, LONGEST_PREPARATION_MS, true);
    const timedOut = await Promise.race([Promise.resolve(running?.done).then(() => false), limit.promise]);
    isOver = true;
    clearTimeout(timer);
    // The next start goes on where this one has ended.
    if (timedOut) isGivenUp = true;
    if (timedOut) running?.stop.abort();
    const { encoder = SOFTWARE } = passed()[0] ?? {};
    const durationMs = Math.round(performance.now() - beganAt);
    tell(
      `[ffmpeg:hw-prep] totalMs=${durationMs} selected=${encoder} required=${required} timedOut=${timedOut} ` +
        `candidates=${JSON.stringify([...verdicts].map(([name, pixel]) => ({ encoder: name, variant: pixel?.label })))}`,
    );
    return { ok: true, encoder, hardware: encoder !== SOFTWARE, required, timedOut, durationMs };
  };

  return {
    start,
    /** For a page that is about to open the Studio. Every call of a launch gets the same answer. */
    prepare: () => {
      preparation ??= prepare();
      return preparation;
    },
    /** The Studio has begun or ended its work. What was cut short is made up for. */
    followWork: () => {
      if (isBusy()) running?.stop.abort();
      else start();
    },
    status: (): Omit<HardwareStatus, 'selectedEncoder'> => ({
      ready: isComplete,
      verifiedEncoders: [SOFTWARE, ...passed().map(({ encoder }) => encoder)],
    }),
    /** The wanted one if it is there. x264 is what is wanted when nobody has chosen, so a card takes its work over. */
    choose: ({ inputMode, quality = {} }: StreamStartConfig): ChosenEncoder => {
      const { width, height } = parseResolution(quality);
      const isSmall = inputMode === 'preview-mjpeg' && Math.min(width, height) < 1080;
      if (isSmall || forced === SOFTWARE) return { encoder: SOFTWARE };
      const there = passed();
      return there.find(({ encoder }) => encoder === quality.encoder) ?? there[0] ?? { encoder: SOFTWARE };
    },
  };
};
export type Encoders = ReturnType<typeof createEncoders>;
