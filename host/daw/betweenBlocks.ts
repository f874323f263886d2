import { setTimeout as sleep } from 'node:timers/promises';

/** The plug-ins of one DAW write within a fraction of this of one another. */
const QUIET_MS = 1;
/** With very small blocks there is hardly a moment in which nobody writes, nor one that could be heard. */
const MOST_LOOKS = 6;

/**
 * Waits until a DAW is between two blocks, told by `look`, which gives how much each plug-in has written. In the middle
 * of one, tracks that belong together would come in a block apart, and slide towards each other for seconds.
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
