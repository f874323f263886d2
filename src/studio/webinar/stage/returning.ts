const BACK_WITHIN_MS = 10_000;

/**
 * An unplugged camera, or a screen that a new page has to find again, may be back in a moment. Until then, it keeps its
 * tile, so that nobody else moves. Call `keepsTile` for each arrangement; `gaveUp` is called when the time is up.
 */
export const createReturning = (gaveUp: () => void) => {
  const waits = new Map<string, ReturnType<typeof setTimeout>>();
  const gone = new Set<string>();
  const giveUp = (id: string) => {
    waits.delete(id);
    gone.add(id);
    gaveUp();
  };
  return {
    keepsTile: (id: string, isThere: boolean): boolean => {
      if (isThere) {
        clearTimeout(waits.get(id));
        waits.delete(id);
        gone.delete(id);
      } else if (!gone.has(id) && !waits.has(id)) waits.set(id, setTimeout(giveUp, BACK_WITHIN_MS, id));
      return !gone.has(id);
    },
    dispose: () => {
      for (const wait of waits.values()) clearTimeout(wait);
    },
  };
};
export type Returning = ReturnType<typeof createReturning>;
