import type { Store } from '../../store';
import type { StudioState } from '../runtime';
import type { Canvas } from './createCanvas';
import { type CanvasChange, changeEveryCanvas, changeEveryScene, withSceneChanged } from './everyCanvas';

type Given = { store: Store<StudioState>; changeHistory: Canvas['changeHistory'] };

/** Changes that the Studio makes by itself. They are not steps, and undo does not revert them. */
export const createAutomaticChanges = ({ store, changeHistory }: Given) => ({
  /** Changes one scene, which may be open. */
  inScene: (sceneId: string, change: CanvasChange) => {
    if (store.getState().activeScene === sceneId) changeHistory(change);
    store.update((state) => withSceneChanged(state, sceneId, change));
  },
  /** Changes the production on the canvas, but not the one that is set aside. */
  inProduction: (change: CanvasChange) => {
    changeHistory(change);
    store.update((state) => changeEveryScene(state, change));
  },
  everywhere: (change: CanvasChange) => {
    changeHistory(change, { isEverywhere: true });
    store.update((state) => changeEveryCanvas(state, change));
  },
});
