import { type CanvasSource, type Composition, layersInOrder } from '../composition';
import { buildProgramLayers } from '../drawing';

/** The layers that a canvas shows and Vero does not, from back to front. */
export const newToVero = (canvas: Composition, vero: Composition): CanvasSource[] => {
  const onVero = new Set(buildProgramLayers(vero).map(({ id }) => id));
  const shown = new Set(buildProgramLayers(canvas).map(({ id }) => id));
  return layersInOrder(canvas).filter(({ id }) => shown.has(id) && !onVero.has(id));
};

export const isGuestLayer = (layer: CanvasSource): boolean => 'relayId' in layer;
