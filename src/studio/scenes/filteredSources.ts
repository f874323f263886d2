/*
 * Reads, stores and previews the filters of cameras and media. Dragging a slider goes through the
 * previews alone; the final call writes the normalized list to the store and ends the preview
 * under the same key.
 */
import type { Store } from '../../store';
import { normalizeFilterList, type SourceFilter } from '../filters';
import type { StudioState } from '../runtime';
import type { CanvasPreviews } from './canvasPreviews';
import { changeLayer, findLayer } from './layerLists';

/** The kinds of sources that can have filters. */
export type FilteredSource = { kind: 'camera' | 'media'; id: string };

const LISTS = { camera: 'cameraSources', media: 'mediaSources' } as const;

type Given = { store: Store<StudioState>; previews: CanvasPreviews };

export const createFilteredSources = ({ store, previews }: Given) => ({
  // A missing source and one without filters both give an empty list.
  getSourceFilters: ({ kind, id }: FilteredSource): readonly SourceFilter[] =>
    findLayer(store.getState(), LISTS[kind], id)?.filters ?? [],
  // An unknown id leaves the state as it is, but its preview still ends.
  setSourceFilters: ({ kind, id }: FilteredSource, filters: readonly SourceFilter[]) => {
    store.update((state) =>
      changeLayer(state, LISTS[kind], id, (source) => ({ ...source, filters: normalizeFilterList(filters) })),
    );
    previews.end(`${kind}:${id}`);
  },
  /** Shows the filters while a slider is dragged. */
  previewSourceFilters: ({ kind, id }: FilteredSource, filters: SourceFilter[]) =>
    previews.show(`${kind}:${id}`, { filters }),
});
