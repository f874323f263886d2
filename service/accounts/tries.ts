const MOST_TRIES = 5;
export const TRIES_COUNT_MINUTES = 15;

type Tries = { count: number; until: number };

/**
 * Counts wrong guesses. They count for the account that is guessed at, not for the code or the caller, because both are
 * easy to replace.
 */
export const createTries = () => {
  const wrong = new Map<string, Tries>();
  const triesOf = (id: string): Tries => {
    const tries = wrong.get(id);
    if (tries && tries.until > performance.now()) return tries;
    return { count: 0, until: performance.now() + TRIES_COUNT_MINUTES * 60_000 };
  };
  return {
    areUsedUp: (id: string): boolean => triesOf(id).count >= MOST_TRIES,
    add: (id: string): void => {
      const tries = triesOf(id);
      // Strangers choose the ids, so expired ones must not pile up.
      for (const [other, { until }] of wrong) if (until <= performance.now()) wrong.delete(other);
      wrong.set(id, { ...tries, count: tries.count + 1 });
    },
    forget: (id: string): void => {
      wrong.delete(id);
    },
  };
};
