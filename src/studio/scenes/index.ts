export type { LayerPreview, SelectionKey, SourceKind } from './canvasPreviews';
export type { Captures, OpenedCamera } from './captures';
export { createCanvas } from './createCanvas';
export * from './layerOrder';
export * from './sourceRules';
export { useLayerPreview } from './useLayerPreview';
