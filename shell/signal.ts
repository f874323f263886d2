/** One kind of event. `listen` returns a function that stops listening. */
export type Signal<Given extends unknown[]> = {
  listen: (listener: (...given: Given) => void) => () => void;
  once: (listener: (...given: Given) => void) => () => void;
  emit: (...given: Given) => void;
};
export type Listen<Given extends unknown[] = []> = Signal<Given>['listen'];

export const createSignal = <Given extends unknown[] = []>(): Signal<Given> => {
  const listeners = new Set<(...given: Given) => void>();
  const listen: Signal<Given>['listen'] = (listener) => {
    // A wrapper, so that the same function can listen twice, and each of the two can stop separately.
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
          // A failing listener must not keep the event from the others. Its error still reaches the log.
          queueMicrotask(() => {
            throw error;
          });
        }
      }
    },
  };
};
