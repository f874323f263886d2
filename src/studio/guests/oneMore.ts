/**
 * One run at a time. Whoever asks during a run gets another one after it, since the running one may have read too early;
 * however many ask, it is one.
 */
export const oneMore = (run: () => Promise<void>): (() => Promise<void>) => {
  let running: Promise<void> | undefined;
  let next: Promise<void> | undefined;
  const start = (): Promise<void> => {
    running = run().finally(() => {
      running = undefined;
    });
    return running;
  };
  return () => {
    if (!running && !next) return start();
    next ??= Promise.resolve(running)
      .catch(() => {})
      .then(() => {
        next = undefined;
        return start();
      });
    return next;
  };
};
