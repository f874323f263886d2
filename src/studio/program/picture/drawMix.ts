import { fitBoxToPicture } from '../../composition';
import { type DrawingContext, ensureSize, keepingState, wholeOf } from '../../drawing';
import type { RenderScene, SceneLayer } from './messages';
import type { Share } from './switcher';

/** False when the layer has nothing to show. */
export type DrawLayer = (context: DrawingContext, layer: SceneLayer) => boolean;

const tryLayer = (context: DrawingContext, layer: SceneLayer, drawLayer: DrawLayer): boolean => {
  try {
    return drawLayer(context, layer);
  } catch {
    return false;
  }
};

/** Returns the number of layers drawn. */
const drawScene = (
  context: DrawingContext,
  { stage, layers, placeholder }: RenderScene,
  drawLayer: DrawLayer,
): number =>
  keepingState(context, () => {
    const whole = wholeOf(context.canvas);
    context.fillStyle = '#000000';
    context.fillRect(0, 0, whole.w, whole.h);
    // The sizes differ only when the output changed its size while this scene was fading out.
    const place = fitBoxToPicture(whole, stage.output);
    if (stage.output.width !== whole.w || stage.output.height !== whole.h)
      context.transform(place.w / stage.output.width, 0, 0, place.h / stage.output.height, place.x, place.y);
    const { x, y, w, h } = stage.frame;
    context.beginPath();
    context.rect(Math.round(x), Math.round(y), Math.round(w), Math.round(h));
    context.clip();
    const count = layers.filter((layer) => tryLayer(context, layer, drawLayer)).length;
    if (count === 0 && placeholder) tryLayer(context, { key: placeholder }, drawLayer);
    return count;
  });

/**
 * Mixes whole pictures by weight, so that a layer which the scenes share keeps its strength and its place in the stack.
 * The pictures are opaque: drawing each over the mix so far, with its share of the new total as alpha, gives the
 * weighted sum at half the cost. Returns the number of layers in the last scene.
 */
export const drawMix = (
  context: DrawingContext,
  scratch: OffscreenCanvasRenderingContext2D,
  shares: readonly Share[],
  drawLayer: DrawLayer,
): number => {
  let sum = 0;
  let count = 0;
  for (const { scene, weight } of shares) {
    if (sum === 0) count = drawScene(context, scene, drawLayer);
    else {
      ensureSize(scratch.canvas, context.canvas);
      count = drawScene(scratch, scene, drawLayer);
      context.globalAlpha = weight / (sum + weight);
      context.drawImage(scratch.canvas, 0, 0);
      context.globalAlpha = 1;
    }
    sum += weight;
  }
  return count;
};
