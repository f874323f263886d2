/*
 * Turns edits of the layer stack into store updates. The order is patched in directly, while
 * locking, hiding and removal compute the next state from the current one inside `store.update`,
 * with the helpers of `layerLists`.
 */
import { patch, type Store } from '../../store';
import { LAYER_LISTS, type LayerList } from '../composition';
import type { StudioState } from '../runtime';
import { changeLayer, toggledVisible, withoutLayer } from './layerLists';

/** The order of the layers, and which of them are locked or hidden. */
export const createLayerStack = (store: Store<StudioState>) => {
  const toggleVisible = (list: LayerList) => (id: string) =>
    store.update((state) => changeLayer(state, list, id, toggledVisible));

  return {
    /** From back to front. */
    setLayerOrder: (layerOrder: string[]) => patch(store, { layerOrder }),
    // The caller gives an id but not its list, so the change runs through `LAYER_LISTS` in turn,
    // each step starting from the state that the step before returned.
    setSourceLocked: (id: string, locked: boolean) =>
      store.update((state) =>
        LAYER_LISTS.reduce<StudioState>(
          (locking, list) => changeLayer(locking, list, id, (layer) => ({ ...layer, locked })),
          state,
        ),
      ),
    removeMediaSource: (id: string) => store.update((state) => withoutLayer(state, 'mediaSources', id)),
    toggleWebSource: toggleVisible('webSources'),
    toggleTextSource: toggleVisible('textSources'),
  };
};
