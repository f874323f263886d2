/**
 * Keeps values that are in use. Call `next` after each picture: a value that was not used for more than `mostUnused`
 * pictures is given back. One missed picture must not remove it, because a busy computer skips some.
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
