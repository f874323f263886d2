import { patch, type Store } from '../../store';
import { orderedLayerIds } from '../composition';
import type { StudioState } from '../runtime';
import { changeLayer, LAYER_LISTS, type LayerList, toggledVisible, withLayerBehind, withoutLayer } from './layerLists';
import { moveLayerBehind } from './layerOrder';

/** Which layer lies on which, and which are locked or hidden. */
export const createLayerStack = (store: Store<StudioState>) => {
  const reorderLayers = (moved: string, target: string) => {
    const ids = orderedLayerIds(store.getState());
    const layerOrder = moveLayerBehind(ids, moved, target);
    if (layerOrder.some((id, index) => id !== ids[index])) patch(store, { layerOrder });
  };
  const toggleVisible = (list: LayerList) => (id: string) =>
    store.update((state) => changeLayer(state, list, id, toggledVisible));

  return {
    reorderLayers,
    reorderScreenShares: reorderLayers,
    /** From back to front. */
    setLayerOrder: (layerOrder: string[]) => patch(store, { layerOrder }),
    sendScreenShareToBackground: (id: string) =>
      store.update((state) => (orderedLayerIds(state).includes(id) ? withLayerBehind(state, id) : state)),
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
