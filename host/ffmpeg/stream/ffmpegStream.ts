/*
 * Runs at most one FFmpeg process and reports its life through the callbacks in `given`. A start
 * first stops whatever runs, waits for that end, and then launches an attempt, whose end comes
 * back through `onEnd` even long after the start was answered. `onEnd` either begins again with
 * the software encoder or reports the final state. The shared `wish` counter ties these waits
 * together: an attempt carries the value it began with, and a different value means that its work
 * is no longer wanted.
 */
import type {
  FfmpegMetrics,
  FfmpegStatus,
  StartedStream,
  StreamStartConfig,
  StreamStateEvent,
} from '../../../bridge/broadcast/ffmpegStream';
import { messageOf } from '../../../bridge/reading';
import type { HostLog } from '../../hostLog/hostLog';
import type { MediaTools } from '../search';
import { type Attempt, type AttemptEnd, beginAttempt } from './attempt';
import { createDiagnostics } from './diagnostics';
import { SOFTWARE_ENCODER } from './encoderArguments';
import { classifyEnding, reasonFor, sentenceFor } from './ending';
import { type ChosenEncoder, prepareStream, type StreamOrder } from './prepare';
import { NO_PROGRESS } from './progress';

const FELL_BACK = `FFmpeg restarted with ${SOFTWARE_ENCODER} because hardware encoder failed.`;
const NO_METRICS: FfmpegMetrics = { ...NO_PROGRESS, updatedAt: 0 };
const STOPPED = { ok: false as const, message: 'The stream was stopped.' };

type Answer = StartedStream | { ok: false; message: string };

type Given = {
  findMediaTools: () => MediaTools | undefined;
  /** Has no effect on a picture that the page has already encoded. That is copied. */
  chooseEncoder: (config: StreamStartConfig) => ChosenEncoder;
  profileFolder: string;
  env: NodeJS.ProcessEnv;
  log: Pick<HostLog, 'info' | 'error'>;
  tellPage: (line: string) => void;
  onState: (state: StreamStateEvent) => void;
  onMetrics: (metrics: FfmpegMetrics) => void;
  /** The stream has ended, and nobody asked for that. */
  onLost: () => void;
  now?: () => number;
};

