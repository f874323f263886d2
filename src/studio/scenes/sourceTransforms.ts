import { createStore } from '../../store';
import type { SelectionKey } from './canvasPreviews';

/**
 * The sources that are being moved, resized, cropped or rotated. Automatic arrangements wait until that has ended, and
 * Escape cancels it.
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
