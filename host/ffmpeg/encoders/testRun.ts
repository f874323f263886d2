import { messageOf } from '../../../bridge/reading';
import { runProcess } from '../runProcess';

const LONGEST_MS = 6000;
/** An encoder that is only just fast enough falls behind as soon as another program is busy. */
const LEAST_SPEED = 1.1;
const TAIL_LENGTH = 240;

const FAILURE =
  /Cannot load|Error loading|No (?:capable )?device|Cannot init|Init(?:ialize|ializing)? ?Encoder|OpenEncodeSession|Error initializing|not supported|Provided device|Function not implemented|Generic error|Operation not permitted|failed/i;

/** `error`: why there is no exit code from FFmpeg. */
export type TestRun = { exitCode: number; stdout?: string; stderr: string; error?: string };
export type RunTest = (given: string[]) => Promise<TestRun>;

/** Runs FFmpeg for a test. Rejects only when the tests are stopped, because then nothing is known about the encoder. */
export const createTestRuns =
  (ffmpegPath: string, stop: AbortSignal): RunTest =>
  async (given) => {
    const limit = AbortSignal.timeout(LONGEST_MS);
    const either = AbortSignal.any([stop, limit]);
    try {
      const { code, stdout, stderr } = await runProcess(ffmpegPath, given, { timeoutMs: 2 * LONGEST_MS, stop: either });
      stop.throwIfAborted();
      if (code !== null) return { exitCode: code, stdout, stderr };
      return { exitCode: -1, stderr, error: limit.aborted ? `timeout after ${LONGEST_MS}ms` : 'it was killed' };
    } catch (failure) {
      stop.throwIfAborted();
      return { exitCode: -1, stderr: '', error: messageOf(failure, 'spawn error') };
    }
  };

/** FFmpeg repeats its progress. The last value counts. */
export const lastNumber = (text: string, name: string): number =>
  Number([...text.matchAll(new RegExp(`\\b${name}=\\s*([\\d.]+)`, 'g'))].at(-1)?.[1] ?? 0);

export type Verdict = { isGood: boolean; speed: number; reason: string };

export const judgeRun = ({ exitCode, stderr, error }: TestRun): Verdict => {
  const speed = lastNumber(stderr, 'speed');
  const reasonAgainst = () => {
    if (error) return `spawn failed: ${error}`;
    if (exitCode !== 0) {
      const [phrase] = FAILURE.exec(stderr) ?? [];
      return `ffmpeg exit ${exitCode}${phrase ? ` (${phrase})` : ''}`;
    }
    if (lastNumber(stderr, 'frame') === 0) return 'no frames encoded';
    return speed < LEAST_SPEED ? `sustained speed ${speed}x below ${LEAST_SPEED}x` : undefined;
  };
  const reason = reasonAgainst();
  return { isGood: reason === undefined, speed, reason: reason ?? 'verified' };
};

export const tailOf = (stderr: string): string => stderr.replace(/\s+/g, ' ').trim().slice(-TAIL_LENGTH);

/** Explains FFmpeg's message that NVIDIA's driver is too old for it. */
export const driverHint = (stderr: string): string | undefined => {
  const versions =
    /Driver does not support the required nvenc API version\.?\s*Required:\s*([\d.]*\d)\s*Found:\s*([\d.]*\d)/i;
  const [, requiredApi, foundApi] = versions.exec(stderr) ?? [];
  const [, minDriver] = /minimum required Nvidia driver for nvenc is\s*([\d.]*\d)/i.exec(stderr) ?? [];
  if (!requiredApi && !minDriver) return undefined;
  const action = `Update the NVIDIA driver to ${minDriver ?? 'the latest version'}+ to enable hardware H.264 encoding`;
  return `hint=nvenc-driver-too-old minDriver=${minDriver ?? '?'} requiredApi=${requiredApi ?? '?'} foundApi=${foundApi ?? '?'} action="${action}"`;
};
