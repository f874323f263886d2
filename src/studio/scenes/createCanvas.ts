/*
 * Assembles the canvas from smaller factories that share one store, one set of previews and one
 * history of undo steps. The history watches the store, so an action that changes a recorded field
 * need not report itself. Drawing also gets `endStep`, which makes each stroke a step of its own.
 * A gesture delays recording through `isInteracting`, and blocks undo and redo through
 * `isTransforming`. `dispose` must be called at the end, or the timer and the watchers of the
 * history live on.
 */
import type { Store } from '../../store';
import { applyQualityPatch } from '../composition';
import { createArea, type Notices, type StudioState } from '../runtime';
import { createBuiltInSources } from './builtInSources';
import { createCameraSources } from './cameraSources';
import type { CanvasPreviews } from './canvasPreviews';
import { createCanvasUndo } from './canvasUndo';
import type { Captures } from './captures';
import { createDrawingTools } from './drawingTools';
import { createFilteredSources } from './filteredSources';
import { createImageLayers } from './imageLayers';
import { createLayerBoxes } from './layerBoxes';
import { createLayerStack } from './layerStack';
import { createScenes } from './scenes';
import { createScreenShares } from './screenShares';
import { createSourceTransforms } from './sourceTransforms';
import { createTextSources } from './textSources';
import { createWebSources } from './webSources';

type Given = {
  store: Store<StudioState>;
  previews: CanvasPreviews;
  addLog: (line: string) => void;
  captures: Captures;
  /** While a text dialog is open, all its changes are one step. */
  isEditingText?: () => boolean;
  notices?: Pick<Notices, 'showNoticeModal'>;
};

/** The operators' actions on the canvas and its scenes. */
export const createCanvas = ({ store, previews, addLog, captures, notices, isEditingText = () => false }: Given) => {
  const transforms = createSourceTransforms();
  // While this is true, the history keeps putting off its recording, so a long drag or an open
  // text dialog becomes one step. It is a function because the answer is needed each time the
  // timer fires.
  const isInteracting = () => previews.isInteracting() || isEditingText();
  const undo = createCanvasUndo({ store, notices, isInteracting });
  /** Prevents undo during a drag: the drag would move its layer right back. */
  const unlessMoving = (step: () => boolean) => () => !transforms.isTransforming() && step();
  const cameras = createCameraSources({ store, addLog, captures });
  const removeCameras = () => {
    // Goes through the list as it was at the start, and removes each camera by the same operation
    // as a single removal.
    for (const { id } of store.getState().cameraSources) cameras.removeCamera(id);
  };

  // In `actions`, a later spread replaces an earlier entry of the same name, so names must be
  // unique across the factories.
  return {
    previews,
    transforms,
    removeCameras,
    forgetSteps: undo.startAfresh,
    endStep: undo.endStep,
    changeHistory: undo.changeHistory,
    actions: {
      undoCanvas: unlessMoving(undo.actions.undoCanvas),
      redoCanvas: unlessMoving(undo.actions.redoCanvas),
      ...createScenes(store),
      ...createLayerBoxes({ store, previews }),
      ...createLayerStack(store),
      ...createImageLayers(store),
      ...createTextSources({ store, previews, addLog }),
      ...createWebSources(store),
      ...cameras,
      ...createScreenShares({ store, addLog, captures }),
      ...createBuiltInSources(store),
      ...createDrawingTools({ store, endStep: undo.endStep, notices }),
      ...createFilteredSources({ store, previews }),
      getRemoteStream: captures.streamOf,
      // Whether a local recording is running is read from the very state that the patch changes.
      updateQuality: (quality: Partial<StudioState['quality']>) =>
        store.update((state) => applyQualityPatch(state, quality, state.isRecordingLocal)),
    },
    dispose: undo.dispose,
  };
};
/**
 * Derived from the factories, so an action added to one of them appears here without a
 * declaration.
 */
export type CanvasActions = ReturnType<typeof createCanvas>['actions'];
export type Canvas = ReturnType<typeof createCanvas>;
export const useCanvas = createArea<Canvas>('canvas');
