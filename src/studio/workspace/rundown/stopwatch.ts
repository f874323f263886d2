/** Immutable: each operation returns a new stopwatch, or the same one. */
export type Stopwatch = {
  /** The time measured before the last stop. */
  baseMs: number;
  /** When it last started, in `performance.now()`. */
  runningSince: number | null;
};

export const stoppedStopwatch = (): Stopwatch => ({ baseMs: 0, runningSince: null });
const startStopwatch = (now: number): Stopwatch => ({ baseMs: 0, runningSince: now });

export const isStopwatchRunning = ({ runningSince }: Stopwatch): boolean => runningSince !== null;

export const stopwatchElapsed = ({ baseMs, runningSince }: Stopwatch, now: number): number =>
  runningSince === null ? baseMs : baseMs + Math.max(0, now - runningSince);

/** Resets it to zero. It keeps running or stays stopped. */
export const restartStopwatch = (stopwatch: Stopwatch, now: number): Stopwatch =>
  isStopwatchRunning(stopwatch) ? startStopwatch(now) : stoppedStopwatch();

export const pauseStopwatch = (stopwatch: Stopwatch, now: number): Stopwatch => ({
  baseMs: stopwatchElapsed(stopwatch, now),
  runningSince: null,
});
export const toggleStopwatch = (stopwatch: Stopwatch, now: number): Stopwatch =>
  isStopwatchRunning(stopwatch) ? pauseStopwatch(stopwatch, now) : { ...stopwatch, runningSince: now };
