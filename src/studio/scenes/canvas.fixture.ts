/*
 * Builds a canvas on a store of its own, with the default state overridden by the given fields,
 * and a bare event target in place of a window. Log lines and notice titles collect in arrays,
 * which are returned beside the store and whatever createCanvas offers.
 */
import { createStore } from '../../store';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createCanvasPreviews } from './canvasPreviews';
import type { Captures } from './captures';
import { createCanvas } from './createCanvas';

/** A canvas whose layers all count as captured, for tests. */
export const canvasWith = (fields: Partial<StudioState> = {}, captures: Partial<Captures> = {}) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  const page = new EventTarget() as Window;
  const logged: string[] = [];
  const told: string[] = [];
  const canvas = createCanvas({
    store,
    previews: createCanvasPreviews(page),
    addLog: (line) => logged.push(line),
    notices: { showNoticeModal: ({ title }) => told.push(title) },
    captures: {
      // A test's own captures are spread after these, so it can replace one function and keep the
      // other.
      share: () => true,
      streamOf: () => null,
      ...captures,
    },
  });
  return { store, page, logged, told, ...canvas };
};
