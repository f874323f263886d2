import type { Store } from '../../../store';
import type { StudioState } from '../../runtime';
import type { OpenSourceDialog } from '../openDialog';

type EditedLayer = {
  list: 'textSources' | 'mediaSources' | 'cameraSources' | 'webSources' | 'imageLayers';
  id: string;
};

/** The layer that the open dialog is about; none for one that adds something. */
export const editedLayerOf = (open: OpenSourceDialog): EditedLayer | undefined => {
  switch (open?.kind) {
    case 'text':
      return { list: 'textSources', id: open.id };
    case 'media':
      return { list: 'mediaSources', id: open.id };
    case 'filters':
      return { list: open.target.kind === 'camera' ? 'cameraSources' : 'mediaSources', id: open.target.id };
    case 'web-overlay':
    case 'refresh-web-overlay':
      return open.id ? { list: 'webSources', id: open.id } : undefined;
    case 'image':
      return 'layerId' in open ? { list: 'imageLayers', id: open.layerId } : undefined;
    default:
      return undefined;
  }
};

/** A duplicated scene has the same layers, under the same ids. */
const sceneOf = ({ system, activeScene }: StudioState): string => `${system} ${activeScene}`;

/**
 * A dialog closes when its layer or its scene leaves the canvas. Otherwise it would come back with them, as after an undo,
 * or on air half an hour later.
 */
export const closeWithLayer = (store: Store<StudioState>, dialog: Store<OpenSourceDialog>): (() => void) => {
  let editedScene = '';
  const stops = [
    dialog.subscribe(() => {
      editedScene = sceneOf(store.getState());
    }),
    store.subscribe(() => {
      const edited = editedLayerOf(dialog.getState());
      if (!edited) return;
      const state = store.getState();
      const isThere = state[edited.list].some(({ id }) => id === edited.id);
      if (!isThere || sceneOf(state) !== editedScene) dialog.update(() => null);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};
