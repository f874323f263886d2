/** Reports a problem once, when it has lasted longer than its grace time. */
export const createGraceTimers = <Key extends string>(graceMs: Record<Key, number>) => {
  const bad = new Map<Key, { since: number; hasFired: boolean }>();
  return {
    /** The time starts with the first report of a problem. Repeated reports do not restart it. */
    set: (key: Key, isBad: boolean, now: number) => {
      if (!isBad) bad.delete(key);
      else if (!bad.has(key)) bad.set(key, { since: now, hasFired: false });
    },
    /** Reports the problem again at the next poll, if it still lasts. */
    putOff: (key: Key) => {
      const entry = bad.get(key);
      if (entry) entry.hasFired = false;
    },
    poll: (now: number): { key: Key; badForMs: number }[] =>
      (Object.keys(graceMs) as Key[]).flatMap((key) => {
        const entry = bad.get(key);
        if (!entry || entry.hasFired || now - entry.since < graceMs[key]) return [];
        entry.hasFired = true;
        return [{ key, badForMs: now - entry.since }];
      }),
  };
};
