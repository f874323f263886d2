const FIRST_WAIT_MS = 250;
const LONGEST_WAIT_MS = 2000;

/**
 * Repeats an attempt until it succeeds or is no longer wanted. It never gives up, since silence on air costs more than
 * another attempt.
 */
export const keepTrying = async (attempt: () => Promise<boolean>, isWanted: () => boolean): Promise<void> => {
  for (let waitMs = FIRST_WAIT_MS; ; waitMs = Math.min(waitMs * 2, LONGEST_WAIT_MS)) {
    await new Promise((goOn) => setTimeout(goOn, waitMs));
    if (!isWanted() || (await attempt())) return;
  }
};
