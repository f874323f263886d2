import type { Store } from '../../store';
import {
  type Composition,
  clamp,
  cloneComposition,
  emptyAspectLayouts,
  emptyComposition,
  turnComposition,
} from '../composition';
import { isCanvasOnVero, type StudioState } from '../runtime';
import { isChatInScenes, withChat } from './builtInSources';

const LONGEST_NAME = 80;
const LONGEST_SCENE_SEC = 14_400;

type Scene = StudioState['scenes'][number];
/** Everything that belongs to a canvas besides its layers. */
type Arrangement = Pick<StudioState, 'aspectLayouts' | 'stagePlan'>;

const newSceneId = (): string =>
  // A page that was not loaded over a secure connection has no random UUIDs.
  `scene-${crypto.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(16).slice(2)}`}`;

/** An empty id means that all scenes were deleted. The canvas stays as it was then, also for the next first scene. */
export const isAnotherScene = (sceneId: string, before: string): boolean =>
  sceneId !== before && sceneId !== '' && before !== '';

/** The scene to which "Auto" moves on from this one. After the last scene nothing follows. */
export const sceneFollowing = (scenes: readonly Scene[], id: string): Scene | undefined =>
  scenes.find((_scene, index) => scenes[index - 1]?.id === id);

const sameName = (first: string, second: string): boolean => first.toLowerCase() === second.toLowerCase();

/** "Intro", then "Intro 2", "Intro 3" and so on. */
export const freeSceneName = (wanted: string, scenes: readonly { name: string }[]): string => {
  const base = wanted.trim() || 'Scene';
  const isTaken = (name: string) => scenes.some((scene) => sameName(scene.name, name));
  let name = base;
  for (let number = 2; isTaken(name); number += 1) name = `${base} ${number}`;
  return name;
};

/** Copies the canvas into the record of its scene. Edits change only the canvas, so the record is old until then. */
export const withActiveSceneSaved = (state: StudioState, now = Date.now()): StudioState => ({
  ...state,
  scenes: state.scenes.map((scene) =>
    scene.id === state.activeScene
      ? {
          ...scene,
          composition: cloneComposition(state),
          aspectLayouts: state.aspectLayouts,
          stagePlan: state.stagePlan,
          updatedAt: now,
        }
      : scene,
  ),
});

/** Puts a scene on the canvas. It is turned if it was last shown in the other orientation. */
const onCanvas = (state: StudioState, { id, ...scene }: Scene): StudioState => {
  const { composition, aspectLayouts } = turnComposition(
    cloneComposition(scene.composition),
    scene.aspectLayouts ?? state.aspectLayouts,
    state.orientation,
  );
  return { ...state, ...composition, aspectLayouts, stagePlan: scene.stagePlan ?? null, activeScene: id };
};

/** The production with this scene on the canvas, for a TAKE that leaves Preview as it is. */
export const openedScene = (state: StudioState, id: string): StudioState => {
  const scene = state.scenes.find((other) => other.id === id);
  return scene && id !== state.activeScene ? onCanvas(state, scene) : state;
};

const newScene = (name: string, composition: Composition, { aspectLayouts, stagePlan }: Arrangement): Scene => {
  const now = Date.now();
  return { id: newSceneId(), name, composition, aspectLayouts, stagePlan, createdAt: now, updatedAt: now };
};

const withNewScene = (state: StudioState, scene: Scene): StudioState =>
  onCanvas({ ...state, scenes: [...state.scenes, scene] }, scene);

export const withSceneCreated = (state: StudioState, wantedName = ''): StudioState => {
  const name = freeSceneName(wantedName, state.scenes);
  // The first scene takes over what is already on the canvas.
  if (state.scenes.length === 0) return withNewScene(state, newScene(name, cloneComposition(state), state));
  const blank = { aspectLayouts: emptyAspectLayouts(), stagePlan: null };
  const composition = emptyComposition(state);
  return withNewScene(
    withActiveSceneSaved(state),
    newScene(name, isChatInScenes(state) ? withChat(composition) : composition, blank),
  );
};

/** The next scene for the canvas when its own is deleted: the scene on Vero, or a neighbour of the deleted one. */
export const sceneAfterDeletion = (scenes: readonly Scene[], id: string, takenId: string): Scene | undefined => {
  const place = scenes.findIndex((scene) => scene.id === id);
  const taken = scenes.find((scene) => scene.id === takenId && scene.id !== id);
  return taken ?? scenes[place + 1] ?? scenes[place - 1];
};

const withSceneDeleted = (state: StudioState, id: string, takenId: string): StudioState => {
  const scenes = state.scenes.filter((scene) => scene.id !== id);
  if (scenes.length === state.scenes.length) return state;
  if (id !== state.activeScene) return { ...state, scenes };
  const next = sceneAfterDeletion(state.scenes, id, takenId);
  // When the last scene is deleted, the canvas keeps its layers.
  return next ? onCanvas({ ...state, scenes }, next) : { ...state, scenes, activeScene: '' };
};

const inOrder = (scenes: readonly Scene[], ids: readonly string[]): Scene[] => {
  const listed = [...new Set(ids)].flatMap((id) => scenes.find((scene) => scene.id === id) ?? []);
  return [...listed, ...scenes.filter((scene) => !listed.includes(scene))];
};

/** Each scene keeps a canvas of its own; the active one is edited in the state itself. */
export const createScenes = (store: Store<StudioState>) => {
  const updateScene = (id: string, change: (scene: Scene) => Scene) =>
    store.update((state) => {
      const scene = state.scenes.find((other) => other.id === id);
      if (!scene) return state;
      const changed = { ...change(scene), updatedAt: Date.now() };
      return { ...state, scenes: state.scenes.map((other) => (other === scene ? changed : other)) };
    });

  return {
    setActiveScene: (id: string) =>
      store.update((state) => {
        const target = state.scenes.find((scene) => scene.id === id);
        if (!target || id === state.activeScene) return state;
        return onCanvas(withActiveSceneSaved(state), target);
      }),
    createScene: (name?: string) => store.update((state) => withSceneCreated(state, name)),
    /** The copy opens on Preview. If the canvas itself is on Vero, the copy is only added to the list. */
    duplicateScene: (id: string) =>
      store.update((state) => {
        const saved = withActiveSceneSaved(state);
        const original = saved.scenes.find((scene) => scene.id === id);
        if (!original) return state;
        const { aspectLayouts = state.aspectLayouts, stagePlan = null } = original;
        // The copy of a copy is another copy of the same scene.
        const name = freeSceneName(`${original.name.replace(/ Copy( \d+)?$/, '')} Copy`, saved.scenes);
        const copy = newScene(name, cloneComposition(original.composition), { aspectLayouts, stagePlan });
        return isCanvasOnVero(state) ? { ...saved, scenes: [...saved.scenes, copy] } : withNewScene(saved, copy);
      }),
    renameScene: (id: string, wanted: string) => {
      const name = wanted.trim().slice(0, LONGEST_NAME);
      const isTaken = store.getState().scenes.some((scene) => scene.id !== id && sameName(scene.name, name));
      if (name && !isTaken) updateScene(id, (scene) => ({ ...scene, name }));
    },
    setSceneDuration: (id: string, seconds?: number | null) =>
      updateScene(id, ({ durationSec: _before, ...scene }) =>
        typeof seconds === 'number' && Number.isFinite(seconds)
          ? { ...scene, durationSec: clamp(Math.round(seconds), 1, LONGEST_SCENE_SEC) }
          : scene,
      ),
    reorderScenes: (ids: readonly string[]) =>
      store.update((state) => {
        const scenes = inOrder(state.scenes, ids);
        return scenes.every((scene, index) => scene === state.scenes[index]) ? state : { ...state, scenes };
      }),
    /** `takenId` is the scene on Vero, to which the canvas returns. */
    deleteScene: (id: string, takenId = '') => store.update((state) => withSceneDeleted(state, id, takenId)),
    deleteAllScenes: () =>
      store.update((state) => (state.scenes.length > 0 ? { ...state, scenes: [], activeScene: '' } : state)),
  };
};
