import {
  type Box,
  centreOf,
  cropInPixels,
  DEFAULT_OVERLAY_BOXES,
  intersectBoxes,
  OVERLAY_DESIGN_SIZES,
} from '../composition';
import type { ChatLine } from './chatLines';
import { type DrawingContext, drawOnOwnLayer, keepingState, openCanvas, turnAbout } from './context';
import { drawInTile, drawNameLabel, drawRemoteNameTile, drawTileBorder } from './guestTile';
import { OVERLAY_PAINTERS } from './overlayPainters';
import { boundsAbout, pixelsAround, placePicture } from './picturePlacement';
import { drawPicture } from './pictures';
import type { GuestTileLayer, OverlayLayer, ProgramLayer, TextLayer, VideoLayer } from './programLayers';
import { boxOnStage, exactBoxOnStage, type Stage, scaleOfStage } from './stage';
import { boundsOfStrokes, drawStrokes } from './strokes';
import { drawTextSource, textCover } from './textDrawing';

/** A layer that changes only when somebody edits it. */
export type StillLayer = Exclude<ProgramLayer, VideoLayer>;

/** Content that is not among the layer's own fields. */
export type StillContent = {
  image?: { picture: CanvasImageSource; width: number; height: number };
  chat?: readonly ChatLine[];
};

const overlayBox = ({ box, overlayKey }: OverlayLayer, { orientation }: Stage): Box =>
  box ?? DEFAULT_OVERLAY_BOXES[orientation][overlayKey];

const drawOverlay = (context: DrawingContext, layer: OverlayLayer, stage: Stage, chat: readonly ChatLine[]): void => {
  const box = boxOnStage(overlayBox(layer, stage), stage);
  const { width, height } = OVERLAY_DESIGN_SIZES[layer.overlayKey];
  keepingState(context, () => {
    context.translate(box.x, box.y);
    context.scale(box.w / width, box.h / height);
    OVERLAY_PAINTERS[layer.overlayKey](context, width, height, chat);
  });
};

type PlacedLayer = { box: Box; rotation: number };

export const guestTileOf = (
  { name, nameOnly }: Pick<GuestTileLayer, 'name' | 'nameOnly'>,
  image: StillContent['image'],
) => ({
  name,
  nameOnly,
  ...(image && { picture: { image: image.picture, width: image.width, height: image.height } }),
});

/** Upright text begins on a whole pixel, as in the editor, so that its letters look the same everywhere. */
const drawText = (context: DrawingContext, layer: TextLayer, stage: Stage): boolean =>
  keepingState(context, () => {
    const { x, y } = (layer.rotation === 0 ? boxOnStage : exactBoxOnStage)(layer.box, stage);
    context.translate(x, y);
    return drawTextSource(context, { ...layer, box: { ...layer.box, x: 0, y: 0 } }, scaleOfStage(stage));
  });

/** Draws a layer at its place in an output. Returns false if there was nothing to draw. */
export const drawStillLayer = (
  context: DrawingContext,
  layer: StillLayer,
  stage: Stage,
  { image, chat = [] }: StillContent = {},
): boolean => {
  switch (layer.type) {
    case 'image': {
      const placement = image && placePicture(layer, stage, image);
      if (!placement) return false;
      context.imageSmoothingQuality = 'high';
      drawPicture(context, placement, image.picture, cropInPixels(placement.crop, image.width, image.height));
      return true;
    }
    case 'text':
      return drawText(context, layer, stage);
    case 'overlay':
      // Only the editor shows an empty box, so that it can be placed.
      if (layer.overlayKey === 'chatBox' && chat.length === 0) return false;
      drawOverlay(context, layer, stage, chat);
      return true;
    case 'guest-tile':
      return drawTurned(context, layer, stage, (place) => {
        drawInTile(context, place, layer.box, (box) => drawRemoteNameTile(context, box, guestTileOf(layer, image)));
        if (layer.nameOnly) drawTileBorder(context, place, stage.frame);
        return true;
      });
    case 'tile-front':
      return drawTurned(context, layer, stage, (place) => {
        const { label, isFramed } = layer;
        if (label) drawInTile(context, place, layer.box, (box) => drawNameLabel(context, box, label));
        const hasBorder = isFramed && drawTileBorder(context, place, stage.frame);
        return label !== undefined || hasBorder;
      });
    case 'strokes':
      drawOnOwnLayer(context, 1, (own) => drawStrokes(own, layer.strokes, stage.frame));
      return true;
  }
};

/** Draws inside a box that may be rotated. */
const drawTurned = (
  context: DrawingContext,
  { box, rotation }: PlacedLayer,
  stage: Stage,
  draw: (place: Box) => boolean,
): boolean =>
  keepingState(context, () => {
    const place = boxOnStage(box, stage);
    if (rotation % 360 !== 0) turnAbout(context, centreOf(place), rotation);
    return draw(place);
  });

const boxOfLayer = (layer: StillLayer, stage: Stage): Box => {
  if (layer.type === 'strokes') return boundsOfStrokes(layer.strokes, stage.frame);
  if (layer.type === 'overlay') return exactBoxOnStage(overlayBox(layer, stage), stage);
  const box = exactBoxOnStage(layer.box, stage);
  const cover = layer.type === 'text' ? exactBoxOnStage(textCover(openCanvas(1, 1).context, layer), stage) : box;
  return boundsAbout(centreOf(box), cover, layer.rotation);
};

/** A layer as a bitmap, already rotated, which is copied 1:1 to `x`, `y` in the output. */
export type LayerBitmap = { x: number; y: number; bitmap: ImageBitmap };

/** Draws a layer once, for all frames until it changes. `undefined` if nothing of it shows. */
export const rasterizeLayer = (layer: StillLayer, stage: Stage, content?: StillContent): LayerBitmap | undefined => {
  // Rounding may put an edge half a pixel further out.
  const { x, y, w, h } = boxOfLayer(layer, stage);
  const bounds = intersectBoxes(pixelsAround({ x: x - 1, y: y - 1, w: w + 2, h: h + 2 }), pixelsAround(stage.frame));
  if (!bounds) return undefined;
  const { canvas, context } = openCanvas(bounds.w, bounds.h);
  context.translate(-bounds.x, -bounds.y);
  if (!drawStillLayer(context, layer, stage, content)) return undefined;
  return { x: bounds.x, y: bounds.y, bitmap: canvas.transferToImageBitmap() };
};
