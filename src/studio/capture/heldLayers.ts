import { type Composition, mediaOwnerIdOf } from '../composition';
import { isInAnothersShow, type StudioState } from '../runtime';

/** What the audience sees: the composition on Vero and, during a fade, the one that goes. */
export type Shown = { composition: Composition; outgoing: readonly Composition[] };
export type OnAir = { getState: () => Shown; subscribe: (listener: () => void) => () => void };

/** The record of the scene on the canvas is older than the canvas, and does not count. */
const waitingScenes = ({ scenes, activeScene }: Pick<StudioState, 'scenes' | 'activeScene'>): Composition[] =>
  scenes.filter(({ id }) => id !== activeScene).map(({ composition }) => composition);

/** Nobody can open its screens again without being asked which. Its cameras go out: they would watch a room for nobody. */
const setAsideCompositions = ({ setAside }: StudioState): Composition[] =>
  setAside
    ? [setAside, ...(setAside.onAir ? [setAside.onAir.composition] : []), ...waitingScenes(setAside)].map(
        (waiting) => ({
          ...waiting,
          cameraSources: [],
        }),
      )
    : [];

/**
 * Everything that may need a picture: the canvas, what the audience sees, and the scenes that wait, which come in with
 * pictures.
 */
export const heldCompositions = (state: StudioState, { composition, outgoing }: Shown): Composition[] => [
  state,
  composition,
  ...outgoing,
  ...waitingScenes(state),
  ...setAsideCompositions(state),
];

/** The scenes that one press puts on air, where no TAKE stands between. What they show must be ready for it. */
export const scenesWithinReach = (state: StudioState): Composition[] =>
  state.studioScreenMode === 'single' || state.veroSync || isInAnothersShow(state) ? waitingScenes(state) : [];

/** The cameras, screens and web pages that must keep running. A page that has been replaced has the id of its layer. */
export const heldLayerIds = (state: StudioState, onAir: Shown): Set<string> =>
  new Set(
    heldCompositions(state, onAir).flatMap(({ cameraSources, screenShares, webSources = [] }) => [
      ...[...cameraSources, ...screenShares].flatMap((layer) => [layer.id, mediaOwnerIdOf(layer)]),
      ...webSources.map(mediaOwnerIdOf),
    ]),
  );
