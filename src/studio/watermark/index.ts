export { createWatermark, useWatermark } from './createWatermark';
export { watermarkDraftOf, watermarkPart } from './state';
export { resolveWatermarkDisplay, usesDefaultWatermark, watermarkPreviewPlacement } from './watermark';
