/** Resolves with `value` after this time. It does not keep the program running. It also works in a page. */
export const pause = <Value>(ms: number, value: Value): Promise<Value> =>
  new Promise((resolve) => {
    // In Node.js a timer is an object, in a page a number.
    setTimeout(() => resolve(value), ms).unref?.();
  });
