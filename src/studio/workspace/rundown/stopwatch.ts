/** Never changed in place: every operation gives a new one, or the same. */
export type Stopwatch = {
  /** What had passed when it was last stopped. */
  baseMs: number;
  /** When it last started, by a clock that nobody can set. */
  runningSince: number | null;
};

export const stoppedStopwatch = (): Stopwatch => ({ baseMs: 0, runningSince: null });
export const startStopwatch = (now: number): Stopwatch => ({ baseMs: 0, runningSince: now });

export const isStopwatchRunning = ({ runningSince }: Stopwatch): boolean => runningSince !== null;

export const stopwatchElapsed = ({ baseMs, runningSince }: Stopwatch, now: number): number =>
  runningSince === null ? baseMs : baseMs + Math.max(0, now - runningSince);

/** Back to zero, running or stopped as it was. */
export const restartStopwatch = (stopwatch: Stopwatch, now: number): Stopwatch =>
  isStopwatchRunning(stopwatch) ? startStopwatch(now) : stoppedStopwatch();

export const pauseStopwatch = (stopwatch: Stopwatch, now: number): Stopwatch => ({
  baseMs: stopwatchElapsed(stopwatch, now),
  runningSince: null,
});
export const toggleStopwatch = (stopwatch: Stopwatch, now: number): Stopwatch =>
  isStopwatchRunning(stopwatch) ? pauseStopwatch(stopwatch, now) : { ...stopwatch, runningSince: now };
