/** One kind of event: whoever listens gets a function that ends it. */
export type Signal<Given extends unknown[]> = {
  listen: (listener: (...given: Given) => void) => () => void;
  once: (listener: (...given: Given) => void) => () => void;
  emit: (...given: Given) => void;
};
export type Listen<Given extends unknown[] = []> = Signal<Given>['listen'];

export const createSignal = <Given extends unknown[] = []>(): Signal<Given> => {
  const listeners = new Set<(...given: Given) => void>();
  const listen: Signal<Given>['listen'] = (listener) => {
    // A wrapper, so that the same function may listen twice and each ending ends one of them.
    const own = (...given: Given) => listener(...given);
    listeners.add(own);
    return () => listeners.delete(own);
  };
  return {
    listen,
    once: (listener) => {
      const end = listen((...given) => {
        end();
        listener(...given);
      });
      return end;
    },
    emit: (...given) => {
      for (const listener of [...listeners]) {
        try {
          listener(...given);
        } catch (error) {
          // One failing listener must not keep the event from the others; the failure still reaches the log.
          queueMicrotask(() => {
            throw error;
          });
        }
      }
    },
  };
};
