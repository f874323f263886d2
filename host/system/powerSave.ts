/**
 * Holds one blocker at a time: starting again while it runs changes nothing, and stopping forgets
 * it, so a second stop does nothing.
 */
type Blocker = { isStarted: () => boolean; stop: () => void };

/** Keeps the computer awake during a show. */
export const createPowerSave = (block: (reason: string) => Blocker) => {
  let blocker: Blocker | undefined;
  return {
    start: () => {
      if (!blocker?.isStarted()) blocker = block('A broadcast, a recording or a webinar is running.');
    },
    stop: () => {
      blocker?.stop();
      blocker = undefined;
    },
  };
};
