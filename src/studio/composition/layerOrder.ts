import { allLayers } from './layerLists';
import type { CanvasSource, Composition } from './sources';

/** A composition or the Studio's state, perhaps from an older version. */
export type Layered = Partial<Composition>;

/**
 * Sorts the items that a saved order names, and puts them into the positions that they already fill. The others keep
 * their positions: a source that was added after the order was saved stays with its kind.
 */
export const applyOrder = <Item extends { id: string }>(items: readonly Item[], order: readonly string[]): Item[] => {
  const byId = new Map(items.map((item) => [item.id, item]));
  const named = [...new Set(order)].flatMap((id) => byId.get(id) ?? []);
  const isNamed = new Set(named.map(({ id }) => id));
  const inOrder = named.values();
  return items.map((item) => (isNamed.has(item.id) ? (inOrder.next().value ?? item) : item));
};

/** From back to front. */
export const layersInOrder = (composition: Layered): readonly CanvasSource[] =>
  applyOrder(allLayers(composition), composition.layerOrder ?? []);

/** The same without music, which has no picture. */
export const seenLayersInOrder = (composition: Layered): readonly CanvasSource[] =>
  layersInOrder({ ...composition, mediaSources: composition.mediaSources?.filter(({ kind }) => kind !== 'audio') });

/** Every layer id from back to front. */
export const orderedLayerIds = (composition: Layered): string[] => layersInOrder(composition).map(({ id }) => id);

export const backgroundLayerId = (composition: Layered): string | null => seenLayersInOrder(composition)[0]?.id ?? null;

export const visualLayerCount = (composition: Layered): number => {
  const count = orderedLayerIds(composition).length;
  if (count > 0) return count;
  const picture = composition.sources?.customImage;
  return picture?.enabled && picture.visible && composition.sourceAssetNames?.customImage ? 1 : 0;
};
