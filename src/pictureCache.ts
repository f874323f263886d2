/**
 * Keeps what is used. What has not been used in so many rounds is given back: on a busy computer somebody who shows a
 * source misses a picture now and then, and wants to find everything in its place at the next.
 */
export const createPictureCache = <Value>(mostUnused: number, giveBack = (_unused: Value): void => {}) => {
  const kept = new Map<string, { value: Value; unused: number }>();
  return {
    use: (key: string, make: () => Value): Value => {
      const entry = kept.get(key) ?? { value: make(), unused: 0 };
      entry.unused = 0;
      kept.set(key, entry);
      return entry.value;
    },
    next: () => {
      for (const [key, entry] of kept) {
        entry.unused += 1;
        if (entry.unused <= mostUnused) continue;
        kept.delete(key);
        giveBack(entry.value);
      }
    },
  };
};
