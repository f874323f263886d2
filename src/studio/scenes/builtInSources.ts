import { patch, type Store } from '../../store';
import type { SourceFlags } from '../composition';
import type { StudioState } from '../runtime';
import { moveLayerBefore } from './layerOrder';

const LONGEST_NAME = 60;
const UNKNOWN: SourceFlags = { enabled: false, visible: true, locked: false };

type Given = { store: Store<StudioState>; addLog: (line: string) => void; removeCameras: () => void };

/** The sources that every Studio has, and the list in which the Sources panel shows them. */
export const createBuiltInSources = ({ store, addLog, removeCameras }: Given) => {
  const withFlags = (state: StudioState, key: string, flags: Partial<SourceFlags>): StudioState => ({
    ...state,
    sources: { ...state.sources, [key]: { ...(state.sources[key] ?? UNKNOWN), ...flags } },
  });

  return {
    /** Overlays and pictures. What is captured is switched on by choosing what to capture. */
    toggleSource: (key: 'alertBox' | 'chatBox' | 'logoOverlay' | 'customImage' | 'background') => {
      const { enabled, visible } = store.getState().sources[key] ?? UNKNOWN;
      store.update((state) => withFlags(state, key, { enabled: !enabled, visible: !enabled || visible }));
      addLog(`[sources] ${key} ${enabled ? 'disabled' : 'enabled'}`);
    },
    toggleSourceVisibility: (key: string) =>
      store.update((state) => withFlags(state, key, { visible: !(state.sources[key] ?? UNKNOWN).visible })),
    addSource: (key: string) =>
      store.update((state) => ({
        ...withFlags(state, key, { enabled: true, visible: true }),
        sourceOrder: state.sourceOrder.includes(key) ? state.sourceOrder : [...state.sourceOrder, key],
      })),
    moveSource: (key: string, direction: string) => {
      const { sourceOrder } = store.getState();
      const neighbour = sourceOrder[sourceOrder.indexOf(key) + (direction === 'up' ? -1 : 1)];
      if (sourceOrder.includes(key) && neighbour !== undefined)
        patch(store, { sourceOrder: moveLayerBefore(sourceOrder, key, neighbour) });
    },
    reorderSource: (moved: string, target: string) => {
      const { sourceOrder } = store.getState();
      if (moved === target || !sourceOrder.includes(moved) || !sourceOrder.includes(target)) return;
      patch(store, { sourceOrder: moveLayerBefore(sourceOrder, moved, target) });
    },
    renameSource: (key: string, wanted: string) => {
      const name = wanted.trim().slice(0, LONGEST_NAME);
      const { sourceCustomNames } = store.getState();
      if (name && name !== sourceCustomNames[key])
        patch(store, { sourceCustomNames: { ...sourceCustomNames, [key]: name } });
    },
    removeSource: (key: string) => {
      if (key === 'mainCamera') removeCameras();
      store.update((state) => ({
        ...withFlags(state, key, { enabled: false, visible: false }),
        sourceOrder: state.sourceOrder.filter((other) => other !== key),
      }));
    },
    replaceSourceAsset: (key: string, asset: string, shownName?: string) =>
      store.update((state) => ({
        ...withFlags(state, key, { enabled: true, visible: true }),
        sourceAssetNames: { ...state.sourceAssetNames, [key]: shownName || asset },
      })),
  };
};
