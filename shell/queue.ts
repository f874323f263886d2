export type Queue = {
  run: <Result>(work: () => Promise<Result>) => Promise<Result>;
  /** Resolves when everything so far has ended. */
  settled: () => Promise<unknown>;
};

/** Runs one thing after the other, in the order in which they were given. A failure does not stop the next one. */
export const createQueue = (): Queue => {
  let last: Promise<unknown> = Promise.resolve();
  return {
    run: (work) => {
      const done = last.then(work);
      last = done.catch(() => {});
      return done;
    },
    settled: () => last,
  };
};
