/*
 * Wires a store, previews on a bare event target and captures that always agree to share into one
 * canvas, then returns the store with the canvas operations. Given fields replace whole top-level
 * defaults, so a passed list is not merged with the default one.
 */
import { createStore } from '../../store';
import type { StudioState } from '../runtime';
import { createCanvas, createCanvasPreviews } from '../scenes';
import { createDefaultStudioState } from '../studioState';

/** A real canvas for tests. All its cameras and screens have this stream. */
export const canvasWith = (
  fields: Partial<StudioState> = {},
  stream: MediaStream | null = null,
  isEditingText?: () => boolean,
) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  const { actions, endStep, changeHistory } = createCanvas({
    store,
    previews: createCanvasPreviews(new EventTarget() as Window),
    addLog: () => {},
    captures: { share: () => true, streamOf: () => stream },
    isEditingText,
  });
  return { store, actions, endStep, changeHistory };
};
