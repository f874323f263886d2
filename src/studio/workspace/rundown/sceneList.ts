import { allLayers, type Composition } from '../../composition';
import { OVERLAY_KEYS } from '../../drawing';
import type { StudioNotice } from '../../runtime';

export const countSources = (composition: Partial<Composition>): number =>
  allLayers(composition).length + OVERLAY_KEYS.filter((key) => composition.sources?.[key]?.enabled).length;

/**
 * The scene that the list marks as the next one. The last one is followed by the first; a single scene has no next one.
 * "Auto" stops at the last scene instead (`sceneFollowing`).
 */
export const nextSceneOf = <Scene extends { id: string }>(scenes: readonly Scene[], id: string): Scene | undefined => {
  const next = scenes[(scenes.findIndex((scene) => scene.id === id) + 1) % scenes.length];
  return next?.id === id ? undefined : next;
};

/** Moves a scene to the place of another one: after it when moving down, before it when moving up. */
export const withSceneMoved = (ids: readonly string[], id: string, targetId: string | undefined): readonly string[] =>
  targetId !== undefined && ids.includes(id) && ids.includes(targetId)
    ? ids.filter((other) => other !== id).toSpliced(ids.indexOf(targetId), 0, id)
    : ids;

/** The reason why a scene cannot have this name, if any. */
export const sceneNameRefusal = (
  scenes: readonly { id: string; name: string }[],
  sceneId: string,
  typed: string,
): StudioNotice | undefined => {
  const wanted = typed.trim().toLocaleLowerCase();
  if (!wanted) return { title: 'Scene name required', text: 'Enter a scene name before saving.' };
  if (scenes.some(({ id, name }) => id !== sceneId && name.toLocaleLowerCase() === wanted))
    return { title: 'Scene name already used', text: 'Choose a unique scene name.' };
  return undefined;
};
