import { useEffect, useMemo, useState } from 'react';
import { createStore, useStore } from '../../store';
import { useStudioRuntime } from '../runtime';
import type { SelectionKey } from './canvasPreviews';

/**
 * Which sources are being moved, resized, cropped or turned now. What arranges sources by itself waits for them, and
 * Escape belongs to the gesture.
 */
export const createSourceTransforms = () => {
  const running = createStore<ReadonlyMap<symbol, string>>(new Map());
  return {
    running,
    begin: (token: symbol, key: SelectionKey | '') => running.update((known) => new Map(known).set(token, key)),
    end: (token: symbol) =>
      running.update((known) => (known.has(token) ? new Map([...known].filter(([other]) => other !== token)) : known)),
    isTransforming: () => running.getState().size > 0,
  };
};

/** For a component that transforms one source. What it has begun ends with it. */
export const useSourceTransform = (key: SelectionKey | '') => {
  const { transforms } = useStudioRuntime();
  const [token] = useState(() => Symbol('transform'));
  useEffect(() => () => transforms.end(token), [transforms, token]);
  return useMemo(
    () => ({ begin: () => transforms.begin(token, key), end: () => transforms.end(token) }),
    [transforms, token, key],
  );
};

export const useSourceTransformActive = (key: SelectionKey): boolean =>
  useStore(useStudioRuntime().transforms.running, (running) => [...running.values()].includes(key));
