/*
 * Adds, changes and removes web sources through the shared layer helpers, one store update per
 * call.
 */
import type { Store } from '../../store';
import type { WebSource } from '../composition';
import type { StudioState } from '../runtime';
import { changeLayer, patchRecord, withLayerInFront, withoutLayer } from './layerLists';

export const createWebSources = (store: Store<StudioState>) => ({
  // The caller supplies the complete source, id included. It joins the list in the same update
  // that brings it to the front.
  addWebSource: (source: WebSource) =>
    store.update((state) => withLayerInFront({ ...state, webSources: [...state.webSources, source] }, source.id)),
  changeWebSource: (id: string, change: Partial<WebSource>) =>
    store.update((state) => changeLayer(state, 'webSources', id, (source) => patchRecord(source, change))),
  removeWebSource: (id: string) => store.update((state) => withoutLayer(state, 'webSources', id)),
});