/** Sends at most one stream with FFmpeg from this computer. */
export const createFfmpegStream = ({ now = () => performance.now(), ...given }: Given) => {
  const { log, onState } = given;
  const diagnostics = createDiagnostics(now);
  let metrics = NO_METRICS;
  let current: Attempt | undefined;
  let stopping: Promise<unknown> = Promise.resolve();
  /** Rises with each start and stop. After a wait, a changed value means that the operator has decided otherwise. */
  let wish = 0;

  const onMetrics = (next: FfmpegMetrics) => {
    metrics = next;
    given.onMetrics(next);
  };

  const onEnd = async (order: StreamOrder, end: AttemptEnd, encoder: string, ownWish: number): Promise<Answer> => {
    const { code, signal } = end;
    // `start` and `stop` both raise `wish`, so an unchanged value means that FFmpeg ended by
    // itself.
    const isWanted = wish !== ownWish;
    const ending = { ...end, encoder, isWanted };
    const kind = classifyEnding(ending);
    onMetrics({ ...NO_METRICS, updatedAt: Date.now() });
    // After a wanted end, `stop` has already cleared `current`, and a newer attempt may have taken
    // its place, which must not be erased.
    if (!isWanted) current = undefined;
    if (!end.hasSentPicture) diagnostics.failed(reasonFor(ending));
    if (kind === 'encoder-init-failure') {
      diagnostics.fellBack();
      given.tellPage(`[ffmpeg:recover] ${encoder} failed. Restarting with ${SOFTWARE_ENCODER} fallback.`);
      onState({ phase: 'recovering', running: false, code, signal });
      // Copies instead of changing the order. A missing `quality` spreads to nothing, so the
      // encoder is then its only field.
      const quality = { ...order.config.quality, encoder: SOFTWARE_ENCODER };
      const next = { ...order, config: { ...order.config, quality } };
      // Keeps the same `ownWish`, so a stop during the restart still cancels it.
      const answer = await begin(next, { encoder: SOFTWARE_ENCODER }, ownWish);
      return answer.ok ? { ...answer, message: FELL_BACK } : answer;
    }
    const message = end.failure ?? sentenceFor(ending);
    if (kind === 'user-stop' || kind === 'clean-stop') {
      log.info('stream', 'stream stopped');
      onState({ phase: 'stopped', running: false, code, signal, error: '' });
    } else {
      log.error('ffmpeg', `FFmpeg exited abnormally code=${code} signal=${signal ?? 'none'}`);
      onState({ phase: 'failed', running: false, code, signal, error: message });
    }
    if (!isWanted) given.onLost();
    return { ok: false, message };
  };

  const launch = (order: StreamOrder, chosen: ChosenEncoder, ownWish: number): Promise<Answer> => {
    const prepared = prepareStream({ ...given, order, chosen });
    const ffmpegPath = given.findMediaTools()?.ffmpegPath;
    if (!ffmpegPath) throw new Error('FFmpeg was not found on this computer.');
    const { encoder } = prepared.request;
    diagnostics.begin(order.config.quality?.encoder || SOFTWARE_ENCODER, encoder);
    // The local `onMetrics` has to come after the spread, because it replaces the one in `given`.
    // Otherwise `status` would not learn of new metrics.
    const attempt = beginAttempt({ ...given, prepared, ffmpegPath, diagnostics, onMetrics, now });
    diagnostics.reached('spawnDurationMs');
    log.info('stream', `stream started - encoder=${encoder}`);
    current = attempt;
    // The start is answered by whichever comes first: the attempt has started, or it has ended and
    // `onEnd` has finished, including a restart. `onEnd` runs even when `started` has won; only
    // its answer is then ignored.
    return Promise.race([attempt.started, attempt.ended.then((end) => onEnd(order, end, encoder, ownWish))]);
  };

  const begin = async (order: StreamOrder, chosen: ChosenEncoder, ownWish: number): Promise<Answer> => {
    await stopping;
    // With two quick starts, the first waits with 1, the second raises `wish` to 2, and the first
    // then returns here without launching anything.
    if (wish !== ownWish) return STOPPED;
    try {
      // Without `await`, a rejected launch would bypass the `catch`.
      return await launch(order, chosen, ownWish);
    } catch (reason) {
      const error = messageOf(reason, 'Failed to start FFmpeg.');
      given.tellPage(`[ffmpeg:error] ${error}`);
      onState({ phase: 'error', running: false, error });
      return { ok: false, message: error };
    }
  };

  const stop = async () => {
    wish += 1;
    const message = current ? 'FFmpeg stopped gracefully.' : 'No active FFmpeg process.';
    // A second stop finds no `current` and waits for the promise of the first.
    if (current) stopping = current.stop();
    current = undefined;
    await stopping;
    return { ok: true as const, message };
  };

  return {
    start: (order: StreamOrder): Promise<Answer> => {
      // Not awaited: before its first `await`, `stop` has already raised `wish` and replaced
      // `stopping`, and `begin` on the next line relies on both.
      stop();
      return begin(order, given.chooseEncoder(order.config), wish);
    },
    stop,
    isRunning: () => current !== undefined,
    /** Accepts the page's picture and sound; `undefined` while no FFmpeg is running. */
    inputs: () => current?.inputs,
    status: (): FfmpegStatus => ({
      running: current !== undefined,
      startedAt: current?.startedAt ?? null,
      metrics,
      diagnostics: diagnostics.read(),
    }),
  };
};
export type FfmpegStream = ReturnType<typeof createFfmpegStream>;
