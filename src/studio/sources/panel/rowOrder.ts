/** Lists that operators see run from front to back; the stored order runs from back to front. */

const placedAt = (ids: readonly string[], moved: string, index: number): string[] => {
  const others = ids.filter((id) => id !== moved);
  return [...others.slice(0, index), moved, ...others.slice(index)];
};

/** The moved layer takes the target's current place. */
export const moveLayerBefore = (ids: readonly string[], moved: string, target: string): string[] => {
  const index = ids.indexOf(target);
  return moved === target || index < 0 || !ids.includes(moved) ? [...ids] : placedAt(ids, moved, index);
};

export const reorderForStorage = (frontToBack: readonly string[], moved: string, target: string): string[] =>
  moveLayerBefore(frontToBack, moved, target).reverse();

export const moveLayerToEdge = (frontToBack: readonly string[], id: string, edge: 'front' | 'back'): string[] =>
  frontToBack.includes(id)
    ? placedAt(frontToBack, id, edge === 'front' ? 0 : frontToBack.length - 1).reverse()
    : frontToBack.toReversed();

export const isLayerAtEdge = (frontToBack: readonly string[], id: string, edge: 'front' | 'back'): boolean =>
  frontToBack.at(edge === 'front' ? 0 : -1) === id;
