import { createStore } from '../../store';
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
