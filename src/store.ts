import { useCallback, useSyncExternalStore } from 'react';

export type Store<State> = {
  getState: () => State;
  /** An update that gives back the same state tells nobody. */
  update: (change: (state: State) => State) => void;
  subscribe: (listener: () => void) => () => void;
};

export const createStore = <State>(initial: State): Store<State> => {
  const listeners = new Set<() => void>();
  let state = initial;
  return {
    getState: () => state,
    update: (change) => {
      const next = change(state);
      if (Object.is(next, state)) return;
      state = next;
      for (const listener of [...listeners]) listener();
    },
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
};

/** Renders again only when the selected value has changed. Select plain fields, or objects that the state holds. */
export const useStore = <State, Selected>(store: Store<State>, select: (state: State) => Selected): Selected =>
  useSyncExternalStore(
    store.subscribe,
    useCallback(() => select(store.getState()), [store, select]),
  );
