/*
 * Runs one FFmpeg process and turns what it reports into states, metrics, log lines and two
 * promises. `started` resolves when FFmpeg waits for pictures or has its first output, `ended`
 * when the process is over. The run reports pictures to the start-up watch, and the watch
 * terminates the run when nothing was encoded. A process that ends too early leaves `started`
 * pending, so a caller has to watch `ended` too.
 */
import type { FfmpegMetrics, StartedStream, StreamStateEvent } from '../../../bridge/broadcast/ffmpegStream';
import { maskSensitiveLogLine } from '../../../bridge/masking';
import { createDeferred } from '../../../shell/index';
import { type Diagnostics, firstPictureLines } from './diagnostics';
import type { PreparedStream } from './prepare';
import { createProgressLog, createTimeNotice, hasOutput, NO_PROGRESS } from './progress';
import { type Exit, startRun } from './run';
import { startLines } from './startLines';
import { watchStartUp } from './startUp';

/** FFmpeg gives the reason for its end in the last lines, followed by a dozen with statistics of x264 and AAC. */
const KEPT_LINES = 30;
/** While FFmpeg waits for the network, it writes nothing. That is when these figures matter most. */
const REPORT_EVERY_MS = 1000;
const NOTHING_LEFT = 'FFmpeg did not encode a video frame during startup.';

/** `failure`: why the host ended it. */
export type AttemptEnd = Exit & { lastLines: readonly string[]; hasSentPicture: boolean; failure?: string };

type Given = {
  prepared: PreparedStream;
  ffmpegPath: string;
  diagnostics: Diagnostics;
  tellPage: (line: string) => void;
  onState: (state: StreamStateEvent) => void;
  onMetrics: (metrics: FfmpegMetrics) => void;
  now: () => number;
};

/** Runs FFmpeg once, and reports its progress. The caller decides what happens after its end. */
export const beginAttempt = ({ prepared, ffmpegPath, diagnostics, tellPage, onState, onMetrics, now }: Given) => {
  const { address, capturePath, request, mode, args, appliedAvSyncCorrectionMs } = prepared;
  const startedAt = Date.now();
  const lastLines: string[] = [];
  let hasSentPicture = false;
  let last = NO_PROGRESS;
  let failure: string | undefined;
  // Also applied to `lastLines`, because they leave with `ended` and can become part of a message.
  const hide = (line: string) => maskSensitiveLogLine(line, [request.output?.streamKey]);
  const tell = (line: string) => tellPage(hide(line));

  for (const line of startLines(prepared, ffmpegPath)) tell(line);
  onState({ phase: 'starting', running: false, mode, outputUrl: hide(address), appliedAvSyncCorrectionMs });

  const started = createDeferred<StartedStream>();
  const ended = createDeferred<AttemptEnd>();
  // This can be called twice, first while waiting and again at the first output. A promise settles
  // once, so the first answer stays.
  const succeed = (message: string, more: { previewPipe?: true } = {}) =>
    started.resolve({ ok: true, message, mode, outputUrl: address, startedAt, ...more });

  const startUp = watchStartUp({
    inputMode: request.inputMode || undefined,
    // The caller has to send the first picture itself, so it gets its answer before there is any
    // output.
    onWaiting: () => {
      onState({ phase: 'waiting-for-preview', running: true, mode, startedAt });
      succeed('FFmpeg is waiting for ordered Preview frames.', { previewPipe: true });
    },
    // `failure` is set before the run is terminated, so that `onEnd` can pass it on. `run` is
    // declared further down, so this must not be called before `startRun` has returned.
    onNothingLeft: () => {
      failure = NOTHING_LEFT;
      tell('[ffmpeg:startup] no encoded video frames were produced; stopping stale FFmpeg process.');
      run.terminate();
    },
  });
  const logProgress = createProgressLog(tell, now);
  const isCorrectedTime = createTimeNotice(tell, now);

  const run = startRun({
    ffmpegPath,
    request,
    args,
    capturePath,
    now,
    onLine: (line) => {
      // Such a notice must not take one of the 30 places, where a new line pushes out the oldest.
      if (isCorrectedTime(line)) return;
      lastLines.push(hide(line));
      if (lastLines.length > KEPT_LINES) lastLines.shift();
      tell(line);
    },
    onFirstPicture: () => {
      diagnostics.reached('timeToFirstInputMs');
      startUp.pictureCame();
    },
    onProgress: (progress) => {
      last = progress;
      logProgress(progress);
      // Lets only the first progress with output through, so the steps below happen once in an
      // attempt.
      if (hasSentPicture || !hasOutput(progress)) return;
      hasSentPicture = true;
      startUp.end();
      // The time and the active encoder are recorded before `read`, or the lines below would lack
      // them.
      diagnostics.reached('timeToFirstEncodedFrameMs');
      diagnostics.firstPicture(lastLines);
      for (const line of firstPictureLines(diagnostics.read())) tell(line);
      onState({ phase: 'streaming', running: true, mode, startedAt });
      succeed(`FFmpeg started in ${mode} mode.`);
    },
    onEnd: (exit) => {
      startUp.end();
      clearInterval(reporting);
      tell(`[ffmpeg] stopped code=${exit.code} signal=${exit.signal ?? 'none'}`);
      ended.resolve({ ...exit, lastLines, hasSentPicture, failure });
    },
  });
  // Repeats the last known progress with fresh figures from the inputs, so reports continue while
  // FFmpeg is silent.
  const report = () => onMetrics({ ...last, ...run.inputs.delivered(), updatedAt: Date.now() });
  const reporting = setInterval(report, REPORT_EVERY_MS);
  return {
    inputs: run.inputs,
    // Before the first encoded picture, the run is terminated, just as when the start-up fails.
    stop: () => (hasSentPicture ? run.stop() : run.terminate()),
    startedAt,
    started: started.promise,
    ended: ended.promise,
  };
};
export type Attempt = ReturnType<typeof beginAttempt>;
