const LOOK_EVERY_MS = 1000;
/** After a shorter sleep, a show comes back like after a lost connection. */
const LONG_SLEEP_MS = 60_000;

/** Calls `onSlept` when the computer has woken up from a long sleep. `sleptMs` grows only while it sleeps. */
export const watchSleep = (sleptMs: () => number, onSlept: (ms: number) => void): void => {
  let before = sleptMs();
  setInterval(() => {
    const now = sleptMs();
    const slept = now - before;
    before = now;
    if (slept >= LONG_SLEEP_MS) onSlept(slept);
  }, LOOK_EVERY_MS).unref();
};
