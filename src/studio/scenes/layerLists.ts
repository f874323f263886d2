import { type Composition, forgetLayer, type LayerIn, type LayerList, orderedLayerIds } from '../composition';
import type { StudioState } from '../runtime';

/** A webinar's stage gives each new layer a tile. Until then, the layer is not shown. */
export const beforeFirstTile = ({ system }: StudioState): { offStage?: boolean } =>
  system === 'varbinar' ? { offStage: true } : {};

export const findLayer = <List extends LayerList>(
  state: Composition,
  list: List,
  id: string,
): LayerIn<List> | undefined => (state[list] as LayerIn<List>[]).find((layer) => layer.id === id);

/** Returns the same state if the layer is missing, or does not change. */
export const changeLayer = <Canvas extends Composition, List extends LayerList>(
  state: Canvas,
  list: List,
  id: string,
  change: (layer: LayerIn<List>) => LayerIn<List>,
): Canvas => {
  const layer = findLayer(state, list, id);
  const changed = layer && change(layer);
  if (!changed || changed === layer) return state;
  return { ...state, [list]: (state[list] as LayerIn<List>[]).map((other) => (other === layer ? changed : other)) };
};

/** Returns the same record if no field changes, so that nothing has to be drawn again. */
export const patchRecord = <Item extends object>(item: Item, fields: Partial<Item>): Item => {
  const names = Object.keys(fields) as (keyof Item)[];
  return names.every((name) => Object.is(item[name], fields[name])) ? item : { ...item, ...fields };
};

/** A layer is visible unless `visible` is false. */
export const toggledVisible = <Layer extends { visible?: boolean }>(layer: Layer): Layer => ({
  ...layer,
  visible: layer.visible === false,
});

const orderWithout = (canvas: Composition, id: string): string[] =>
  orderedLayerIds(canvas).filter((other) => other !== id);

export const withLayerInFront = <Canvas extends Composition>(canvas: Canvas, id: string): Canvas => ({
  ...canvas,
  layerOrder: [...orderWithout(canvas, id), id],
});

export const withLayerBehind = (state: StudioState, id: string): StudioState => ({
  ...state,
  layerOrder: [id, ...orderWithout(state, id)],
});

/** Puts a layer directly in front of another one. */
export const withLayerUpon = (state: StudioState, id: string, below: string): StudioState => ({
  ...state,
  layerOrder: orderWithout(state, id).flatMap((other) => (other === below ? [other, id] : other)),
});

export const withoutLayer = (state: StudioState, list: LayerList, id: string): StudioState => {
  const layer = findLayer(state, list, id);
  if (!layer) return state;
  return {
    ...state,
    [list]: (state[list] as { id: string }[]).filter((other) => other !== layer),
    layerOrder: state.layerOrder.filter((other) => other !== id),
    aspectLayouts: forgetLayer(state.aspectLayouts, id),
  };
};
