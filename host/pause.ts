/** Gives the value after this time. It keeps no program from ending, and works in a page, too. */
export const pause = <Value>(ms: number, value: Value): Promise<Value> =>
  new Promise((resolve) => {
    // Only timers of Node.js are objects.
    setTimeout(() => resolve(value), ms).unref?.();
  });
