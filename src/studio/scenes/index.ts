export { createAutomaticChanges } from './automaticChanges';
export { isChatInScenes, withChatInScenes, withoutChat } from './builtInSources';
export { type CopiedCamera, nextNumberedName, withHostCamera } from './cameraSources';
export type { RecordedCanvas } from './canvasHistory';
export {
  type CanvasPreviews,
  createCanvasPreviews,
  type LayerPreview,
  parseSelectionKey,
  type SelectionKey,
  type SourceKind,
  withPreviews,
} from './canvasPreviews';
export type { OpenedCamera } from './captures';
export { type Canvas, type CanvasActions, createCanvas, useCanvas } from './createCanvas';
export {
  type CanvasChange,
  canvasesOf,
  canvasOfScene,
  changeEveryCanvas,
  waitingScenes,
  withSceneChanged,
} from './everyCanvas';
export type { FilteredSource } from './filteredSources';
export {
  beforeFirstTile,
  changeLayer,
  findLayer,
  patchRecord,
  withLayerInFront,
  withLayerUpon,
  withoutLayer,
} from './layerLists';
export { renamed } from './renamed';
export { reopenedCanvas, restoreAspectLayouts, restoreScenes } from './saved/restoreCanvas';
export { serializeCanvas } from './saved/savedSources';
export { isAnotherScene, openedScene, sceneAfterDeletion, sceneFollowing, withActiveSceneSaved } from './scenes';
export * from './sourceRules';
export { defaultQuality, MAIN_SCENE_ID, type OutputQuality, type Production, type SetAside, scenesPart } from './state';
export { useLayerPreview } from './useLayerPreview';
export { useSourceTransform, useSourceTransformActive } from './useSourceTransform';
