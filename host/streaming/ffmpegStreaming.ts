/*
 * Runs one FFmpeg stream at a time for the main window, and keeps it in step with the start lock
 * and the session at the service. A start takes the lock, lets go of the earlier start, creates a
 * session if there are destinations, and then sends. The current wish is shared by all of this:
 * whoever has waited compares it with its own to learn whether a stop or a newer start came in
 * between. A failed stream keeps its session, so that a placeholder can still be sent to the same
 * address.
 */
import type { StreamStartConfig, StreamStartResult } from '../../bridge/broadcast/ffmpegStream';
import type { Encoders } from '../ffmpeg/encoders/encoders';
import { SOFTWARE_ENCODER } from '../ffmpeg/stream/encoderArguments';
import { createFfmpegStream } from '../ffmpeg/stream/ffmpegStream';
import type { StreamOrder } from '../ffmpeg/stream/prepare';
import type { HostLog } from '../hostLog/hostLog';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';
import { registerFfmpegHandlers } from './ffmpegHandlers';
import { createFrameClock } from './frameClock';
import { watchPageHeartbeat } from './pageHeartbeat';
import { createRefusals } from './refusals';
import { PUBLISHING_NOT_STARTED } from './sessionAnswers';
import type { SessionManager } from './sessionManager';
import { enabledDestinations, streamKeysOf } from './sessionRequests';
import type { StartLock } from './startLock';
import type { StreamShutdown } from './streamShutdown';

const STOPPED = { ok: false as const, message: 'The stream was stopped.' };

type Session = Awaited<ReturnType<SessionManager['createSession']>>;
/** The latest start, until it is stopped. Its stream may have failed or ended. */
type Wish = { start: Extract<ReturnType<StartLock['acquireStart']>, { ok: true }>; session?: Session };

/** The parts that are shared with the usual broadcast. */
export type FfmpegParts = {
  sessionManager: SessionManager;
  lock: StartLock;
  shutdown: StreamShutdown;
  tokenFromPayload: (payload: unknown) => string;
  onPageSilent: () => void;
};
type Given = Pick<Shared, 'bridge' | 'findMediaTools' | 'profileFolder' | 'env' | 'tellPage'> &
  FfmpegParts & {
    mainWindow: Pick<MainWindow, 'isPage' | 'push'>;
    encoders: Pick<Encoders, 'choose' | 'status'>;
    log: Pick<HostLog, 'info' | 'error'>;
  };

/** An alternative to the usual broadcast: the page passes picture and sound to the host, and FFmpeg sends them. */
export const createFfmpegStreaming = (given: Given) => {
  const { bridge, mainWindow, sessionManager, lock, shutdown } = given;
  const refuse = createRefusals(given.log);
  // Compared by identity after a wait, so each start or approval needs a new object.
  let wish: Wish | undefined;
  /** Replaces a picture that does not arrive, if the operator agrees. */
  let placeholder: StreamOrder | undefined;

  const stream = createFfmpegStream({
    ...given,
    chooseEncoder: given.encoders.choose,
    onState: (state) => mainWindow.push(bridge.eventChannel('stream', 'onState'), state),
    onMetrics: (metrics) => mainWindow.push(bridge.eventChannel('stream', 'onMetrics'), metrics),
    // The broadcast stays open at the service, because a placeholder may still be sent to it.
    onLost: () => wish?.start.release(),
  });
  const frameClock = createFrameClock((tick) => mainWindow.push(bridge.eventChannel('stream', 'onFrameClock'), tick));
  const heartbeat = watchPageHeartbeat({ isNeeded: stream.isRunning, onLost: given.onPageSilent });
  bridge.receive('app', 'heartbeat', (_request, sender) => {
    if (mainWindow.isPage(sender)) heartbeat.beat();
  });

  /** Ends everything that belongs to an earlier start. */
  const letGo = () => {
    // This may be the second release of the same start, after a failure. It may also come when a
    // newer start already holds the lock, so it relies on a release that affects only its own
    // start.
    wish?.start.release();
    if (wish?.session) shutdown.endKept(wish.session.streamId);
    wish = undefined;
    placeholder = undefined;
  };
  const stop = () => {
    // Comes before the wait for FFmpeg, so that a start still in progress finds its wish gone.
    letGo();
    frameClock.stop();
    return stream.stop();
  };

  const send = async (order: StreamOrder, own: Wish): Promise<StreamStartResult> => {
    const { streamId = '', shortUserToken = '' } = own.session ?? order.config;
    const answer = await stream.start(order);
    // The lock may belong to a newer start by now, so it must not be touched here.
    if (wish !== own) return STOPPED;
    if (!answer.ok) {
      // Frees the lock for another try, but leaves the wish and its session for a placeholder.
      own.start.release();
      return answer;
    }
    own.start.markActive(streamId || 'desktop');
    return { ...answer, streamId, shortUserToken, mediaSession: own.session?.raw ?? null };
  };

  const start = async (config: StreamStartConfig): Promise<StreamStartResult> => {
    if (shutdown.isQuitting()) return { ok: false, message: 'Studio is closing.' };
    const held = lock.acquireStart();
    // A refused start returns before `letGo`, and so leaves the running stream alone.
    if (!held.ok) return held;
    letGo();
    const own: Wish = { start: held };
    wish = own;
    const streamKeys = streamKeysOf(config);
    try {
      // Without destinations there is no session and no placeholder. The `await` is needed here
      // and below, because otherwise a rejection would bypass the catch.
      if (enabledDestinations(config).length === 0) return await send({ config }, own);
      const token = given.tokenFromPayload(config);
      const session = await shutdown.keep(
        sessionManager.createSession({ ...config, token, userToken: token }),
        () => streamKeys,
      );
      if (wish !== own) {
        // The stop could not end this session, because the wish did not hold it yet.
        shutdown.endKept(session.streamId);
        return STOPPED;
      }
      own.session = session;
      const { outputUrl } = session;
      // Set before sending, so that it is there both while the stream waits for a picture and
      // after a failed attempt.
      placeholder = { config: { ...config, inputMode: '' }, outputUrl, isPlaceholder: true };
      return await send({ config, outputUrl }, own);
    } catch (failure) {
      held.release();
      return refuse('start', failure, PUBLISHING_NOT_STARTED, streamKeys);
    }
  };

  const approvePlaceholder = async (): Promise<StreamStartResult> => {
    const order = placeholder;
    // Taken before anything else, so that one approval starts at most one placeholder.
    placeholder = undefined;
    if (!order || !wish)
      return { ok: false, code: 'NO_PLACEHOLDER_PENDING', message: 'No placeholder is awaiting approval.' };
    // The stream that waits for its picture may still hold the lock, which would refuse the
    // placeholder.
    wish.start.release();
    const held = lock.acquireStart();
    if (!held.ok) return held;
    // The copy keeps the session, so a later stop still ends it, while a pending send of the old
    // wish answers that it was stopped.
    wish = { ...wish, start: held };
    return send(order, wish);
  };

  // Names the software encoder as long as the stream has not reported a selected one.
  bridge.answer('hardware', 'status', () => ({
    ...given.encoders.status(),
    selectedEncoder: stream.status().diagnostics.selectedEncoder || SOFTWARE_ENCODER,
  }));
  registerFfmpegHandlers({ bridge, isOwnPage: mainWindow.isPage, stream, frameClock, start, approvePlaceholder });
  return { stop, stopFrameClock: frameClock.stop };
};
export type FfmpegStreaming = ReturnType<typeof createFfmpegStreaming>;
