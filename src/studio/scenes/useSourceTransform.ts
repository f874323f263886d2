/*
 * Connects a component to the shared record of running transformations: one hook starts and ends
 * its own, the other tells whether a given source is being transformed.
 */
import { useEffect, useMemo, useState } from 'react';
import { useStore } from '../../store';
import type { SelectionKey } from './canvasPreviews';
import { useCanvas } from './createCanvas';

/** For a component that transforms one source. The transformation ends with the component. */
export const useSourceTransform = (key: SelectionKey | '') => {
  const transforms = useCanvas().transforms;
  // One token per mounted component, so two that transform the same key cannot end each other's
  // entry.
  const [token] = useState(() => Symbol('transform'));
  useEffect(() => () => transforms.end(token), [transforms, token]);
  return useMemo(
    () => ({ begin: () => transforms.begin(token, key), end: () => transforms.end(token) }),
    [transforms, token, key],
  );
};

export const useSourceTransformActive = (key: SelectionKey): boolean =>
  useStore(useCanvas().transforms.running, (running) => [...running.values()].includes(key));
