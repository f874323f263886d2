import { accessSync, constants } from 'node:fs';
import { setPriority } from 'node:os';
import { startChild } from '../../shell/index';

const MAX_PROCESS_OUTPUT_BYTES = 128 * 1024;
/** About a third of a normal program's processor time. Even on a busy computer, a check still finishes in time. */
const NICENESS = 5;

/** `code` is null when a signal ended the program. Only the last part of a long output is kept. */
type ProcessResult = { code: number | null; signal: NodeJS.Signals | null; stdout: string; stderr: string };

type Limits = {
  timeoutMs: number;
  /** Kills the program. No other one is started with this signal. */
  stop?: AbortSignal;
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
export const runProcess = (program: string, given: string[], { timeoutMs, stop }: Limits): Promise<ProcessResult> =>
  new Promise((resolve, reject) => {
    stop?.throwIfAborted();
    // Children are started through another program, which would turn a missing file into an exit code.
    accessSync(program, constants.X_OK);
    const child = startChild(program, given, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
    lowerPriority(child.pid);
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
