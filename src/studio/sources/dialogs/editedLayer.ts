import type { Store } from '../../../store';
import type { StudioState } from '../../runtime';
import type { OpenSourceDialog } from '../openDialog';

type EditedLayer = {
  list: 'textSources' | 'mediaSources' | 'cameraSources' | 'webSources' | 'imageLayers';
  id: string;
};

/** The layer that the open dialog edits; undefined if it adds a new one. */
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

/** A duplicated scene has layers with the same ids, so the scene counts, too. */
export const sceneOnCanvas = ({ system, activeScene }: StudioState): string => `${system} ${activeScene}`;

/**
 * Closes a dialog when its layer or scene leaves the canvas. Otherwise it would return with them, after an undo or half
 * an hour later on air.
 */
export const closeWithLayer = (store: Store<StudioState>, dialog: Store<OpenSourceDialog>): (() => void) => {
  let editedScene = '';
  const stops = [
    dialog.subscribe(() => {
      editedScene = sceneOnCanvas(store.getState());
    }),
    store.subscribe(() => {
      const edited = editedLayerOf(dialog.getState());
      if (!edited) return;
      const state = store.getState();
      const isThere = state[edited.list].some(({ id }) => id === edited.id);
      if (!isThere || sceneOnCanvas(state) !== editedScene) dialog.update(() => null);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};
