export { createWatermark } from './createWatermark';
export { resolveWatermarkDisplay, usesDefaultWatermark, watermarkPreviewPlacement } from './watermark';
