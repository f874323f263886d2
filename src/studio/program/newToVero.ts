import { type CanvasSource, type Composition, layersInOrder } from '../composition';
import { buildProgramLayers } from '../drawing';

/** From back to front. */
const shownLayers = (composition: Composition): CanvasSource[] => {
  const shown = new Set(buildProgramLayers(composition).map(({ id }) => id));
  return layersInOrder(composition).filter(({ id }) => shown.has(id));
};

/** The layers that a canvas shows and Vero does not, from back to front. */
export const newToVero = (canvas: Composition, vero: Composition): CanvasSource[] => {
  const onVero = new Set(shownLayers(vero).map(({ id }) => id));
  return shownLayers(canvas).filter(({ id }) => !onVero.has(id));
};

const wordsOf = (layer: CanvasSource) => ('content' in layer ? layer.content : undefined);

/** What Vero still shows and a canvas no longer does: layers that are gone or hidden, and texts with other words. */
export const leftOnVero = (canvas: Composition, vero: Composition): { layer: CanvasSource; isReworded: boolean }[] => {
  const shown = new Map(shownLayers(canvas).map((layer) => [layer.id, layer]));
  return shownLayers(vero).flatMap((layer) => {
    const now = shown.get(layer.id);
    if (now && wordsOf(now) === wordsOf(layer)) return [];
    return [{ layer, isReworded: now !== undefined }];
  });
};

export const isGuestLayer = (layer: CanvasSource): boolean => 'relayId' in layer;
