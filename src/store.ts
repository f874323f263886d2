import { useCallback, useSyncExternalStore } from 'react';

export type Store<State> = {
  getState: () => State;
  /** An update that gives back the same state tells nobody. */
  update: (change: (state: State) => State) => void;
  subscribe: (listener: () => void) => () => void;
};

/** For those who only read it. */
export type Readable<State> = Pick<Store<State>, 'getState' | 'subscribe'>;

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
export const useStore = <State, Selected>(store: Readable<State>, select: (state: State) => Selected): Selected =>
  useSyncExternalStore(
    store.subscribe,
    useCallback(() => select(store.getState()), [store, select]),
  );

/** Calls back when what is selected has changed, not for every update of the state. */
export const watch = <State, Selected>(
  store: Readable<State>,
  select: (state: State) => Selected,
  changed: (selected: Selected, before: Selected) => void,
): (() => void) => {
  let selected = select(store.getState());
  return store.subscribe(() => {
    const before = selected;
    selected = select(store.getState());
    if (!Object.is(selected, before)) changed(selected, before);
  });
};

/** Lays fields over the state; fields that already have these values change nothing. */
export const patch = <State extends object>(store: Store<State>, fields: Partial<State>): void =>
  store.update((state) => {
    const entries = Object.entries(fields) as [keyof State, State[keyof State]][];
    return entries.every(([name, value]) => Object.is(state[name], value)) ? state : { ...state, ...fields };
  });

/** Calls back when one of these fields has changed. */
export const watchFields = <State extends object>(
  store: Store<State>,
  fields: readonly (keyof State)[],
  changed: (state: State) => void,
): (() => void) => {
  let known = store.getState();
  return store.subscribe(() => {
    const state = store.getState();
    const isSame = fields.every((field) => Object.is(state[field], known[field]));
    known = state;
    if (!isSame) changed(state);
  });
};
