import { useCallback, useSyncExternalStore } from 'react';

export type Store<State> = {
  getState: () => State;
  /** If `change` returns the same state, the listeners are not called. */
  update: (change: (state: State) => State) => void;
  subscribe: (listener: () => void) => () => void;
};

/** A store that the caller may only read. */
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

/** Calls `changed` when the selected value has changed, not on every update of the state. */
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

/** Sets some fields of the state. If they already have these values, nothing changes. */
export const patch = <State extends object>(store: Store<State>, fields: Partial<State>): void =>
  store.update((state) => {
    const entries = Object.entries(fields) as [keyof State, State[keyof State]][];
    return entries.every(([name, value]) => Object.is(state[name], value)) ? state : { ...state, ...fields };
  });

/** Calls `changed` when one of these fields has changed. */
export const watchFields = <State extends object>(
  store: Readable<State>,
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

const haveSameFields = (one: object, other: object): boolean =>
  Object.entries(one).every(([name, value]) => Object.is(value, (other as Record<string, unknown>)[name]));

/**
 * What follows from other stores. It is computed when somebody reads it after a change, so it is never old, whichever
 * listener comes first. `given` lists what it depends on.
 */
export const derive = <Given extends object, Result>(
  stores: readonly { subscribe: Readable<unknown>['subscribe'] }[],
  given: () => Given,
  compute: (given: Given) => Result,
): Readable<Result> => {
  let known = given();
  let result = compute(known);
  const getState = () => {
    const now = given();
    if (!haveSameFields(now, known)) result = compute(now);
    known = now;
    return result;
  };
  return {
    getState,
    subscribe: (listener) => {
      let told = getState();
      const look = () => {
        const before = told;
        told = getState();
        if (!Object.is(told, before)) listener();
      };
      const stops = stores.map((store) => store.subscribe(look));
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
