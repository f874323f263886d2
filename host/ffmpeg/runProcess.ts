import type { ChildProcess } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { setPriority } from 'node:os';
import { startChild } from '../../shell/index';
import { pause } from '../pause';

const MAX_PROCESS_OUTPUT_BYTES = 128 * 1024;
/** About a third of a normal program's processor time. Even on a busy computer, a check still finishes in time. */
const NICENESS = 5;

/** `code` is null when a signal ended the program. Only the last part of a long output is kept. */
type ProcessResult = { code: number | null; signal: NodeJS.Signals | null; stdout: string; stderr: string };

type Limits = {
  timeoutMs: number;
  /** Kills the program. No other one is started with this signal. */
  stop?: AbortSignal;
  /** A large file that the program writes. The program waits for its disk. */
  output?: string;
};

const WRITES_FOR_MS = 100;

/**
 * Pauses the program until the disk has what it has written so far. Otherwise gigabytes would wait for a slow disk, and a
 * recording on the same disk would wait behind them.
 */
const waitForDisk = async (child: ChildProcess, output: string) => {
  const isRunning = () => child.exitCode === null && child.signalCode === null;
  for (await pause(WRITES_FOR_MS, undefined); isRunning(); await pause(WRITES_FOR_MS, undefined)) {
    const file = await open(output).catch(() => undefined);
    if (!file) continue;
    child.kill('SIGSTOP');
    // A failure of the disk also reaches the program.
    await file.datasync().catch(() => {});
    child.kill('SIGCONT');
    await file.close();
  }
};

/** Work on a file can wait, a broadcast cannot. Without this, the child would inherit the host's raised priority. */
const lowerPriority = (processId: number | undefined) => {
  try {
    if (processId) setPriority(processId, NICENESS);
  } catch {
    // The program has already ended, or has a lower priority.
  }
};

/** Runs a program to its end. Rejects when it cannot be started or takes too long, but not because of its exit code. */
export const runProcess = (
  program: string,
  given: string[],
  { timeoutMs, stop, output: written }: Limits,
): Promise<ProcessResult> =>
  new Promise((resolve, reject) => {
    stop?.throwIfAborted();
    // Children are started through another program, which would turn a missing file into an exit code.
    accessSync(program, constants.X_OK);
    const child = startChild(program, given, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
    lowerPriority(child.pid);
    if (written) void waitForDisk(child, written);
    const output = { stdout: '', stderr: '' };
    for (const name of ['stdout', 'stderr'] as const)
      child[name]?.setEncoding('utf8').on('data', (text: string) => {
        output[name] = (output[name] + text).slice(-MAX_PROCESS_OUTPUT_BYTES);
      });

    const kill = () => child.kill('SIGKILL');
    const timer = setTimeout(() => {
      kill();
      reject(new Error(`Media finalization timed out after ${timeoutMs} ms.`));
    }, timeoutMs).unref();
    stop?.addEventListener('abort', kill);
    child.on('error', reject);
    child.on('close', (code, signal) => {
      clearTimeout(timer);
      stop?.removeEventListener('abort', kill);
      resolve({ code, signal, ...output });
    });
  });

/** Why a program has failed: its own error output, if there is any. */
export const failureDetail = ({ stderr, code, signal }: ProcessResult): string =>
  stderr.trim() || (signal ? `ended by ${signal}` : `exit ${code}`);
