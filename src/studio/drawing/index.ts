export { drawPictureWithBackdrop } from './backdrop';
export { type DrawingContext, keepingState, openCanvas } from './context';
export { loadShippedFonts, SHIPPED_FONT_FAMILIES } from './fonts';
export { durationOfPart, partOfFrame } from './framePart';
export {
  drawNameLabel,
  drawRemoteNameTile,
  drawTileBorder,
  type GuestTile,
  tileCoversFrame,
  videoAspectWithCrop,
} from './guestTile';
export {
  type ChatItem,
  chatItemsForOverlay,
  drawAlertBox,
  drawChatBox,
  drawLogoOverlay,
  OVERLAY_PAINTERS,
} from './overlayPainters';
export { frameInBoxAxes, narrowPlacement, type PicturePlacement, pixelsAround, placePicture } from './picturePlacement';
export { drawPicture } from './pictures';
export { drawNothingSharedPlaceholder } from './placeholder';
export {
  buildProgramLayers,
  buildProgramScene,
  OVERLAY_KEYS,
  type OverlayLayer,
  type PictureLayer,
  type ProgramLayer,
  type ProgramScene,
  type StrokesLayer,
  samePlacement,
  type TextLayer,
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
export { boxOnStage, type Stage, scaleOfStage, stageFor } from './stage';
export { drawStillLayer, type LayerBitmap, rasterizeLayer, type StillContent, type StillLayer } from './stillLayers';
export {
  applyStrokeStyle,
  DRAWING_BRUSHES,
  drawStrokes,
  isTranslucentStroke,
  normalizeBrush,
  strokeScaleFor,
  strokeStyleFor,
} from './strokes';
export { resolveTextDirection } from './textDirection';
export { drawTextSource, measureTextSource, type TextToDraw, textCover } from './textDrawing';
export { textBoxHeight } from './textLayout';
export { continuousBackground } from './transition';
