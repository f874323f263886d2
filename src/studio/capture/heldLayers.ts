import { type Composition, mediaOwnerIdOf } from '../composition';
import { isInAnothersShow, type StudioState } from '../runtime';
import { canvasOfScene, type Production, sceneFollowing, waitingScenes } from '../scenes';

/** What the audience sees: the composition on Vero and, during a fade, the outgoing one. */
export type Shown = { composition: Composition; outgoing: readonly Composition[] };
export type OnAir = {
  /** `sceneId` names the scene that was taken to Vero. */
  getState: () => Shown & { sceneId: string };
  subscribe: (listener: () => void) => () => void;
};
/** Changes what is on Vero without a TAKE. */
export type ChangeOnAir = (edit: (composition: Composition) => Composition) => void;

const waitingCanvases = (production: Production): Composition[] =>
  waitingScenes(production).map(({ composition }) => composition);

/**
 * The canvases of the production that is set aside. Their screens keep running, since only the operator could choose
 * them again. Their cameras are switched off, so that they do not film a room for nobody.
 */
const setAsideCompositions = ({ setAside }: StudioState): Composition[] =>
  setAside
    ? [setAside, ...(setAside.onAir ? [setAside.onAir.composition] : []), ...waitingCanvases(setAside)].map(
        (waiting) => ({
          ...waiting,
          cameraSources: [],
        }),
      )
    : [];

/**
 * Every composition that needs its pictures: the canvas, what the audience sees, and the other scenes, which must have
 * their pictures when they appear.
 */
export const heldCompositions = (state: StudioState, { composition, outgoing }: Shown): Composition[] => [
  state,
  composition,
  ...outgoing,
  ...waitingCanvases(state),
  ...setAsideCompositions(state),
];

/** The scenes that go on air with one press, without a TAKE. Their pictures must be ready. */
export const scenesWithinReach = (state: StudioState): Composition[] =>
  state.studioScreenMode === 'single' || state.veroSync || isInAnothersShow(state) ? waitingCanvases(state) : [];

/** The scenes whose films and photos are loaded early: those within reach, and the one after the scene on Vero. */
export const scenesSoon = (state: StudioState, { sceneId }: { sceneId: string }): Composition[] => {
  const next = sceneFollowing(state.scenes, sceneId);
  const canvas = next && canvasOfScene(state, next.id);
  return [...(canvas ? [canvas] : []), ...scenesWithinReach(state)];
};

/**
 * The ids of the cameras, screens and web pages that must keep running. A page is known by its `mediaOwnerId`, since it
 * may replace another one in the same layer.
 */
export const heldLayerIds = (state: StudioState, onAir: Shown): Set<string> =>
  new Set(
    heldCompositions(state, onAir).flatMap(({ cameraSources, screenShares, webSources = [] }) => [
      ...[...cameraSources, ...screenShares].flatMap((layer) => [layer.id, mediaOwnerIdOf(layer)]),
      ...webSources.map(mediaOwnerIdOf),
    ]),
  );
