import type { ChildProcess } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import type { FfmpegProgress } from '../../../bridge/broadcast/ffmpegStream';
import { startChild } from '../../../shell/index';
import { keepCapture } from './capture';
import { createInputs } from './inputs/inputs';
import { openKeyFile } from './keyFile';
import { createLineReader } from './lines';
import { NO_PROGRESS, parseProgress } from './progress';
import { forwardArguments, hasPageSound, type StreamRequest } from './streamArguments';

/** FFmpeg first sends its remaining data, and then closes the connection. */
const ENDS_WITHIN_MS = 4000;
const TERMINATES_WITHIN_MS = 1500;

type Stdio = 'pipe' | 'ignore';
export type Exit = { code: number | null; signal: NodeJS.Signals | null };
type Given = {
  ffmpegPath: string;
  request: StreamRequest;
  args: string[];
  /** A file for a copy of the stream. */
  capturePath: string | undefined;
  now: () => number;
  onLine: (line: string) => void;
  onProgress: (progress: FfmpegProgress) => void;
  onFirstPicture: () => void;
  onEnd: (exit: Exit) => void;
};

const readOutput = (child: ChildProcess, onLine: (line: string) => void) => {
  const lines = createLineReader(onLine);
  child.stderr?.setEncoding('utf8').on('data', lines.read).on('end', lines.end);
};

/** Runs the processes of one stream, with its own inputs. */
export const startRun = (given: Given) => {
  const { ffmpegPath, request, args, capturePath, onLine } = given;
  const { inputMode, output } = request;
  // Children are started through another program, which would turn a missing file into an exit code.
  accessSync(ffmpegPath, constants.X_OK);

  const start = (programArguments: string[], [input, out, sound]: [Stdio, Stdio, Stdio]) => {
    const key = output && openKeyFile(output);
    try {
      const stdio = [input, out, 'pipe' as const, sound, key?.descriptor ?? ('ignore' as const)];
      return startChild(ffmpegPath, programArguments, { stdio, windowsHide: true });
    } finally {
      key?.close();
    }
  };
  const sound = hasPageSound(request) ? 'pipe' : 'ignore';
  const encoder = start(args, [inputMode ? 'pipe' : 'ignore', capturePath ? 'pipe' : 'ignore', sound]);
  const sender = output && capturePath ? start(forwardArguments(output), ['pipe', 'ignore', 'ignore']) : undefined;
  const children = sender ? [encoder, sender] : [encoder];
  if (sender && capturePath) keepCapture({ from: encoder, to: sender, path: capturePath, tell: onLine });

  let progress = NO_PROGRESS;
  const readLine = (line: string) => {
    const next = parseProgress(line, progress);
    if (next) {
      progress = next;
      given.onProgress(progress);
    } else onLine(line);
  };
  // Progress counts only when it has left the computer.
  readOutput(sender ?? encoder, readLine);
  if (sender) readOutput(encoder, (line) => parseProgress(line, progress) ?? onLine(line));

  const inputs = createInputs({
    request,
    pictures: encoder.stdin,
    now: given.now,
    onFirstPicture: given.onFirstPicture,
    sound: encoder.stdio[3] as typeof encoder.stdin,
  });
  if (!inputMode) given.onFirstPicture();

  const signalAll = (signal: NodeJS.Signals) => {
    for (const child of children) child.kill(signal);
  };
  const timers: NodeJS.Timeout[] = [];
  const after = (ms: number, act: () => void) => timers.push(setTimeout(act, ms));

  let firstExit: Exit | undefined;
  const closed = children.map(
    (child) =>
      new Promise<void>((resolve) => {
        child.on('error', (failure) => onLine(`[ffmpeg:error] ${failure.message}`));
        child.on('close', (code, signal) => {
          firstExit ??= { code, signal };
          // Neither process is of use without the other.
          stop();
          resolve();
        });
      }),
  );
  const ended = Promise.all(closed).then(() => {
    for (const timer of timers) clearTimeout(timer);
    given.onEnd(firstExit ?? { code: null, signal: null });
  });

  const stop = () => {
    if (timers.length > 0) return ended;
    inputs.end();
    // A picture that FFmpeg generates itself has no end.
    if (!inputMode) encoder.kill('SIGTERM');
    after(ENDS_WITHIN_MS, () => signalAll('SIGTERM'));
    after(ENDS_WITHIN_MS + TERMINATES_WITHIN_MS, () => signalAll('SIGKILL'));
    return ended;
  };

  return {
    inputs,
    stop,
    /** Also for an FFmpeg that is waiting for a server. It would not notice that its inputs have ended. */
    terminate: () => {
      stop();
      signalAll('SIGTERM');
      return ended;
    },
  };
};
