const DELAYS_MS = [400, 1500, 4000];
const WINDOW_MS = 60_000;

export type RecoveryStep = { attempt: number; attempts: number; delayMs: number | undefined };

/** Returns how long to wait before a stopped page is reloaded. Without a delay, reloading is no longer worth trying. */
export const createRecoveryLadder = (now = () => performance.now()) => {
  let stops: number[] = [];
  return (): RecoveryStep => {
    const stoppedAt = now();
    stops = [...stops.filter((earlier) => stoppedAt - earlier < WINDOW_MS), stoppedAt];
    return { attempt: stops.length, attempts: DELAYS_MS.length, delayMs: DELAYS_MS[stops.length - 1] };
  };
};
