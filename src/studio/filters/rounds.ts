/** Keeps what is used in every round. What a whole round has not used is given back. */
export const createRounds = <Value>(giveBack = (_unused: Value): void => {}) => {
  let earlier = new Map<string, Value>();
  let used = new Map<string, Value>();
  return {
    use: (key: string, make: () => Value): Value => {
      const value = used.get(key) ?? earlier.get(key) ?? make();
      earlier.delete(key);
      used.set(key, value);
      return value;
    },
    next: () => {
      for (const value of earlier.values()) giveBack(value);
      earlier = used;
      used = new Map();
    },
  };
};
