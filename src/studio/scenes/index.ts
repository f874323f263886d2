export { nextNumberedName } from './cameraSources';
export {
  type CanvasPreviews,
  createCanvasPreviews,
  type LayerPreview,
  parseSelectionKey,
  type SelectionKey,
  type SourceKind,
  withPreviews,
} from './canvasPreviews';
export type { Captures, OpenedCamera } from './captures';
export { type CanvasActions, createCanvas } from './createCanvas';
export type { FilteredSource } from './filteredSources';
export { LAYER_LISTS } from './layerLists';
export * from './layerOrder';
export { withActiveSceneSaved } from './scenes';
export * from './sourceRules';
export { useSourceTransform, useSourceTransformActive } from './sourceTransforms';
export { useLayerPreview } from './useLayerPreview';
