import type { Store } from '../../store';
import type { DrawnOverlayKey, SourceFlags } from '../composition';
import type { StudioState } from '../runtime';

/** The overlays that Studio draws itself. */
export const createBuiltInSources = (store: Store<StudioState>) => {
  const withFlags = (state: StudioState, key: DrawnOverlayKey, flags: Partial<SourceFlags>): StudioState => ({
    ...state,
    sources: {
      ...state.sources,
      [key]: { enabled: false, visible: true, locked: false, ...state.sources[key], ...flags },
    },
  });
  return {
    toggleSourceVisibility: (key: DrawnOverlayKey) =>
      store.update((state) => withFlags(state, key, { visible: !state.sources[key]?.visible })),
    addSource: (key: DrawnOverlayKey) =>
      store.update((state) => ({
        ...withFlags(state, key, { enabled: true, visible: true }),
        sourceOrder: state.sourceOrder.includes(key) ? state.sourceOrder : [...state.sourceOrder, key],
      })),
    removeSource: (key: DrawnOverlayKey) =>
      store.update((state) => ({
        ...withFlags(state, key, { enabled: false, visible: false }),
        sourceOrder: state.sourceOrder.filter((other) => other !== key),
      })),
  };
};
