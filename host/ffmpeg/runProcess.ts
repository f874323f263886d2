import { accessSync, constants } from 'node:fs';
import { setPriority } from 'node:os';
import { startChild } from '../../shell/index';

const MAX_PROCESS_OUTPUT_BYTES = 128 * 1024;
/** A third of an ordinary program's share: on a busy computer a check still ends within its time. */
const NICENESS = 5;

/** `code` is null when a signal has ended the program. Of a long output only the end is kept. */
type ProcessResult = { code: number | null; signal: NodeJS.Signals | null; stdout: string; stderr: string };

type Limits = { timeoutMs: number /** Kills the program, and starts no further one. */; stop?: AbortSignal };

/** Work on a file can wait, a broadcast beside it cannot. A child would inherit the host's raised priority. */
const giveWay = (processId: number | undefined) => {
  try {
    if (processId) setPriority(processId, NICENESS);
  } catch {
    // It has ended already, or runs lower than that.
  }
};

/** Runs a program to its end. Fails when it cannot be started or takes too long, not for its exit code. */
export const runProcess = (program: string, given: string[], { timeoutMs, stop }: Limits): Promise<ProcessResult> =>
  new Promise((resolve, reject) => {
    stop?.throwIfAborted();
    // The shell starts children through another program, which would turn a missing one into an exit code.
    accessSync(program, constants.X_OK);
    const child = startChild(program, given, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
    giveWay(child.pid);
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

/** Why a program has failed, in its own words if it has any. */
export const failureDetail = ({ stderr, code, signal }: ProcessResult): string =>
  stderr.trim() || (signal ? `ended by ${signal}` : `exit ${code}`);
