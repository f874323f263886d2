export { backdropSize, drawOutOfFocus } from './backdrop';
export { type ChatLine, chatLines } from './chatLines';
export { type DrawingContext, keepingState, openCanvas, stillContextOf } from './context';
export { loadShippedFonts, SHIPPED_FONT_FAMILIES } from './fonts';
export { durationOfPart, partOfFrame } from './framePart';
export {
  drawInTile,
  drawNameLabel,
  drawRemoteNameTile,
  nameInitials,
  tileCoversFrame,
} from './guestTile';
export { OVERLAY_PAINTERS } from './overlayPainters';
export {
  frameInBoxAxes,
  mirroredCrop,
  narrowPlacement,
  type PicturePlacement,
  pixelsAround,
  placePicture,
} from './picturePlacement';
export { drawPicture } from './pictures';
export { drawNothingSharedPlaceholder } from './placeholder';
export {
  buildProgramLayers,
  buildProgramScene,
  filtersOf,
  type GuestLook,
  type GuestLooks,
  OVERLAY_KEYS,
  type ProgramLayer,
  type VideoLayer,
} from './programLayers';
export {
  type CanvasRing,
  clearCanvas,
  createCanvasRing,
  createScaler,
  ensureSize,
  openPixelCanvas,
  pixelContext,
  wholeOf,
} from './scaling';
export { boxOnStage, type Stage, stageFor, wholePixels } from './stage';
export { type LayerBitmap, rasterizeLayer, type StillLayer } from './stillLayers';
export {
  DRAWING_BRUSHES,
  drawStrokes,
  isTranslucentStroke,
  normalizeBrush,
  strokeScaleFor,
  strokeStyleFor,
  withoutNeedlessPoints,
} from './strokes';
export { resolveTextDirection } from './textDirection';
export { drawTextSource, measureTextSource, textCover } from './textDrawing';
export { textBoxHeight } from './textLayout';
export { continuousBackground } from './transition';
