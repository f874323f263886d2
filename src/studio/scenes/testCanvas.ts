/*
 * Builds the real canvas on a default state with stubbed captures, and returns it with its store,
 * page and log lines for inspection.
 */
import { createStore } from '../../store';
import { createDefaultStudioState, type StudioState } from '../runtime';
import type { Captures } from './captures';
import { createCanvas } from './createCanvas';

/** A canvas with cameras that open at once, for tests. */
export const canvasWith = (fields: Partial<StudioState> = {}, captures: Partial<Captures> = {}) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  // Only event methods work on this page; other `Window` members are undefined despite the cast.
  const page = new EventTarget() as Window;
  const logged: string[] = [];
  const canvas = createCanvas({
    store,
    page,
    addLog: (line) => logged.push(line),
    captures: {
      openCamera: async (deviceId) => ({ deviceId, aspect: 4 / 3 }),
      share: () => true,
      release: () => {},
      streamOf: () => null,
      ...captures,
    },
  });
  return { store, page, logged, ...canvas };
};
