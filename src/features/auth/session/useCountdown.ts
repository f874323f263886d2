/*
 * Keeps a number of seconds in state and lowers it by one each second until it reaches zero.
 */
import { useEffect, useState } from 'react';

/** Counts down to zero. `restart` starts it again. */
export const useCountdown = (fromSeconds: number) => {
  const [remaining, setRemaining] = useState(fromSeconds);
  const isRunning = remaining > 0;
  // Depends on `isRunning`, not on the seconds, so one timer serves the whole count.
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setRemaining((seconds) => seconds - 1), 1000);
    return () => clearInterval(timer);
  }, [isRunning]);
  return { remaining, restart: (seconds = fromSeconds) => setRemaining(seconds) };
};
