/**
 * Lets code outside a promise resolve it; only the first call counts.
 */
export type Deferred<Value> = { promise: Promise<Value>; resolve: (value: Value) => void };

export const createDeferred = <Value = void>(): Deferred<Value> => {
  let resolve: (value: Value) => void = () => {};
  // The callback runs immediately, so `resolve` is already the real one on return.
  const promise = new Promise<Value>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
};
