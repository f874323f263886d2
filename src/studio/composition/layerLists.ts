import type { CanvasSource, LayerList, LayerLists } from './sources';

/** From back to front, as layers are stacked until somebody moves one. */
const STACKED: Record<LayerList, true> = {
  screenShares: true,
  cameraSources: true,
  remoteSources: true,
  imageLayers: true,
  mediaSources: true,
  webSources: true,
  textSources: true,
};
/** Every kind of layer. Code that handles all layers takes its lists from here, so that it never forgets a kind. */
export const LAYER_LISTS = Object.keys(STACKED) as LayerList[];

/** Changes every list in the same way. A list that is missing counts as empty. */
export const mapLayerLists = (
  canvas: Partial<LayerLists>,
  change: <Layer extends CanvasSource>(layers: readonly Layer[]) => Layer[],
): LayerLists =>
  Object.fromEntries(
    LAYER_LISTS.map((list) => [list, change<CanvasSource>(canvas[list] ?? [])]),
  ) as unknown as LayerLists;

/** Every layer, by kind and not in the order of the canvas. */
export const allLayers = (canvas: Partial<LayerLists>): CanvasSource[] =>
  LAYER_LISTS.flatMap((list): readonly CanvasSource[] => canvas[list] ?? []);
