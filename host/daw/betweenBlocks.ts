import { setTimeout as sleep } from 'node:timers/promises';

/** The plug-ins of one DAW write their blocks within a fraction of this time. */
const QUIET_MS = 1;
/** With very small blocks, there is hardly a moment without a write. The error is then too small to hear. */
const MOST_LOOKS = 6;

/**
 * Waits until a DAW is between two blocks. `look` returns how much each plug-in has written. Without this, related
 * tracks could arrive one block apart, and would drift together for seconds.
 */
export const betweenBlocks = async (look: () => string, pause = () => sleep(QUIET_MS)): Promise<void> => {
  let before = look();
  for (let looks = 1; looks < MOST_LOOKS; looks += 1) {
    await pause();
    const now = look();
    if (now === before) return;
    before = now;
  }
};
